#pragma once

#include "account/AccountLook.h"
#include "account/signin/CodeButton.h"
#include "app/LXViewController.h"

/// A new account, from a phone number with its code, a name and a password.
class LXRegisterViewController : public LXViewController {
public:
    void viewDidLoad() override;

private:
    void addSignInLink();
    ui::TextField* addRow(double& top, const QString& icon, const QString& placeholder);
    void getCodeButtonMethod();
    void registerButtonMethod();

    ui::TextField* phoneTF_ = nullptr;
    ui::TextField* unameTF_ = nullptr;
    ui::TextField* pwdTF_ = nullptr;
    ui::TextField* codeTF_ = nullptr;
    CodeButton* getCodeButton_ = nullptr;
    Checker* checker_ = nullptr;
};
