/*
 * Takes a new password typed twice and sends it with the ticket in yaozi_. Blank or unequal
 * entries end in a toast before a request is made. The server's answer is shown first, and state 1
 * alone then leads back to the root screen and on to addUserLoginStateObserver.
 */
#include "account/signin/LXResetPwdFinishViewController.h"

#include "api/account/LXChangePwdCommand.h"
#include "api/client/HostApplication.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"

using namespace account;

void LXResetPwdFinishViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("重置密码");
    pwdOneTF_ = addWideField(view(), 40, "请输入密码", true);
    pwdTwoTF_ = addWideField(view(), pwdOneTF_->bottom(), "请再次输入密码", false);
    for (auto* field : {pwdOneTF_, pwdTwoTF_}) field->setSecure(true);
    linkFields(this, {pwdOneTF_, pwdTwoTF_}, [this] { finishButtonMethod(); });
    addMainButton(view(), pwdTwoTF_->bottom() + 20, "完成", [this] { finishButtonMethod(); });
}

void LXResetPwdFinishViewController::finishButtonMethod() {
    const auto password = pwdOneTF_->text();
    if (platform::isBlank(password) || platform::isBlank(pwdTwoTF_->text()))
        return ui::toast("请输入密码");
    if (password != pwdTwoTF_->text()) return ui::toast("请输入相同的密码");
    // The answer can come after the student has gone back, so the stack is checked first;
    // otherwise a late success would pop screens opened since.
    auto leave = weakly(this, [this] {
        if (!isOnStack()) return;
        navigation()->popToRoot(false);
        HostApplication::current().addUserLoginStateObserver();
    });
    const auto changed = [leave](auto* output, bool failed) mutable {
        toastAnswer(output, failed);
        if (output && output->state == 1) leave();
    };
    LXChangePwdCommand().requestWithPasswd(password, yaozi_, {changed, busy(this)});
}
