/*
 * Plays a recorded class through one player that open replays share, and pages in its chat.
 * startPlaying() asks the site for the record or reuses it, initVodPlayerWith() takes the player,
 * and onInit() reports it open. Student, network, stage and application events change only a few
 * fields; follow() then derives from them whether the player runs, loads or shows as busy. Whoever
 * is the player's delegate owns it, so code that touches the player asks hasPlayer() first.
 */
#include "live/replay/LXVideoReplayChatViewController.h"

#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "kit/replay-facade/VodPlayer.h"
#include "kit/replay-facade/items/VodManage.h"
#include "live/replay/LXVodChatTableView.h"
#include "live/replay/ReplayPanels.h"
#include "platform/core/Device.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

namespace {

using namespace std::chrono_literals;

/// What the student is told of a failure; null for a result without a text.
QString refusalText(int result) {
    static const QHash<int, QString> texts{
        {VodRoomMissing, "点播间不存在"},     {VodNumberUnknown, "该点播的编号的点播不存在"},
        {VodWrongPassword, "口令错误"},       {VodWrongLogin, "用户名或密码错误"},
        {VodInvalidAddress, "无效地址"},      {VodRequestFailed, "网络请求失败"},
        {VodNotForMobiles, "不支持移动设备"},
    };
    return texts.value(result);
}

/// The player that all open replays share. Its delegate is the replay that plays.
std::shared_ptr<VodPlayer> sharedPlayer() {
    // The weak pointer lets the player end with the last replay that holds it; a strong one here
    // would keep it for the life of the program.
    static std::weak_ptr<VodPlayer> shared;
    auto player = shared.lock();
    if (!player) shared = player = std::make_shared<VodPlayer>();
    return player;
}

ChatMessageInfo messageInfoOf(const VodChatEntry& entry) {
    OVChatMessage message;
    message.setRichText(entry.text);
    ChatMessageInfo info;
    info.setMessage(message);
    info.senderName = entry.sender;
    // Qt counts twelve hours only with AM or PM, which is cut off here.
    const bool isDate = entry.time >= 0 && entry.time < 1e11;
    // For example, "03:15:00 PM" keeps its first eight characters, "03:15:00". A time outside the
    // range leaves receiveTime at its default.
    if (isDate) info.receiveTime = platform::formatDate(qint64(entry.time), "hh:mm:ss AP").left(8);
    return info;
}

} // namespace

LXVideoReplayChatViewController::~LXVideoReplayChatViewController() {
    // Without the check, closing this screen would stop a replay that has since taken the player.
    if (hasPlayer()) vodplayer_->stop();
}

bool LXVideoReplayChatViewController::hasPlayer() const {
    // The pointer stays set after another replay takes the player, so the delegate has to be
    // compared too.
    return vodplayer_ && vodplayer_->delegate() == this;
}

void LXVideoReplayChatViewController::viewDidLoad() {
    StageScreen::viewDidLoad();
    vodChatView_ = new LXVodChatTableView;
    videoView_ = new LXOVVideoReplayView;
    docView_ = new LXOVDocReplayView;
    setUpStage(vodChatView_, videoView_, docView_);
    switchView()->setIsShowPlayerSlider(true);
    vodChatView_->onLoadMore = [this] { loadChatData(); };

    auto& lifecycle = platform::Lifecycle::shared();
    lifecycle.willResignActive.connect(this, [this] { leaveApplication(true); });
    lifecycle.didBecomeActive.connect(this, [this] { leaveApplication(false); });
    platform::Reachability::shared().changed.connect(this,
                                                     [this](auto reach) { networkChanged(reach); });
    const auto network = platform::Reachability::shared().state();
    // Nothing starts over mobile data: the phase stays Halted until the student continues or Wi-Fi
    // arrives, and either one calls startPlaying().
    if (network == platform::Reach::Cellular) return showTip(Status::Cellular);
    startPlaying();
    // Has to follow startPlaying(), which leaves Halted: a halted replay ignores the report that
    // there is no network.
    networkChanged(network);
}

/// Takes the player back if another replay has had it meanwhile.
void LXVideoReplayChatViewController::perform() {
    if (downItem_ && phase_ != Phase::Halted && !hasPlayer()) {
        phase_ = Phase::Opening;
        initVodPlayerWith(*downItem_);
    }
    follow();
}

void LXVideoReplayChatViewController::addItem() {
    voddownloader_.addItem({.domain = platform::setting("liveSite"),
                            .number = entry().roomID,
                            .loginName = UserDataCenter::defaultCenter().uname,
                            .vodPassword = entry().watchPassword,
                            .loginPassword = "",
                            .serverType = "training",
                            .oldVersion = true},
                           0);
}

