/*
 * Joins a partner account, held in snsAccountDic_, to a user account in one of two modes. The
 * segments call showSegment, which sets isNewAccount_ and rearranges the shared fields;
 * finishButtonMethod reads that flag to choose between signing in and registering. Both requests
 * carry the partner's fields and isbind 1.
 */
#include "account/signin/LXThirdLoginViewController.h"

#include "api/account/LXLoginCommand.h"
#include "api/account/LXRegisterCommand.h"
#include "platform/core/Text.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/screens/Dialogs.h"
#include "ui/Checker.h"

using namespace account;
using platform::isBlank;

void LXThirdLoginViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("登录");
    auto* segments = view()->add<ui::SegmentedControl>(QRectF(10, 42, ui::screenWidth() - 20, 33),
                                                       QStringList{"绑定已有账号", "新账号"});
    segments->setBackgroundColor(Qt::white);
    segments->onChange = [this](int index) { showSegment(index == 1); };

    unameTF_ = addWideField(view(), 110, {}, true);
    pwdTF_ = addWideField(view(), 160, "密码", false);
    pwdTF_->setSecure(true);
    linkFields(this, {unameTF_, pwdTF_}, [this] { finishButtonMethod(); });
    finishButton_ = addMainButton(view(), 0, "完成", [this] { finishButtonMethod(); });
    tipsLabel_ =
        addText(view(), {0, 0, ui::screenWidth(), 40}, "绑定Fennix账号后将拥有Fennix账号的全部权限",
                14, ui::rgb(120, 120, 120), ui::Alignment::Center);
    std::tie(checker_, agreements_) = addTerms(this, 0, 140, 0);
    showSegment(false);
    // Must follow showSegment, which has just put the label at 270; for the first display it sits
    // 20 below the button instead.
    tipsLabel_->setY(finishButton_->bottom() + 20);
}

// One name field serves both modes, and the password field is hidden rather than emptied, so typed
// text outlasts a switch. The button moves up to the last visible field.
void LXThirdLoginViewController::showSegment(bool isNewAccount) {
    isNewAccount_ = isNewAccount;
    unameTF_->setPlaceholder(isNewAccount ? "用户名" : "手机号／邮箱／用户名");
    pwdTF_->setHidden(isNewAccount);
    finishButton_->setY((isNewAccount ? unameTF_ : pwdTF_)->bottom() + 17);
    tipsLabel_->setY(isNewAccount ? 220 : 270);
    // The cast gives both entries one type, which the braced list needs.
    for (ui::View* terms : {static_cast<ui::Button*>(checker_), agreements_}) {
        terms->setY(tipsLabel_->bottom());
        terms->setHidden(!isNewAccount);
    }
}

void LXThirdLoginViewController::finishButtonMethod() {
    const auto name = unameTF_->text();
    if (!isNewAccount_) {
        if (isBlank(name) || isBlank(pwdTF_->text())) return ui::toast("输入用户名和密码");
        return signIn(
            this, {.linked = snsAccountDic_, .email = name, .passwd = pwdTF_->text(), .isbind = 1});
    }
    // A new account needs a name and the ticked terms but no password. The name is trimmed here,
    // while the sign-in above sends it as typed.
    if (isBlank(name)) return ui::toast("输入用户名");
    if (!checker_->checked()) return ui::toast("请勾选同意用户协议");
    LXRegisterCommand().requestWithDictionary(
        {.linked = snsAccountDic_, .uname = name.trimmed(), .isbind = 1}, signingIn(this));
}
