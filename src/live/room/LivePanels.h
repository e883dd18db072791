#pragma once

#include "kit/facade/OVBroadcastDelegates.h"
#include "live/stage/StagePanel.h"
#include "platform/core/Clock.h"

class OVDocView;
class OVVideoView;

/// The video of a live class. It chooses what is seen: a shared desktop before an inserted video,
/// and that before the camera that was made active last.
class LXOVVideoLiveView : public StagePanel,
                          public OVBroadcastVideoDelegate,
                          public OVBroadcastAudioDelegate,
                          public OVBroadcastDesktopShareDelegate {
public:
    LXOVVideoLiveView();

    /// The pictures of a camera have stopped coming, or come again.
    std::function<void(bool stalled)> onStall;

    void forgetDisplay(); // the class is left or lost, which reports no end of anything

    // The teacher may open and close the student's microphone.
    void isMicrophoneAvailable(OVBroadcastManager&, bool available) override;
    void broadcastManagerDidActivateMicrophone(OVBroadcastManager&) override;
    void broadcastManagerDidInactivateMicrophone(OVBroadcastManager&) override;

    void didUserJoinVideo(OVBroadcastManager& manager, const OVUserInfo& user) override;
    void didUserQuitVideo(OVBroadcastManager& manager, qint64 userID) override;
    void didSetVideo(OVBroadcastManager& manager, const OVUserInfo& user, bool active) override;
    void renderVideoFrame(OVBroadcastManager&, qint64 userID, const OVVideoFrame& frame) override;

    void didActivateDesktopShare(OVBroadcastManager& manager, qint64) override;
    void renderDesktopShareFrame(OVBroadcastManager&, const QImage& picture) override;
    void broadcastManagerDidInactivateDesktopShare(OVBroadcastManager& manager) override;

private:
    void choose(OVBroadcastManager& manager);
    void endStall();

    OVVideoView* videoView_;
    // What there is to see
    qint64 camera_ = 0; // of whom; it may be off by now
    bool hasInsertedVideo_ = false;
    bool isDesktopShared_ = false;

    qint64 displayed_ = 0;        // whose video the manager brings
    platform::Timer nextPicture_; // until it is overdue
    bool isStalled_ = false;
};

/// The documents of a live class, which the kit draws. They can be zoomed in the big place.
class LXOVDocLiveView : public StagePanel, public OVBroadcastDocumentDelegate {
public:
    LXOVDocLiveView();

    OVDocView* docView() const { return docView_; }
    void setCanDrag(bool canDrag) override;

private:
    OVDocView* docView_;
};
