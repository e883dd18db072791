/*
 * Registers a new account from a phone number, a name, a password and a code. viewDidLoad stacks
 * the page downwards, with addRow moving a running position along. Before a code is sent,
 * getCodeButtonMethod asks the service whether the number is still free. registerButtonMethod then
 * checks each input and the terms box in turn, and sends them off with signingIn as the handler of
 * the answer.
 */
#include "account/signin/LXRegisterViewController.h"

#include "account/signin/LXThirdPlantView.h"
#include "api/account/LXCheckUserCommand.h"
#include "api/account/LXRegisterCommand.h"
#include "app/Failure.h"
#include "app/PhoneNumber.h"
#include "app/Usage.h"
#include "app/Waiting.h"
#include "platform/core/Text.h"
#include "ui/Checker.h"

using namespace account;
using platform::isBlank;

namespace {

constexpr double margin = 60;
constexpr double rowGap = 20;

/// How far a part moves up on the shortest screens.
double lift(double points) { return ui::screenHeight() <= 480 || isPad() ? points : 0; }

} // namespace

void LXRegisterViewController::viewDidLoad() {
    setTitle("注册");
    view()->setBackgroundColor(Qt::white);
    addSignInLink();

    // A height of 667 starts the rows at about 93; a height of 480 gives 67.2 - 35 = 32.2. A pad
    // is lifted by the same 35.
    double top = 0.14 * ui::screenHeight() - lift(35);
    // addRow changes top, so the order of these calls is the order on the screen.
    phoneTF_ = addRow(top, "icon_login_phone", "手机号");
    unameTF_ = addRow(top, "icon_login_uname", "用户名");
    pwdTF_ = addRow(top, "icon_login_pwd", "输入密码");
    codeTF_ = addRow(top, "icon_login_code", "验证码");
    for (auto* field : {phoneTF_, codeTF_}) field->setKeyboard(ui::Keyboard::Number);
    pwdTF_->setSecure(true);
    linkFields(this, {phoneTF_, unameTF_, pwdTF_, codeTF_}, [this] { registerButtonMethod(); });

    // Starts 123 from the right and is 63 wide, so it ends at the margin of 60, level with the
    // underlines. Its height on the page follows from the code field below.
    getCodeButton_ = view()->add<CodeButton>(QRectF(ui::screenWidth() - 123, 0, 63, 21),
                                             CodeButton::Purpose::Register);
    getCodeButton_->setCenterY(codeTF_->centerY());
    getCodeButton_->onTap = [this] { getCodeButtonMethod(); };

    auto* send = addMainButton(
        view(), top - rowGap + 17, "注册", [this] { registerButtonMethod(); }, margin);
    checker_ = addTerms(this, margin - 10, 190, send->bottom() + 10).first;
    // The gap under the checker is 30 as a rule and 15 on the shortest screens. A pad loses both
    // 15 and 25, so there the view starts 10 above the checker's bottom.
    const double others = checker_->bottom() + 30 - lift(15) - (isPad() ? 25 : 0);
    view()
        ->add<LXThirdPlantView>(QRectF(0, others, ui::screenWidth(), ui::screenHeight() / 2))
        ->setMyViewController(this);
}

void LXRegisterViewController::addSignInLink() {
    auto* link =
        view()->add<ui::Button>(QRectF(0, 30 - lift(27), 180, 28), "原Fennix用户 可直接登录",
                                ui::systemFont(14), artwork::noteGray);
    link->setCenterX(ui::screenWidth() / 2 + 10);
    link->setTitleInsets({-15, 0, 0, 0});
    link->add<ui::ImageView>(ui::Image::named("disclosure_arrow_"))->setCenter({172, 14});
    // Goes back a page instead of opening another sign-in screen on top.
    link->onTap = [this] { popView(); };
    // Placed by the link's left edge, so the link has to be centred first.
    view()
        ->add<ui::ImageView>(ui::Image::named("prompt"))
        ->setCenter({link->left() - 9, link->centerY()});
}

/// Moves `top` on to the next row.
ui::TextField* LXRegisterViewController::addRow(double& top, const QString& icon,
                                                const QString& placeholder) {
    auto* picture = view()->add<ui::ImageView>(ui::Image::named(icon));
    picture->setOrigin({margin, top});
    const auto* line =
        addFill(view(), {margin, picture->bottom() + 10, ui::screenWidth() - 2 * margin, 0.5},
                artwork::ruleGray);
    top = line->top() + rowGap;
    return view()->add<ui::TextField>(
        QRectF(picture->right() + 10, picture->centerY() - 20, 150, 40), placeholder);
}

void LXRegisterViewController::getCodeButtonMethod() {
    // Read once, so the number the service checks is the one the code goes to, even if the field
    // changes while waiting.
    const auto phone = phoneTF_->text();
    if (!acceptsPhone(phone)) return;
    const auto checked = [this, phone](auto* output, bool) {
        // State 0 means the number is free and the code goes out; 1 means it is taken. Another
        // state, or no output, is shown as a failure.
        if (output && output->state == 0) return getCodeButton_->send(this, phone);
        if (output && output->state == 1) ui::toast("手机号已被注册");
        else toastFailure(output);
    };
    LXCheckUserCommand().requestWithEmail(phone, waiting(this, checked));
}

void LXRegisterViewController::registerButtonMethod() {
    // Counted before the checks, so a tap that is then refused counts as well. The sign-in page
    // counts after its checks.
    countEvent("register", "action", "本站");
    if (!acceptsPhone(phoneTF_->text())) return;
    if (isBlank(unameTF_->text())) return ui::toast("请输入用户名");
    if (isBlank(pwdTF_->text())) return ui::toast("请输入密码");
    if (isBlank(codeTF_->text())) return ui::toast("请输入验证码");
    if (!checker_->checked()) return ui::toast("请勾选同意用户协议");
    // Just the name is trimmed; spaces in the password may be meant and are sent as typed.
    LXRegisterCommand().requestWithDictionary({.phone = phoneTF_->text(),
                                               .uname = unameTF_->text().trimmed(),
                                               .passwd = pwdTF_->text(),
                                               .code = codeTF_->text()},
                                              signingIn(this));
}
