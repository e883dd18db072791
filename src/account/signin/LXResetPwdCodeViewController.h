#pragma once

#include "account/AccountLook.h"
#include "app/routes/AccountRoutes.h"

/// The first step to a new password: a code proves that the student holds the account's phone.
class LXResetPwdCodeViewController : public LXViewController {
public:
    explicit LXResetPwdCodeViewController(const routes::ResetPassword& route);

    void viewDidLoad() override;

private:
    void nextButtonMethod();

    ui::TextField* phoneTF_ = nullptr;
    ui::TextField* codeTF_ = nullptr;
};