void LXVideoReplayChatViewController::onAddItemResult(int result,
                                                      const std::optional<downItem>& item) {
    // Kept even off stage, where perform() opens it later. An empty result is stored as well, so
    // that the next try asks the site again.
    downItem_ = item;
    if (item) {
        if (isOnStage()) perform();
        return;
    }

    // Only a failed request gets the network tip, and the alert besides. Other refusals clear the
    // tip and leave the explanation to the alert.
    halt(result == VodRequestFailed ? Status::NetworkFailed : Status::Clear);
    if (const QString text = refusalText(result); !text.isNull())
        ui::show(this, ui::Alert{.title = {}, .message = text, .buttons = {"知道了"}});
}

void LXVideoReplayChatViewController::initVodPlayerWith(const downItem& item) {
    // Only this play's copy is emptied. The table keeps its messages until the new copy has caught
    // up, and position_ stays for onInit() to seek to.
    chat_.clear();
    page_ = 0;
    hasMore_ = true;
    endLoadingChat();

    vodplayer_ = sharedPlayer();
    // Watching doesn't need the store, which may be locked or damaged.
    vodplayer_->setPlayItem(
        VodManage::shareManage().findDownItem(item.strDownloadID).value_or(item));
    vodplayer_->mVideoView = videoView_->mVideoView();
    vodplayer_->docSwfView = docView_->docSwfView();
    vodplayer_->msDocView = docView_->docPictureView();
    // This is the moment the player changes hands: hasPlayer() becomes true here and false in the
    // replay that had it.
    vodplayer_->setDelegate(this);
    vodplayer_->holdLoading(asksForMobileData_);
    vodplayer_->OnlinePlay(true);
}

void LXVideoReplayChatViewController::startPlaying() {
    plays_ = true;
    heldForMobileData_ = false;
    // A play that is merely held, as by the mobile data tip, skips this and goes on where it is. A
    // halted one is opened again, from the known record if there is one.
    if (phase_ == Phase::Halted) {
        phase_ = Phase::Opening;
        if (downItem_) initVodPlayerWith(*downItem_);
        else addItem();
    }
    loadAnew();
}

void LXVideoReplayChatViewController::onInit(int result, bool, int duration,
                                             const std::vector<VodDocInfo>&) {
    phase_ = Phase::Open;
    waits_ = false;
    switchView()->setTotalDuration(duration);
    switchView()->setEmpty(false);
    // Asked before the result is checked, so a start that fails still requests the chat. A chat of
    // one page leaves page_ at 0, but hasMore_ is false by then and nothing is asked twice.
    if (page_ == 0) loadChatData(); // a play that breaks off at its start tells this again
    if (result != 0) return halt(Status::NetworkFailed);
    // With position_ at 90000 the play goes on at one and a half minutes.
    if (position_ > 0) vodplayer_->seekTo(position_); // another replay has had the player
    follow();
}

void LXVideoReplayChatViewController::onPosition(int position) {
    switchView()->setCurrentPostion(position_ = position);
}

void LXVideoReplayChatViewController::onStop() {
    // Cleared so that Replay starts at the beginning; a halt after a failure keeps the position
    // for the retry.
    position_ = 0;
    halt(Status::Ended);
}

void LXVideoReplayChatViewController::OnBuffer(bool buffering) {
    // Data that return after 200 ms cancel the timer, so the busy sign never appears. Repeated
    // reports of buffering don't restart it, or they could put the sign off without end.
    if (!buffering) return setWaiting(false);
    // After a seek the data are often missing for a moment only.
    if (!waitBegins_.isRunning()) waitBegins_.once(300ms, [this] { setWaiting(true); });
}

void LXVideoReplayChatViewController::setWaiting(bool waits) {
    // Comes before the comparison: when buffering ends early waits_ is still false, and returning
    // first would leave the timer to fire.
    waitBegins_.stop();
    if (waits == waits_) return;
    waits_ = waits;
    follow();
}

void LXVideoReplayChatViewController::setPlaying(bool playing) {
    plays_ = playing;
    // The student's own choice replaces the hold, so a pause made by hand isn't undone when Wi-Fi
    // returns.
    heldForMobileData_ = false;
    follow();
}

/// Makes the player and the overlay what the state says.
void LXVideoReplayChatViewController::follow() {
    switchView()->setPlaying(plays_);
    // Opening counts as waiting even when paused; once open, missing data matter only to a student
    // who wants to play.
    const bool waits = phase_ == Phase::Opening || (phase_ == Phase::Open && waits_ && plays_);
    switchView()->setBusy(waits && !switchView()->showsTip()); // busy would cover the tip's button
    if (phase_ == Phase::Halted || !hasPlayer()) return;
    vodplayer_->holdLoading(asksForMobileData_ || !isOnStage());
    // plays_ isn't changed by leaving the stage or the application, so coming back resumes just
    // what was playing.
    if (plays_ && !isApplicationLeft_ && isOnStage()) vodplayer_->resume();
    else vodplayer_->pause();
}

