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
    userID_ = 0;
    isCameraVideoDisplaying_ = isLodVideoDisplaying_ = isDesktopShareDisplaying_ = false;
    endStall();
}

void LXOVVideoLiveView::endStall() {
    nextPicture_.stop();
    if (std::exchange(isStalled_, false)) call(onStall, false);
}

void LXOVVideoLiveView::isMicrophoneAvailable(OVBroadcastManager&, bool available) {
    if (!available) ui::toast("没有找到麦克风，老师听不到你说话");
}

void LXOVVideoLiveView::didUserJoinVideo(OVBroadcastManager& manager, const OVUserInfo& user) {
    if (user.userID != OVUserInfo::insertedMediaID) return;
    if (isCameraVideoDisplaying_) manager.undisplayVideo(userID_);
    display(manager, user.userID);
}

void LXOVVideoLiveView::didUserQuitVideo(OVBroadcastManager& manager, qint64 userID) {
    manager.undisplayVideo(userID);
}

void LXOVVideoLiveView::didSetVideo(OVBroadcastManager& manager, const OVUserInfo& user,
                                    bool active) {
    if (!active || isLodVideoDisplaying_) return;
    if (isDesktopShareDisplaying_) {
        if (userID_ == 0) userID_ = user.userID; // a latecomer gets the camera after the desktop
        return;
    }
    manager.undisplayVideo(userID_);
    display(manager, user.userID);
}

void LXOVVideoLiveView::didDisplayVideo(OVBroadcastManager& manager, const OVUserInfo& user) {
    isDisplaying(user.userID) = true; // first, as the answer to the next line may come at once
    if (isDesktopShareDisplaying_) manager.undisplayVideo(user.userID);
}

void LXOVVideoLiveView::didUndisplayVideo(OVBroadcastManager&, qint64 userID) {
    if (userID != userID_) return; // a camera that went off, and wasn't shown here
    isDisplaying(userID) = false;
    endStall();
}

void LXOVVideoLiveView::renderVideoFrame(OVBroadcastManager&, qint64 userID,
                                         const OVVideoFrame& frame) {
    endStall();
    if (isDesktopShareDisplaying_) return;
    videoView_->renderVideoFrame(frame);
    if (userID == OVUserInfo::insertedMediaID) return; // a film may be paused
    nextPicture_.once(5s, [this] {
        isStalled_ = true;
        call(onStall, true);
    });
}

void LXOVVideoLiveView::didActivateDesktopShare(OVBroadcastManager& manager, qint64) {
    if (isCameraVideoDisplaying_) manager.undisplayVideo(userID_);
    isDesktopShareDisplaying_ = true;
    endStall();
}

void LXOVVideoLiveView::renderDesktopShareFrame(OVBroadcastManager&, const QImage& picture) {
    if (isDesktopShareDisplaying_) videoView_->renderAsVideoByImage(picture);
}

void LXOVVideoLiveView::broadcastManagerDidInactivateDesktopShare(OVBroadcastManager& manager) {
    isDesktopShareDisplaying_ = false;
    manager.displayVideo(userID_);
}

void LXOVVideoLiveView::display(OVBroadcastManager& manager, qint64 userID) {
    userID_ = userID;
    manager.displayVideo(userID);
}

bool& LXOVVideoLiveView::isDisplaying(qint64 userID) {
    return userID == OVUserInfo::insertedMediaID ? isLodVideoDisplaying_ : isCameraVideoDisplaying_;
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
