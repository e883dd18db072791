/*
 * First step of resetting a password: proves by a code that the phone is the student's. The code
 * button sends the code, and nextButtonMethod has the service check it together with the number. A
 * success opens LXResetPwdFinishViewController with the yaozi value from the answer; a failure
 * shows a toast and stays here.
 */
#include "account/signin/LXResetPwdCodeViewController.h"

#include "account/signin/CodeButton.h"
#include "account/signin/LXResetPwdFinishViewController.h"
#include "api/account/LXIsCodeCommand.h"
#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "app/PhoneNumber.h"
#include "app/Waiting.h"
#include "platform/core/Text.h"

using namespace account;

LXResetPwdCodeViewController::LXResetPwdCodeViewController(const routes::ResetPassword& route) {
    // Tests for null, not for empty: a route without a title gets the default, while an empty
    // string that was set is kept.
    setTitle(route.title.isNull() ? "修改密码" : route.title);
}

void LXResetPwdCodeViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    phoneTF_ = addWideField(view(), 40, "手机号", true);
    codeTF_ = addWideField(view(), phoneTF_->bottom(), "验证码", false);
    for (auto* field : {phoneTF_, codeTF_}) field->setKeyboard(ui::Keyboard::Number);
    const auto& user = UserDataCenter::defaultCenter();
    // Fills in the number for somebody signed in who has one. It remains editable, and later steps
    // read the field, not the user data.
    if (user.isLogined() && !platform::isBlank(user.phone)) phoneTF_->setText(user.phone);
    linkFields(this, {phoneTF_, codeTF_}, [this] { nextButtonMethod(); });

    auto* getCode = view()->add<CodeButton>(QRectF(ui::screenWidth() - 73, 0, 63, 21),
                                            CodeButton::Purpose::ResetPassword);
    getCode->setCenterY(codeTF_->centerY());
    getCode->onTap = [this, getCode] {
        if (acceptsPhone(phoneTF_->text())) getCode->send(this, phoneTF_->text());
    };
    addMainButton(view(), codeTF_->bottom() + 20, "下一步", [this] { nextButtonMethod(); });
}

void LXResetPwdCodeViewController::nextButtonMethod() {
    if (!acceptsPhone(phoneTF_->text())) return;
    if (platform::isBlank(codeTF_->text())) return ui::toast("请输入验证码");
    // The failure branch returns first, so res is read only from a successful answer.
    const auto checked = [this](auto* output, bool failed) {
        if (failed) return toastFailure(output);
        pushView(std::make_shared<LXResetPwdFinishViewController>(output->res["yaozi"].toString()));
    };
    // The "1" is the type CodeButton sends for ResetPassword. The two have to agree for the code
    // to be checked as the kind it was sent as.
    LXIsCodeCommand().requestWithPhone(phoneTF_->text(), codeTF_->text(), "1",
                                       waiting(this, checked));
}
