/*
 * Handles push messages and the addresses with which other applications come back. An arriving
 * message is kept in `launchOptions`; a link is asked about first, other types go straight to
 * dealLaunchWithRemoteNotification, which takes the message out and acts on its type. During the
 * start a link stays there until the tabs are open. Opened addresses are told apart by host and
 * scheme and passed to the partner they belong to.
 */
#include <QUrl>

#include "api/client/ServerConfig.h"
#include "api/client/UserDataCenter.h"
#include "api/misc/LXPushHitsCommand.h"
#include "api/misc/LXSubmitTokenCommand.h"
#include "app/AppDelegate.h"
#include "app/Links.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"
#include "platform/partners/Partners.h"
#include "platform/view/screens/Dialogs.h"

namespace {

enum PushType { OpenLink = 4, ShowMessage = 5, RefreshConfig = 99 };

const QString newMessage = "你有一条新消息,请点击查看";

QVariantMap apsOf(const QVariantMap& payload) { return payload.value("aps").toMap(); }
// Read by way of text, so the type may arrive as a number or as a string.
int typeOf(const QVariantMap& aps) { return platform::intValue(aps.value("type").toString()); }

} // namespace

void AppDelegate::setupPush() {
    auto& push = *platform::Partners::shared().push;
    push.onToken = [this](const QByteArray& token) { token_ = QString::fromLatin1(token.toHex()); };
    push.onMessage = [this](const QVariantMap& payload) { didReceiveRemoteNotification(payload); };
    push.registerDevice();
}

void AppDelegate::submitTokenInfo() {
    const auto& user = UserDataCenter::defaultCenter();
    // Needs both the token and a signed-in student. As long as one is missing, the call sends
    // nothing and has to be made again later.
    if (token_.isNull() || !user.isLogined()) return;

    LXSubmitTokenCommand().submitTokeInfo({.uid = user.uid,
                                           .uname = user.uname,
                                           .proid = user.proid,
                                           .cityid = user.cityid,
                                           .schid = user.schid,
                                           .speid = user.speid,
                                           .year = user.year,
                                           .token = token_},
                                          [](auto*, bool) {}); // so that the answer is read
}

void AppDelegate::didReceiveRemoteNotification(const QVariantMap& payload) {
    launchOptions = payload;
    const auto aps = apsOf(payload);
    if (typeOf(aps) != OpenLink) return dealLaunchWithRemoteNotification();
    const auto text = aps.value("alert").toString();
    const auto answered = [this, payload](int button) {
        // No screen can open the link during the start, which opens it at its end.
        if (button != 1 || !tabBarController) return;
        launchOptions = payload; // other messages may have come since
        dealLaunchWithRemoteNotification();
    };
    const ui::Alert question{
        "提示", platform::isBlank(text) ? newMessage : text, {"取消", "确定"}, 10005, answered};
    if (!tabBarController) return ui::show(this, question);
    // The link opens in the tabs, so the question waits while the sign-in page covers them. Of
    // several that wait, only the newest is asked.
    if (linkQuestion_ && !tabBarController->isShown()) linkQuestion_->removeFromSuperview();
    // The question hangs on a view inside the tabs and not on the delegate, so it goes when the
    // tabs are replaced, and a newer question can remove it.
    linkQuestion_ = tabBarController->view()->add<ui::View>();
    ui::show(linkQuestion_.get(), question);
}

void AppDelegate::dealLaunchWithRemoteNotification() {
    const auto aps = apsOf(launchOptions);
    if (aps.isEmpty()) return;
    // Emptied before the message is handled, so that it is handled only once. `aps` is a copy and
    // keeps its content.
    launchOptions.clear();

    switch (typeOf(aps)) {
        case RefreshConfig:
            refreshConfigAtNextStart();
            break;
        case ShowMessage: {
            const auto text = aps.value("alert").toString();
            ui::show(this, ui::Alert{.title = "提示",
                                     .message = text.isEmpty() ? newMessage : text,
                                     .buttons = {"确定"}});
            break;
        }
        case OpenLink:
            openLink(aps.value("id").toString(), visibleScreen());
            break;
        default:
            break;
    }
    // Reported for unknown types too, but not for a payload without "aps", which has returned
    // above.
    LXPushHitsCommand().startPushHitsWith(aps.value("taskid").toString(),
                                          aps.value("type").toString(), nullptr);
}

bool AppDelegate::openUrl(const QString& text) {
    const QUrl url(text);
    auto& partners = platform::Partners::shared();
    if (url.host() == "safepay") {
        partners.alipay->handleUrl(text, {});
        return true;
    }
    // An address without a scheme would equal a setting that is empty, hence the first check.
    if (!url.scheme().isEmpty() && url.scheme() == platform::setting("wechatId"))
        return partners.wechat->handleUrl(text, [this](int errorCode) {
            // Read when the answer comes, not when the address is opened. The copy keeps the
            // screen alive during onResp, even if `payViewController` is reset meanwhile.
            const auto screen = payViewController;
            if (auto* receiver = dynamic_cast<platform::PaymentReceiver*>(screen.get()))
                receiver->onResp(errorCode);
        });
    return partners.social->handleUrl(text);
}
