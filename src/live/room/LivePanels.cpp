/*
 * Decides which single source of a live class is shown, and gives a reason when there is no
 * picture. Reports about users, roles and desktop sharing update onAir_ or named_, then choose()
 * compares toBeSeen() with seen_ and switches the manager over. Frames of a source other than
 * seen_ are dropped, and a timer notices when awaited ones don't come. The document panel only
 * sets up its view and switches zooming.
 */
#include "live/room/LivePanels.h"

#include "app/views/PlainLook.h"
#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/views/OVDocView.h"
#include "kit/facade/views/OVVideoView.h"
#include "live/LiveLook.h"
#include "platform/core/Callback.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"

using namespace std::chrono_literals;

namespace {

const QString noVideo = "没有可以播放的视频";
constexpr qint64 film = OVUserInfo::insertedMediaID;
constexpr qint64 sharedDesktop = film + 1; // nobody has that id

} // namespace

LXOVVideoLiveView::LXOVVideoLiveView()
    : videoView_(addContent<OVVideoView>()),
      reason_(plain::addText(videoView_, {}, {}, 13, Qt::white, ui::Alignment::Center)) {
    videoView_->setVideoViewContentMode(OVVideoViewContentMode::RatioFit);
    reason_->setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
    reason_->setLines(0);
}

void LXOVVideoLiveView::showReason(bool shown) { reason_->setHidden(!shown); }

void LXOVVideoLiveView::forgetDisplay() {
    onAir_.clear();
    // 0 stands for nobody. The manager isn't told to stop a video here, so this suits only a class
    // that is being left or has lost its connection.
    named_ = seen_ = 0;
    clear({});
}

void LXOVVideoLiveView::awaitPicture() {
    nextPicture_.once(5s, [this] {
        if (seen_ == film) return clear("已暂停"); // nothing is sent of a film that is held
        // seen_ stays as it is, so a late frame still brings the picture back.
        clear(seen_ != 0 ? live::weakNetwork : noVideo);
    });
}

void LXOVVideoLiveView::pictureCame() {
    nextPicture_.stop();
    // Only the first frame after an empty panel goes on from here; the others just stop the timer.
    if (!std::exchange(isEmpty_, false)) return;
    reason_->setText({});
    call(onChange, false);
}

void LXOVVideoLiveView::clear(const QString& reason) {
    nextPicture_.stop();
    videoView_->clear();
    reason_->setText(reason);
    // The text changes with each call, but onChange hears only of a panel that was not empty
    // before.
    if (!std::exchange(isEmpty_, true)) call(onChange, true);
}

void LXOVVideoLiveView::isMicrophoneAvailable(OVBroadcastManager&, bool available) {
    if (!available) ui::toast("没有找到麦克风，老师听不到你说话");
}

void LXOVVideoLiveView::broadcastManagerDidActivateMicrophone(OVBroadcastManager&) {
    ui::toast("麦克风已打开，大家能听到你说话");
    ui::Window::shared().beSeen(); // nobody is heard without knowing it
}

void LXOVVideoLiveView::broadcastManagerDidInactivateMicrophone(OVBroadcastManager&) {
    // A connection that breaks closes it, and first has its own toast.
    platform::later(this, [] { ui::toast("麦克风已关闭，大家听不到你说话"); });
}

qint64 LXOVVideoLiveView::toBeSeen() const {
    // The desktop goes before the film, and the film before the named user. A named student is
    // thus shown even when a teacher is on air, but only while on air too.
    for (const qint64 first : {sharedDesktop, film, named_})
        if (onAir_.contains(first)) return first;
    const auto roleOf = [](const auto& user) { return user.second; };
    // A lower role value ranks higher. If even the lowest is above Presenter, only others are on
    // air and nobody is chosen.
    const auto highest = std::ranges::min_element(onAir_, {}, roleOf);
    const bool isTeacher = highest != onAir_.end() && highest->second <= OVUserRole::Presenter;
    return isTeacher ? highest->first : 0;
}

/// Has the manager bring what is to be seen now, and nothing else. Until it comes, the picture of
/// who is still on air stays.
void LXOVVideoLiveView::choose(OVBroadcastManager& manager) {
    const qint64 before = std::exchange(seen_, toBeSeen());
    if (seen_ == before) return;
    // The desktop's id is known only in this class, so it is never passed to the manager; its
    // pictures come through renderDesktopShareFrame().
    if (before != 0 && before != sharedDesktop) manager.undisplayVideo(before);
    if (seen_ != 0 && seen_ != sharedDesktop) manager.displayVideo(seen_);
    if (seen_ == 0) return clear(noVideo);
    // Coming from 0 also clears, which removes the text that there is no video while the first
    // picture is awaited.
    if (!onAir_.contains(before)) clear({});
    awaitPicture();
}

void LXOVVideoLiveView::didUserJoinVideo(OVBroadcastManager& manager, const OVUserInfo& user) {
    onAir_[user.userID] = user.role;
    choose(manager);
}

void LXOVVideoLiveView::followRole(OVBroadcastManager& manager, const OVUserInfo& user) {
    // Without this check a change of role would put someone on air who sends no video.
    if (onAir_.contains(user.userID)) didUserJoinVideo(manager, user);
}

void LXOVVideoLiveView::didUserQuitVideo(OVBroadcastManager& manager, qint64 userID) {
    // named_ is kept, so a named user who comes back on air is preferred again.
    onAir_.erase(userID);
    choose(manager);
}

void LXOVVideoLiveView::didSetVideo(OVBroadcastManager& manager, const OVUserInfo& user,
                                    bool active) {
    if (active) named_ = user.userID;
    else if (user.userID == named_) named_ = 0;
    choose(manager);
}

void LXOVVideoLiveView::renderVideoFrame(OVBroadcastManager&, qint64 userID,
                                         const OVVideoFrame& frame) {
    if (userID != seen_) return; // sent before its user left
    videoView_->renderVideoFrame(frame);
    pictureCame();
    // A user's video must bring the next frame within five seconds or gives way to the weak
    // network text. A film isn't timed after a frame, so its last picture stays when it is held.
    if (userID != film) awaitPicture();
}

void LXOVVideoLiveView::didActivateDesktopShare(OVBroadcastManager& manager, qint64) {
    // The empty role never counts, as toBeSeen() returns the desktop before it compares roles.
    onAir_[sharedDesktop] = {};
    choose(manager);
}

void LXOVVideoLiveView::renderDesktopShareFrame(OVBroadcastManager&, const QImage& picture) {
    if (seen_ != sharedDesktop) return;
    videoView_->renderAsVideoByImage(picture);
    pictureCame();
}

void LXOVVideoLiveView::broadcastManagerDidInactivateDesktopShare(OVBroadcastManager& manager) {
    onAir_.erase(sharedDesktop);
    choose(manager);
}

LXOVDocLiveView::LXOVDocLiveView() : docView_(addContent<OVDocView>()) {
    docView_->setBackgroundColor(Qt::black);
    for (auto* layer : docView_->subviews()) layer->setBackgroundColor(Qt::black);
    docView_->setFullMode(false);
}

void LXOVDocLiveView::setCanDrag(bool canDrag) {
    StagePanel::setCanDrag(canDrag);
    // Zooming the page and dragging the panel exclude each other.
    docView_->setZoomEnabled(!canDrag);
}
