#pragma once

#include <string>
#include <vector>

#include "kit/media/VideoRecords.h"
#include "kit/room/users/UserInfo.h"

/// Hears about the videos of the room, shows their pictures and runs the camera.
class IVideoEvent {
public:
    virtual ~IVideoEvent() = default;

    virtual void OnVideoJoinConfirm(bool /*ready*/) {}

    virtual void OnCameraAvailable(bool /*available*/) {}
    virtual void OnCameraActivated() {}
    virtual void OnCameraInactivated() {}

    /// The user sends video, which VideoDisplay asks for.
    virtual void OnVideoUserJoin(const UserInfo&) {}
    virtual void OnVideoUserQuit(UserId) {}
    virtual void OnVideoActive(const UserInfo&, bool /*active*/) {}
    virtual void OnVideoDisplay(const UserInfo&) {}
    virtual void OnVideoUndisplay(UserId) {}
    virtual void OnVideoSyncChanged(bool /*on*/, const std::vector<UserId>& /*shown*/) {}

    /// Comes on a decode thread or the camera's. It must neither call the routine nor wait for the
    /// main thread, which waits for it when the sink is taken away.
    virtual void OnRenderVideo(UserId, const VideoRenderFormat&,
                               std::span<const uint8_t> /*picture*/) {}

    /// True when the camera runs and feeds the sink.
    virtual bool OnStartCapture(IVideoDataSink*, const std::string& /*camera*/, int /*width*/,
                                int /*height*/, int /*frameRate*/) {
        return false;
    }
    /// When this returns, the camera has let go of the sink. It also comes from inside the release
    /// of the routine, wherever that is called.
    virtual bool OnStopCapture() { return false; }
    virtual int OnGetCaptureDeviceCount() { return 0; }
    virtual bool OnGetCaptureDevice(int /*index*/, std::string& /*name*/, std::string& /*id*/) {
        return false;
    }
};
