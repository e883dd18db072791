#pragma once

#include "account/AccountLook.h"
#include "app/routes/AccountRoutes.h"

/// Links an account of QQ or Weibo to one of ours, or makes a new one for it.
class LXThirdLoginViewController : public LXViewController {
public:
    explicit LXThirdLoginViewController(const routes::BindAccount& route)
        : snsAccountDic_(route.snsAccountDic) {}

    void viewDidLoad() override;

private:
    void showSegment(bool isNewAccount);
    void finishButtonMethod();

    const LinkedAccountFields snsAccountDic_;
    bool isNewAccount_ = false;
    ui::TextField* unameTF_ = nullptr;
    ui::TextField* pwdTF_ = nullptr;
    ui::Button* finishButton_ = nullptr;
    ui::Label* tipsLabel_ = nullptr;
    Checker* checker_ = nullptr;
    ui::Button* agreements_ = nullptr;
};
