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

/// How long the site and the kit's joins may take before a tip says that the network has failed.
/// The joins have limits of their own, and are repeated.
constexpr auto longestWait = 40s;
/// When the site is asked for a new way in: after a loss, and after each tip that the network has
/// failed. Its answer ends the kit's own try, which may take a minute: the two waits together are
/// longer.
constexpr auto longestReturn = 25s;

OVBroadcastManager& manager() { return OVBroadcastManager::sharedBroadcastManager(); }

void leaveManagersClass() {
    manager().leaveAndShouldTerminateBroadcast(false);
    manager().invalidate();
}

} // namespace

LXVideoLiveChatViewController::~LXVideoLiveChatViewController() {
    // The manager has forgotten this screen, as it ends. Another delegate means another class.
    if (!manager().broadcastDelegate()) leaveManagersClass();
}

void LXVideoLiveChatViewController::viewDidLoad() {
    StageScreen::viewDidLoad();
    chatView_ = new ChatView(chatFrame());
    videoView_ = new LXOVVideoLiveView;
    docView_ = new LXOVDocLiveView;
    setUpStage(chatView_, videoView_, docView_);
    videoView_->onChange = [this](bool isEmpty) { switchView()->setEmpty(isEmpty); };
    platform::Reachability::shared().changed.connect(this, [this](auto) { followNetwork(); });
}

void LXVideoLiveChatViewController::viewWillAppear(bool animated) {
    StageScreen::viewWillAppear(animated);
    awake_.emplace();
}

void LXVideoLiveChatViewController::viewWillDisappear(bool animated) {
    StageScreen::viewWillDisappear(animated);
    awake_.reset();
}

void LXVideoLiveChatViewController::perform() { followNetwork(); }

void LXVideoLiveChatViewController::leaveStage() {
    if (phase_ == Phase::Over) return;
    leaveManagersClass();
    forgetClass();
}

void LXVideoLiveChatViewController::followNetwork() {
    if (!isOnStage() || phase_ == Phase::Over) return;
    switch (platform::Reachability::shared().state()) {
        case platform::Reach::Wifi:
        case platform::Reach::Unknown:
            return phase_ != Phase::In || usesMobileData_ ? enterClass() : showClass();
        case platform::Reach::Cellular:
            return dropClass(Status::Cellular);
        case platform::Reach::None:
            return showTip(Status::NetworkFailed);
    }
}

/// The kit stays in the class until the site has told a new way in: its own connection may be back
/// first.
void LXVideoLiveChatViewController::enterClass() {
    showTip(Status::Clear);
    initBroadCastManager();
}

void LXVideoLiveChatViewController::initBroadCastManager() {
    manager().setBroadcastDelegate(this);
    manager().setVideoDelegate(videoView_);
    manager().setDesktopShareDelegate(videoView_);
    manager().setAudioDelegate(videoView_);
    manager().setChatDelegate(chatView_);
    manager().setDocumentView(docView_->docView());
    manager().setDocumentDelegate(docView_);

    const auto& user = UserDataCenter::defaultCenter(); // the record stays after signing out
    const OVConnectInfo info{.domain = platform::setting("liveSite"),
                             .roomNumber = entry().roomID,
                             .serviceType = OVServiceType::Training,
                             .nickName = user.isLogined() ? user.uname : "",
                             .watchPassword = entry().watchPassword};
    if (!manager().connectBroadcastWithConnectInfo(info)) return showAlert("WrongConnectInfo");
    chatView_->setManager(&manager());
    isAsking_ = true;
    patience_.stop();
    enterPhase(phase_);
}

bool LXVideoLiveChatViewController::joinClass() {
    if (phase_ == Phase::In) chatView_->connectionWasLost();
    manager().leaveAndShouldTerminateBroadcast(false);
    videoView_->forgetDisplay();
    usesMobileData_ = platform::Reachability::shared().state() == platform::Reach::Cellular;
    const bool joins = manager().join();
    enterPhase(joins ? Phase::Joining : Phase::Out);
    return joins;
}

void LXVideoLiveChatViewController::switchViewUpdateWith(LXOVSwitchView::Event event) {
    using enum LXOVSwitchView::Event;
    if (event != Retry && event != Continue) return StageScreen::switchViewUpdateWith(event);
    enterClass();
}

void LXVideoLiveChatViewController::didReceiveBroadcastConnectResult(
    OVBroadcastManager&, OVBroadcastConnectResult result) {
    using enum OVBroadcastConnectResult;
    if (!isAsking_) return; // not asked any more: the tip stays
    isAsking_ = false;
    if (result == Success && joinClass()) return;
    enterPhase(phase_);
    const bool goesOn = phase_ == Phase::In && platform::Reachability::shared().isReachable();
    if (goesOn) return showClass(); // still over mobile data
    const bool isRefused = result != NetworkError && result != SiteUnreachable;
    showTip(isRefused ? Status::Refused : Status::NetworkFailed); // with the button to try again
    if (phase_ == Phase::Joining) return seekNewWay();            // while the kit goes on trying
    if ((result >= NetworkError && result <= LaunchFailed) || result == ThirdTokenError)
        showAlert("BroadcastConnectionError");
}

