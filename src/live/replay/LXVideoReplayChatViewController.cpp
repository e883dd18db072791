#include "live/replay/LXVideoReplayChatViewController.h"

#include "api/client/UserDataCenter.h"
#include "app/AppDelegate.h"
#include "app/Failure.h"
#include "kit/replay-facade/VodPlayer.h"
#include "kit/replay-facade/items/VodManage.h"
#include "live/replay/LXVodChatTableView.h"
#include "live/replay/ReplayPanels.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

namespace {

/// Null for a result that has no words.
QString refusalText(int result) {
    static const QHash<int, QString> texts{
        {VodRoomMissing, "点播间不存在"},     {VodNumberUnknown, "该点播的编号的点播不存在"},
        {VodWrongPassword, "口令错误"},       {VodWrongLogin, "用户名或密码错误"},
        {VodInvalidAddress, "无效地址"},      {VodRequestFailed, "网络请求失败"},
        {VodNotForMobiles, "不支持移动设备"},
    };
    return texts.value(result);
}

// The screen that started the player last: one that goes later must leave it alone.
const LXVideoReplayChatViewController* playersUser = nullptr;

/// The application keeps it from the first replay on, and pauses it while it is left. Without a
/// screen it has stopped, and would complain on the terminal.
std::shared_ptr<VodPlayer> applicationsPlayer() {
    static std::weak_ptr<VodPlayer> kept;
    if (auto player = kept.lock()) return player;
    auto player = std::make_shared<VodPlayer>();
    AppDelegate::shared().pauseVodPlayer = [player] {
        if (playersUser) player->pause();
    };
    AppDelegate::shared().resumeVodPlayer = [player] {
        if (playersUser) player->resume();
    };
    kept = player;
    return player;
}

ChatMessageInfo messageInfoOf(const VodChatEntry& entry) {
    OVChatMessage message;
    message.setRichText(entry.text);
    ChatMessageInfo info;
    info.setMessage(message);
    info.senderName = entry.sender;
    // Qt counts twelve hours only when it may say which half of the day.
    const bool isDate = entry.time >= 0 && entry.time < 1e11;
    if (isDate) info.receiveTime = platform::formatDate(qint64(entry.time), "hh:mm:ss AP").left(8);
    return info;
}

} // namespace

LXVideoReplayChatViewController::~LXVideoReplayChatViewController() {
    if (playersUser != this) return;
    playersUser = nullptr;
    vodplayer_->stop();
}

void LXVideoReplayChatViewController::viewDidLoad() {
    StageScreen::viewDidLoad();
    vodChatView_ = new LXVodChatTableView;
    videoView_ = new LXOVVideoReplayView;
    docView_ = new LXOVDocReplayView;
    setUpStage(vodChatView_, videoView_, docView_);
    switchView()->setIsShowPlayerSlider(true);
    vodChatView_->onLoadMore = [this] { loadChatData(); };

    begin();
}

void LXVideoReplayChatViewController::begin() {
    startPlaying();
    platform::Reachability::shared().setHandler(this,
                                                [this](auto reach) { networkChanged(reach); });
}

void LXVideoReplayChatViewController::viewWillAppear(bool animated) {
    StageScreen::viewWillAppear(animated);
    if (!downItem_ || playersUser == this) return;
    // The replay that was opened over this one has had the player, and the network's reports.
    ui::hideBusy(switchView()->backImageView(), false);
    begin();
}

bool LXVideoReplayChatViewController::liesUnderAnotherReplay() const {
    const auto* top = navigation() ? navigation()->top() : nullptr;
    return top != this && dynamic_cast<const LXVideoReplayChatViewController*>(top);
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
    downItem_ = item;
    if (item && liesUnderAnotherReplay()) return;
    if (item) return initVodPlayerWith(*item);

    ui::hideBusy(switchView()->backImageView());
    if (result == VodRequestFailed) halt(Status::NetworkFailed);
    if (const QString text = refusalText(result); !text.isNull())
        ui::show(this, ui::Alert{.title = {}, .message = text, .buttons = {"知道了"}});
}

