#include "live/room/LivePanels.h"

#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/views/OVDocView.h"
#include "kit/facade/views/OVVideoView.h"
#include "platform/core/Callback.h"
#include "platform/view/screens/Dialogs.h"

using namespace std::chrono_literals;

LXOVVideoLiveView::LXOVVideoLiveView() : videoView_(addContent<OVVideoView>()) {
    videoView_->setVideoViewContentMode(OVVideoViewContentMode::RatioFit);
}

void LXOVVideoLiveView::forgetDisplay() {
    camera_ = displayed_ = 0;
    hasInsertedVideo_ = isDesktopShared_ = false;
    endStall();
}

void LXOVVideoLiveView::endStall() {
    nextPicture_.stop();
    if (std::exchange(isStalled_, false)) call(onStall, false);
}

void LXOVVideoLiveView::isMicrophoneAvailable(OVBroadcastManager&, bool available) {
    if (!available) ui::toast("没有找到麦克风，老师听不到你说话");
}

void LXOVVideoLiveView::broadcastManagerDidActivateMicrophone(OVBroadcastManager&) {
    ui::toast("麦克风已打开，大家能听到你说话");
}

void LXOVVideoLiveView::broadcastManagerDidInactivateMicrophone(OVBroadcastManager&) {
    ui::toast("麦克风已关闭，大家听不到你说话");
}

/// Has the manager bring what is to be seen now, and nothing else.
void LXOVVideoLiveView::choose(OVBroadcastManager& manager) {
    const qint64 video = hasInsertedVideo_ ? OVUserInfo::insertedMediaID : camera_;
    const qint64 wanted = isDesktopShared_ ? 0 : video;
    if (wanted == displayed_) return;
    endStall();
    if (displayed_ != 0) manager.undisplayVideo(displayed_);
    displayed_ = wanted != 0 && manager.displayVideo(wanted) ? wanted : 0;
}

void LXOVVideoLiveView::didUserJoinVideo(OVBroadcastManager& manager, const OVUserInfo& user) {
    hasInsertedVideo_ |= user.userID == OVUserInfo::insertedMediaID;
    choose(manager); // or the camera that was seen last is on again
}

void LXOVVideoLiveView::didUserQuitVideo(OVBroadcastManager& manager, qint64 userID) {
    manager.undisplayVideo(userID);
    hasInsertedVideo_ &= userID != OVUserInfo::insertedMediaID;
    if (userID == displayed_) {
        endStall();
        displayed_ = 0;
    }
    choose(manager);
}

void LXOVVideoLiveView::didSetVideo(OVBroadcastManager& manager, const OVUserInfo& user,
                                    bool active) {
    if (!active) return;
    camera_ = user.userID;
    choose(manager);
}

void LXOVVideoLiveView::renderVideoFrame(OVBroadcastManager&, qint64 userID,
                                         const OVVideoFrame& frame) {
    endStall();
    if (isDesktopShared_) return;
    videoView_->renderVideoFrame(frame);
    if (userID != displayed_ || hasInsertedVideo_) return; // a film may be paused
    nextPicture_.once(5s, [this] {
        isStalled_ = true;
        call(onStall, true);
    });
}

void LXOVVideoLiveView::didActivateDesktopShare(OVBroadcastManager& manager, qint64) {
    isDesktopShared_ = true;
    choose(manager);
}

void LXOVVideoLiveView::renderDesktopShareFrame(OVBroadcastManager&, const QImage& picture) {
    if (isDesktopShared_) videoView_->renderAsVideoByImage(picture);
}

void LXOVVideoLiveView::broadcastManagerDidInactivateDesktopShare(OVBroadcastManager& manager) {
    isDesktopShared_ = false;
    choose(manager);
}

LXOVDocLiveView::LXOVDocLiveView() : docView_(addContent<OVDocView>()) {
    docView_->setBackgroundColor(Qt::black);
    for (auto* layer : docView_->subviews()) layer->setBackgroundColor(Qt::black);
    docView_->setFullMode(false);
}

void LXOVDocLiveView::setCanDrag(bool canDrag) {
    StagePanel::setCanDrag(canDrag);
    docView_->setZoomEnabled(!canDrag);
}