void LXVideoLiveChatViewController::didReceiveBroadcastJoinResult(OVBroadcastManager&,
                                                                  OVBroadcastJoinResult result,
                                                                  qint64, bool) {
    if (result != OVBroadcastJoinResult::Success) {
        enterPhase(Phase::Out);
        showTip(Status::Refused);
        return showAlert("BroadcastConnectionError");
    }
    isAsking_ = false;
    enterPhase(Phase::In);
    chatView_->beginVisit();
    videoView_->beginVisit();
    switchView()->setEmpty(true);
    showTip(Status::Clear);
    status_ = OVBroadcastStatus::Stopped; // the class may have ended meanwhile
    unStartTip_.once(3s, [this] { showClass(); });
}

void LXVideoLiveChatViewController::didReceiveBroadcastInfoKey(OVBroadcastManager&,
                                                               const QString& key, qint64 value) {
    if (key == "chat.mode") chatView_->setIsForbiddenAll(value < 1);
}

/// Takes the student's name as the class writes it.
void LXVideoLiveChatViewController::saveSettingsInfoKeyStrValue(OVBroadcastManager&,
                                                                const QString& key,
                                                                const QString& value) {
    if (key == "training.user.my.name") chatView_->setMyName(value);
}

void LXVideoLiveChatViewController::broadcastManagerWillStartReconnect(OVBroadcastManager&) {
    if (phase_ == Phase::In) seekNewWay();
    enterPhase(Phase::Joining);
    videoView_->forgetDisplay();
    chatView_->connectionWasLost();
    ui::toast(live::weakNetwork);
}

/// The servers of the class may have moved, and only the site knows where to.
void LXVideoLiveChatViewController::seekNewWay() {
    newWay_.once(longestReturn, [this] {
        const bool isLost = phase_ == Phase::Joining && !isAsking_;
        if (isLost && platform::Reachability::shared().isReachable()) enterClass();
    });
}

void LXVideoLiveChatViewController::didSetStatus(OVBroadcastManager& manager,
                                                 OVBroadcastStatus status) {
    status_ = status;
    hasBegun_ |= status != OVBroadcastStatus::Stopped;
    showClass();
    // Nobody expects to be heard below a tip that the class has ended or pauses.
    if (status != OVBroadcastStatus::Running) manager.inactivateMicrophone();
}

void LXVideoLiveChatViewController::didUpdateUserInfo(OVBroadcastManager& manager,
                                                      const OVUserInfo& user, OVUserUpdateFlag) {
    videoView_->followRole(manager, user);
}

void LXVideoLiveChatViewController::didSelfLeaveBroadcastFor(OVBroadcastManager&,
                                                             OVBroadcastLeaveReason reason) {
    using enum OVBroadcastLeaveReason;
    switch (reason) {
        case Normal:
            return enterPhase(Phase::Out);
        case Closed:
            dropClass(Status::Ended);
            return enterPhase(Phase::Over);
        case Timeout:
            return dropClass(Status::NetworkFailed);
        case Ejected:
        case EjectedWithReason:
            // It takes the place of the toast that her microphone is closed.
            platform::later([] { ui::toast("您已被请出直播间"); });
            popToSelf(false); // what a link has opened goes too
            popView();
    }
}

void LXVideoLiveChatViewController::dropClass(Status tip) {
    if (phase_ == Phase::In && tip != Status::Ended) chatView_->connectionWasLost();
    leaveManagersClass();
    forgetClass();
    showTip(tip);
}

void LXVideoLiveChatViewController::forgetClass() {
    isAsking_ = false;
    enterPhase(Phase::Out);
    videoView_->forgetDisplay();
}

void LXVideoLiveChatViewController::enterPhase(Phase phase) {
    phase_ = phase;
    if (phase != Phase::In) unStartTip_.stop();
    const bool waits = isAsking_ || phase == Phase::Joining;
    switchView()->setBusy(waits);
    if (!waits) return patience_.stop();
    // The kit goes on trying below the tip.
    if (!patience_.isRunning())
        patience_.once(longestWait, [this] {
            showTip(Status::NetworkFailed);
            seekNewWay();
        });
}

void LXVideoLiveChatViewController::showClass() {
    if (status_ == OVBroadcastStatus::Running) return showTip(Status::Clear);
    if (status_ == OVBroadcastStatus::Paused) return showTip(Status::Paused);
    showTip(hasBegun_ ? Status::Ended : Status::NotStarted);
}

void LXVideoLiveChatViewController::showTip(Status tip) {
    if (tip != Status::Clear) {
        unStartTip_.stop();
        switchView()->setBusy(false); // it would cover the tip and its button
    }
    switchView()->showVideoStatusWith(tip);
    videoView_->showReason(tip == Status::Clear);
}

/// Shows one alert at a time, as a connection that comes and goes fails again and again.
void LXVideoLiveChatViewController::showAlert(const QString& key) {
    if (std::exchange(showsAlert_, true)) return;
    auto alert = live::notice(key);
    alert.onButton = [this](int) { showsAlert_ = false; };
    ui::show(this, alert);
}