void LXVideoReplayChatViewController::leaveApplication(bool left) {
    isApplicationLeft_ = left;
    follow();
}

void LXVideoReplayChatViewController::halt(Status status) {
    // Set before showTip(), whose follow() reads the phase and then leaves the player alone.
    phase_ = Phase::Halted;
    showTip(status);
}

void LXVideoReplayChatViewController::showTip(Status status) {
    // Any other tip withdraws the question, and follow() may then let loading go on. The tip
    // itself must be up before follow(), which asks showsTip().
    asksForMobileData_ = status == Status::Cellular;
    switchView()->showVideoStatusWith(status);
    follow();
}

void LXVideoReplayChatViewController::switchViewUpdateWith(LXOVSwitchView::Event event) {
    using enum LXOVSwitchView::Event;
    switch (event) {
        case Play:
            return setPlaying(true);
        case Pause:
            return setPlaying(false);
        case Seek:
            // A seek that fails leaves play or pause as it was.
            if (!hasPlayer() || vodplayer_->seekTo(int(switchView()->currentPostion())) != 0)
                return;
            return setPlaying(true); // a seek ends a pause
        case Replay:
        case Retry:
        case Continue:
            return startPlaying();
        default:
            return StageScreen::switchViewUpdateWith(event);
    }
}

void LXVideoReplayChatViewController::networkChanged(platform::Reach reach) {
    using enum platform::Reach;
    if (phase_ == Phase::Halted && asksForMobileData_ && reach == Wifi) return startPlaying();
    if (phase_ == Phase::Halted || reach == Unknown) return;
    if (reach == None) return showTip(Status::NetworkFailed); // what is here still plays
    if (reach == Cellular) {
        // A playing replay goes from plays_ true and held false to false and true. A second report
        // of mobile data finds plays_ false, and the |= keeps the hold.
        heldForMobileData_ |= std::exchange(plays_, false);
        return showTip(Status::Cellular);
    }
    // Resumes only what the warning stopped: a replay the student had paused has no hold and stays
    // paused.
    plays_ |= std::exchange(heldForMobileData_, false);
    loadAnew();
}

/// Asks for the data anew: requests over an earlier network may stay unanswered for a long time.
void LXVideoReplayChatViewController::loadAnew() {
    if (hasPlayer()) vodplayer_->holdLoading(true); // until showTip()
    showTip(Status::Clear);
}

void LXVideoReplayChatViewController::loadChatData() {
    if (!hasPlayer() || !hasMore_) return endLoadingChat();
    // One request at a time, or the same page would be added to the chat twice.
    if (loadsChat_) return;
    loadsChat_ = true;
    vodplayer_->getChatListWithPageIndex(page_);
}

void LXVideoReplayChatViewController::vodRecChatList(const std::vector<VodChatEntry>& list,
                                                     bool more, int page) {
    hasMore_ = more;
    if (more) page_ = page + 1;
    for (const auto& entry : list) chat_.push_back(messageInfoOf(entry));
    loadsChat_ = false;
    // If the table shows 120 messages from an earlier play and pages bring 50, the first two are
    // collected silently and the third replaces the table's content with 150. An empty page ends
    // the chase. loadsChat_ must be false by now, or loadChatData() would return at once.
    if (more && !list.empty() && isChatBehind()) return loadChatData();
    vodChatView_->chatMessage = chat_;
    vodChatView_->reload();
    endLoadingChat();
}

/// The list still shows what an earlier play has brought, and she may have read that far.
bool LXVideoReplayChatViewController::isChatBehind() const {
    return chat_.size() < vodChatView_->chatMessage.size();
}

void LXVideoReplayChatViewController::vodRecListFailed() {
    // Only a student who pulled the footer is told. This has to be asked before endLoadingChat()
    // ends the footer.
    if (vodChatView_->loadMoreFooter()->isRefreshing()) toastFailure(nullptr);
    endLoadingChat();
    chatIsLate_.once(10s, [this] {
        // Repeats by itself only while the chat is empty or behind the table; later pages wait for
        // the footer.
        if (chat_.empty() || isChatBehind()) loadChatData();
    });
}

void LXVideoReplayChatViewController::endLoadingChat() {
    loadsChat_ = false;
    vodChatView_->loadMoreFooter()->end();
}
