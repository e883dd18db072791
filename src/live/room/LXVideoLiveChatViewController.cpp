#include "live/room/LXVideoLiveChatViewController.h"

#include "api/client/UserDataCenter.h"
#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/views/OVDocView.h"
#include "live/LiveLook.h"
#include "live/chat/ChatView.h"
#include "live/room/LivePanels.h"
#include "platform/core/Settings.h"
#include "platform/net/Reachability.h"

namespace {

using namespace std::chrono_literals;
using Status = LXOVSwitchView::Status;

OVBroadcastManager& manager() { return OVBroadcastManager::sharedBroadcastManager(); }

void leaveClass() {
    manager().leaveAndShouldTerminateBroadcast(false);
    manager().invalidate();
}

} // namespace

LXVideoLiveChatViewController::~LXVideoLiveChatViewController() {
    // There is one manager, and the screen of another class may have it by now.
    const auto* delegate = manager().broadcastDelegate();
    if (!delegate || delegate == this) leaveClass();
}

void LXVideoLiveChatViewController::viewDidLoad() {
    StageScreen::viewDidLoad();
    chatView_ = new ChatView(chatFrame());
    videoView_ = new LXOVVideoLiveView;
    docView_ = new LXOVDocLiveView;
    setUpStage(chatView_, videoView_, docView_);
    enterClass();
}

void LXVideoLiveChatViewController::viewWillAppear(bool animated) {
    StageScreen::viewWillAppear(animated);
    awake_.emplace();
    if (manager().broadcastDelegate() != this) enterClass(); // a link had led to another one
}

void LXVideoLiveChatViewController::viewWillDisappear(bool animated) {
    StageScreen::viewWillDisappear(animated);
    awake_.reset();
}

void LXVideoLiveChatViewController::enterClass() {
    leaveClass(); // that of another screen, or one that was left while it connected
    forgetClass();
    initBroadCastManager();
    platform::Reachability::shared().setHandler(this, [this](auto) { networkChanged(); });
}

void LXVideoLiveChatViewController::initBroadCastManager() {
    manager().setBroadcastDelegate(this);
    manager().setVideoDelegate(videoView_);
    manager().setDesktopShareDelegate(videoView_);
    manager().setAudioDelegate(videoView_);
    manager().setChatDelegate(chatView_);
    manager().setDocumentView(docView_->docView());
    manager().setDocumentDelegate(docView_);

    const OVConnectInfo info{.domain = platform::setting("liveSite"),
                             .roomNumber = entry().roomID,
                             .serviceType = OVServiceType::Training,
                             .nickName = UserDataCenter::defaultCenter().uname,
                             .watchPassword = entry().watchPassword};
    if (!manager().connectBroadcastWithConnectInfo(info)) return showAlert("WrongConnectInfo");
    setBusy(true);
    chatView_->setManager(&manager());
    chatView_->setMyName(info.nickName);
}

void LXVideoLiveChatViewController::networkChanged() {
    switch (platform::Reachability::shared().state()) {
        case platform::Reach::Wifi:
            showTip(Status::Clear);
            return initBroadCastManager();
        case platform::Reach::Cellular:
            return dropClass(Status::Cellular);
        case platform::Reach::None:
            return showTip(Status::NetworkFailed);
        case platform::Reach::Unknown:
            return;
    }
}

void LXVideoLiveChatViewController::switchViewUpdateWith(LXOVSwitchView::Event event) {
    using enum LXOVSwitchView::Event;
    if (event != Retry && event != Continue) return StageScreen::switchViewUpdateWith(event);
    showTip(Status::Clear);
    initBroadCastManager();
}

void LXVideoLiveChatViewController::didReceiveBroadcastConnectResult(
    OVBroadcastManager& manager, OVBroadcastConnectResult result) {
    using enum OVBroadcastConnectResult;
    // A second join is refused, and the indicator then still waits for the first.
    if (result == Success && (manager.join() || isJoining_)) {
        isJoining_ = true;
        return;
    }
    setBusy(false);
    if (result == NetworkError || result == UnknownError || result == SiteUnreachable)
        showTip(Status::NetworkFailed); // which has the button to try again
    if ((result >= NetworkError && result <= LaunchFailed) || result == ThirdTokenError)
        showAlert("BroadcastConnectionError");
}

void LXVideoLiveChatViewController::didReceiveBroadcastJoinResult(OVBroadcastManager&,
                                                                  OVBroadcastJoinResult, qint64,
                                                                  bool) {
    isJoining_ = false;
    switchView()->removePlaceholder();
    setBusy(false);
    unStartTip_.once(3s, [this] {
        if (!liveStart_) showTip(Status::NotStarted);
    });
}

void LXVideoLiveChatViewController::didReceiveBroadcastInfoKey(OVBroadcastManager&,
                                                               const QString& key, qint64 value) {
    if (key == "chat.mode") chatView_->setIsForbiddenAll(value < 1);
}

void LXVideoLiveChatViewController::broadcastManagerWillStartReconnect(OVBroadcastManager&) {
    setBusy(true);
    ui::toast("当前网络不给力，正在尝试重新连接...");
}

void LXVideoLiveChatViewController::didSetStatus(OVBroadcastManager&, OVBroadcastStatus status) {
    liveStart_ = true;
    setBusy(false);
    if (status == OVBroadcastStatus::Running) showTip(Status::Clear);
}

void LXVideoLiveChatViewController::didSelfLeaveBroadcastFor(OVBroadcastManager&,
                                                             OVBroadcastLeaveReason reason) {
    setBusy(false); // of a reconnect
    if (reason == OVBroadcastLeaveReason::Closed) return dropClass(Status::Ended);
    if (reason == OVBroadcastLeaveReason::Timeout) return dropClass(Status::NetworkFailed);
    if (reason != OVBroadcastLeaveReason::Ejected) return;
    ui::toast("您已被请出直播间");
    popToSelf(false); // what a link has opened goes too
    popView();
}

void LXVideoLiveChatViewController::dropClass(Status tip) {
    manager().invalidate();
    forgetClass();
    showTip(tip);
}

void LXVideoLiveChatViewController::forgetClass() {
    isJoining_ = false;
    videoView_->forgetDisplay();
}

void LXVideoLiveChatViewController::showTip(Status tip) {
    if (tip != Status::Clear) {
        unStartTip_.stop();
        setBusy(false); // it would cover the tip and its button
    }
    switchView()->showVideoStatusWith(tip);
}

/// One at a time: on Wi-Fi the screen connects twice, and so fails twice.
void LXVideoLiveChatViewController::showAlert(const QString& key) {
    if (std::exchange(showsAlert_, true)) return;
    auto alert = live::notice(key);
    alert.onButton = [this](int) { showsAlert_ = false; };
    ui::show(this, alert);
}

void LXVideoLiveChatViewController::setBusy(bool busy) {
    auto* place = switchView()->backImageView();
    if (busy == ui::isBusy(place)) return;
    busy ? ui::showBusy(place) : ui::hideBusy(place);
}
