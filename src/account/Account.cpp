#include "account/Account.h"

#include "account/LXLoginViewController.h"
#include "app/routes/AccountRoutes.h"

void addAccount(AppDelegate&) { screens::add<routes::SignIn, LXLoginViewController>(); }
