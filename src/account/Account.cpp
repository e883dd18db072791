#include "account/Account.h"

#include "account/LXLoginViewController.h"
#include "app/Screens.h"

void addAccountScreens() {
    screens::add("LXLoginViewController",
                 [](const auto&) { return std::make_shared<LXLoginViewController>(); });
}
