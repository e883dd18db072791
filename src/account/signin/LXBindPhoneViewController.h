#pragma once

#include "account/AccountLook.h"
#include "app/LXViewController.h"

/// Attaches a phone number to the account, proved by a code.
class LXBindPhoneViewController : public LXViewController {
public:
    enum Type { Bind, BindForPassword }; // as the service knows them
    explicit LXBindPhoneViewController(Type type, std::function<void()> bindSuccess = {})
        : type_(type), bindSuccess_(std::move(bindSuccess)) {}

    void viewDidLoad() override;

private:
    ui::TextField* addField(const QRectF& frame, const QString& placeholder);
    void submmitButtonMethod();

    Type type_;
    std::function<void()> bindSuccess_;
    ui::TextField* phoneTF_ = nullptr;
    ui::TextField* codeTF_ = nullptr;
};
