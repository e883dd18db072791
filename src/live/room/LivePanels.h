#pragma once

#include <map>

#include "kit/facade/OVBroadcastDelegates.h"
#include "live/stage/StagePanel.h"
#include "platform/core/Clock.h"

class OVDocView;
class OVVideoView;
namespace ui {
class Label;
}

/// The video of a live class. It shows who is on air now: a shared desktop before an inserted
/// video, that before the camera that was named the main one, and without one of these the
/// teacher's. Where no pictures come it says why.
class LXOVVideoLiveView : public StagePanel,
                          public OVBroadcastVideoDelegate,
                          public OVBroadcastAudioDelegate,
                          public OVBroadcastDesktopShareDelegate {
public:
    LXOVVideoLiveView();

    std::function<void(bool isEmpty)> onChange; // the first picture has come, or the last one gone

    void beginVisit() { awaitPicture(); } // the class reports who is on air, if anybody
    void showReason(bool shown);          // why it is empty
    void forgetDisplay();                 // a class that is left or lost reports no end of anything
    void followRole(OVBroadcastManager& manager, const OVUserInfo& user); // the lead may pass on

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
    qint64 toBeSeen() const;
    void choose(OVBroadcastManager& manager);
    void awaitPicture();
    void pictureCame();
    void clear(const QString& reason);

    OVVideoView* videoView_;
    ui::Label* reason_;
    bool isEmpty_ = true;
    std::map<qint64, OVUserRole> onAir_; // who sends pictures
    qint64 named_ = 0;                   // whose camera was named the main one
    qint64 seen_ = 0;                    // whose pictures are asked for
    platform::Timer nextPicture_;        // runs until the next picture is overdue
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
