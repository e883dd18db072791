/*
 * Makes the account's part of the app reachable: its pictures are registered by name and its view
 * controllers by route. Other code can then open one of these screens with a route value, without
 * knowing the controller's class.
 */
#include "account/Account.h"

#include "account/AccountLook.h"
#include "account/signin/LXLoginViewController.h"
#include "account/signin/LXRegisterViewController.h"
#include "account/signin/LXResetPwdCodeViewController.h"
#include "account/signin/LXThirdLoginViewController.h"
#include "account/target/LXChangeSubjectViewController.h"
#include "account/target/LXCompleteInfoViewController.h"
#include "account/zone/LXMyZoneViewController.h"

void addAccount(AppDelegate&) {
    // Screens ask for these by name, as the feedback list does for "icon_feedback_reply_iden".
    ui::addPictures(account::pictures());
    screens::add<routes::SignIn, LXLoginViewController>();
    screens::add<routes::Register, LXRegisterViewController>();
    screens::add<routes::ResetPassword, LXResetPwdCodeViewController>();
    screens::add<routes::BindAccount, LXThirdLoginViewController>();
    screens::add<routes::CompleteInfo, LXCompleteInfoViewController>();
    screens::add<routes::ChangeSubject, LXChangeSubjectViewController>();
    screens::add<routes::MyZone, LXMyZoneViewController>();
}