void LXVideoReplayChatViewController::initVodPlayerWith(const downItem& item) {
    vodChatView_->chatMessage.clear();
    vodChatView_->reload();
    page_ = 0;
    hasMore_ = true;
    endLoadingChat();

    vodplayer_ = applicationsPlayer();
    playersUser = this;
    // Watching doesn't need the store, which may be locked or damaged.
    vodplayer_->setPlayItem(
        VodManage::shareManage().findDownItem(item.strDownloadID).value_or(item));
    vodplayer_->mVideoView = videoView_->mVideoView();
    vodplayer_->docSwfView = docView_->docSwfView();
    vodplayer_->msDocView = docView_->docPictureView();
    vodplayer_->setDelegate(this);
    vodplayer_->OnlinePlay(true);
    AppDelegate::shared().vodPlayerPlaying = true;
}

void LXVideoReplayChatViewController::startPlaying() {
    halted_ = false;
    showStatus(Status::Clear);
    if (ui::isBusy(switchView()->backImageView())) return;
    ui::showBusy(switchView()->backImageView()); // until onInit, or the site's refusal
    downItem_ ? initVodPlayerWith(*downItem_) : addItem();
}

void LXVideoReplayChatViewController::onInit(int result, bool, int duration,
                                             const std::vector<VodDocInfo>&) {
    ui::hideBusy(switchView()->backImageView());
    switchView()->setTotalDuration(duration);
    switchView()->removePlaceholder();
    loadChatData();
    if (result != 0) return halt(Status::NetworkFailed);
    // The warning may have come before there was anything to pause.
    if (status_ == Status::Cellular) setPlaying(false);
}

void LXVideoReplayChatViewController::onPosition(int position) {
    switchView()->setCurrentPostion(position);
}

void LXVideoReplayChatViewController::setPlaying(bool playing) {
    if (playersUser != this || halted_) return;
    playing ? vodplayer_->resume() : vodplayer_->pause();
    AppDelegate::shared().vodPlayerPlaying = playing;
    switchView()->setPlaying(playing);
}

void LXVideoReplayChatViewController::halt(Status status) {
    halted_ = true;
    showStatus(status);
}

void LXVideoReplayChatViewController::showStatus(Status status) {
    switchView()->showVideoStatusWith(status_ = status);
}

void LXVideoReplayChatViewController::switchViewUpdateWith(LXOVSwitchView::Event event) {
    using enum LXOVSwitchView::Event;
    switch (event) {
        case Play:
            return setPlaying(true);
        case Pause:
            return setPlaying(false);
        case Seek:
            if (playersUser != this || vodplayer_->seekTo(int(switchView()->currentPostion())) != 0)
                return;
            return setPlaying(true); // a seek ends a pause
        case Replay:
        case Retry:
            return startPlaying();
        case Continue:
            showStatus(Status::Clear);
            return setPlaying(true);
        default:
            return StageScreen::switchViewUpdateWith(event);
    }
}

void LXVideoReplayChatViewController::networkChanged(platform::Reach reach) {
    using enum platform::Reach;
    if (halted_ || reach == Unknown) return;
    if (reach == None) return showStatus(Status::NetworkFailed);
    showStatus(reach == Wifi ? Status::Clear : Status::Cellular);
    setPlaying(reach == Wifi);
}

void LXVideoReplayChatViewController::loadChatData() {
    if (playersUser != this || !hasMore_) return endLoadingChat();
    if (!std::exchange(loadsChat_, true)) vodplayer_->getChatListWithPageIndex(page_);
}

void LXVideoReplayChatViewController::vodRecChatList(const std::vector<VodChatEntry>& list,
                                                     bool more, int page) {
    hasMore_ = more;
    if (more) page_ = page + 1;
    for (const auto& entry : list) vodChatView_->chatMessage.push_back(messageInfoOf(entry));
    vodChatView_->reload();
    endLoadingChat();
}

void LXVideoReplayChatViewController::vodRecListFailed() {
    if (vodChatView_->loadMoreFooter()->isRefreshing()) toastFailure(nullptr);
    endLoadingChat();
}

void LXVideoReplayChatViewController::endLoadingChat() {
    loadsChat_ = false;
    vodChatView_->loadMoreFooter()->end();
}
