#pragma once

#include "account/AccountLook.h"
#include "app/LXViewController.h"

/// The new password, typed twice.
class LXResetPwdFinishViewController : public LXViewController {
public:
    explicit LXResetPwdFinishViewController(QString yaozi) : yaozi_(std::move(yaozi)) {}

    void viewDidLoad() override;

private:
    void finishButtonMethod();

    QString yaozi_; // the ticket that proves the phone number
    ui::TextField* pwdOneTF_ = nullptr;
    ui::TextField* pwdTwoTF_ = nullptr;
};
