#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/facade/video/OVVideoRender.h"
#include "kit/room/events/IVideoEvent.h"

/// Passes on what happens with video, brings the frames to the main thread, and runs the camera.
class OVVideoEvent final : public EventSink<IVideoEvent, &OVBroadcastManager::videoDelegate> {
public:
    using EventSink::EventSink;
    ~OVVideoEvent() override { OnStopCapture(); }

    void OnVideoJoinConfirm(bool ready) override;
    void OnCameraAvailable(bool available) override;
    void OnCameraActivated() override;
    void OnCameraInactivated() override;
    void OnVideoUserJoin(const UserInfo& user) override;
    void OnVideoUserQuit(UserId user) override;
    void OnVideoActive(const UserInfo& user, bool active) override;
    void OnVideoDisplay(const UserInfo& user) override;
    void OnVideoUndisplay(UserId user) override;
    void OnRenderVideo(UserId user, const VideoRenderFormat& format,
                       std::span<const uint8_t> picture) override;
    bool OnStartCapture(IVideoDataSink* sink, const std::string&, int width, int,
                        int frameRate) override;
    bool OnStopCapture() override;
    int OnGetCaptureDeviceCount() override;
    bool OnGetCaptureDevice(int index, std::string& name, std::string& id) override;

private:
    OVVideoRender render_{[this](qint64 userID, const OVVideoFrame& frame) {
        tell(&OVBroadcastVideoDelegate::renderVideoFrame, userID, frame);
    }};
};
