/*
 * Ties a phone number to the account with the help of a code sent to it. The tap on the code
 * button and submmitButtonMethod both check the number first. After a successful answer the number
 * goes into the user data, the caller's bindSuccess runs and the screen moves on. type_ decides
 * whether that means going back or opening the page for a new password.
 */
#include "account/signin/LXBindPhoneViewController.h"

#include "account/signin/CodeButton.h"
#include "account/signin/LXResetPwdFinishViewController.h"
#include "api/account/LXBindPhoneCommand.h"
#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "app/PhoneNumber.h"
#include "app/Waiting.h"
#include "platform/core/Addresses.h"
#include "platform/core/Callback.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

using namespace account;

static UserDataCenter& user() { return UserDataCenter::defaultCenter(); }

void LXBindPhoneViewController::viewDidLoad() {
    setTitle("绑定手机");
    view()->setBackgroundColor(ui::rgb(242, 242, 242));
    const double width = ui::screenWidth();
    phoneTF_ = addField({10, 20, width - 20, 45}, "请输入您的手机号");
    // The code field and the button beside it together span the phone field. On a width of 375 the
    // field runs from 10 to 245 and the button on to 365, where the phone field ends too.
    codeTF_ = addField({10, phoneTF_->bottom() + 10, width - 140, 45}, "请输入验证码");
    linkFields(this, {phoneTF_, codeTF_}, [this] { submmitButtonMethod(); });

    auto* getCode = view()->add<CodeButton>(QRectF(codeTF_->right(), codeTF_->y(), 120, 45),
                                            CodeButton::Purpose::BindPhone);
    // The number is read at the tap, so a corrected one is checked and used next time.
    getCode->onTap = [this, getCode] {
        if (acceptsPhone(phoneTF_->text())) getCode->send(this, phoneTF_->text());
    };

    auto* submit = view()->add<ui::Button>(QRectF(10, getCode->bottom() + 10, width - 20, 45),
                                           "提交", ui::systemFont(14));
    submit->setBackgroundImage(ui::Image::solid(ui::rgb(26, 112, 255)));
    submit->onTap = [this] { submmitButtonMethod(); };

    auto* help = view()->add<ui::Button>(QRectF(0, 0, 200, 40), "收不到验证码？",
                                         ui::systemFont(14), ui::rgb(52, 65, 94));
    help->setCenter({width / 2, submit->bottom() + 30});
    help->onTap = [] { platform::openOutside(platform::setting("serviceChat")); };
}

ui::TextField* LXBindPhoneViewController::addField(const QRectF& frame,
                                                   const QString& placeholder) {
    auto* field = view()->add<ui::TextField>(frame, placeholder);
    field->setBackgroundColor(Qt::white);
    field->setBorder(0.5, artwork::borderGray);
    field->setKeyboard(ui::Keyboard::Number);
    field->setLeftInset(10);
    return field;
}

// Serves both the button and the linked fields. The number is checked before the code, so the
// student hears of one problem at a time.
void LXBindPhoneViewController::submmitButtonMethod() {
    if (!acceptsPhone(phoneTF_->text())) return;
    if (platform::isBlank(codeTF_->text())) return ui::toast("请输入短信验证码");
    auto goOn = weakly(this, [this](const QString& yaozi) {
        // Bind ends here and returns to the page before. BindForPassword goes on to the password
        // page, which needs the value from the answer.
        if (type_ == Bind) popView();
        else pushView(std::make_shared<LXResetPwdFinishViewController>(yaozi));
    });
    // Holds its own copies of the number and the callback, so everything before goOn works without
    // this screen. The number stored is the one submitted, even if the field is edited meanwhile.
    const auto bound = [goOn, phone = phoneTF_->text(), bindSuccess = bindSuccess_](
                           auto* output, bool failed) mutable {
        if (failed) return toastFailure(output);
        ui::toast("手机号绑定成功");
        user().updateUserDataToFileWith({{"phone", phone}});
        // Runs after the number has been handed to the user data and before the screen changes.
        call(bindSuccess);
        // Reached only after a success; the failure branch has already returned without reading
        // res.
        goOn(output->res["yaozi"].toString());
    };
    LXBindPhoneCommand().startPostBindPhoneWith(phoneTF_->text(), codeTF_->text(), type_,
                                                {forStudent(bound), busy(this)});
}
