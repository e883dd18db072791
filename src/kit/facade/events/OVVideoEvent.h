/*
 * Sends video callbacks to the delegate and links the room's capture requests to the one shared
 * camera engine. Pictures go in through OnRenderVideo and come out of the callback given to
 * render_. A start sets the orientation, opens the camera, publishes the session and tells the
 * delegate, in that order; the destructor stops the capture.
 */
#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/facade/video/OVCameraEngine.h"
#include "kit/facade/video/OVVideoRender.h"
#include "kit/room/events/IVideoEvent.h"

/// Passes on what happens with video, brings the frames to the main thread, and runs the camera.
class OVVideoEvent final : public EventSink<IVideoEvent, &OVBroadcastManager::videoDelegate> {
public:
    using EventSink::EventSink;
    // The camera is told to stop before render_ is destroyed, since members outlive the
    // destructor's body. Naming the class makes plain that no override further down is meant.
    ~OVVideoEvent() override { OVVideoEvent::OnStopCapture(); }

    void OnVideoJoinConfirm(bool ready) override {
        tell(&Delegate::didReceiveVideoModuleInitResult, ready);
    }
    void OnCameraAvailable(bool available) override {
        tell(&Delegate::isCameraAvailable, available);
    }
    void OnCameraActivated() override { tell(&Delegate::broadcastManagerDidActivateCamera); }
    void OnCameraInactivated() override { tell(&Delegate::broadcastManagerDidInactivateCamera); }
    void OnVideoUserJoin(const UserInfo& user) override { tell(&Delegate::didUserJoinVideo, user); }
    void OnVideoUserQuit(UserId user) override { tell(&Delegate::didUserQuitVideo, user); }
    void OnVideoActive(const UserInfo& user, bool active) override {
        tell(&Delegate::didSetVideo, user, active);
    }
    void OnVideoDisplay(const UserInfo& user) override { tell(&Delegate::didDisplayVideo, user); }
    void OnVideoUndisplay(UserId user) override { tell(&Delegate::didUndisplayVideo, user); }
    void OnRenderVideo(UserId user, const VideoRenderFormat& format,
                       std::span<const uint8_t> picture) override {
        render_.renderVideo(OVConverter::userID(user), {format.width, format.height}, picture);
    }

    // Width and frame rate go on to the engine; the unnamed arguments are ignored.
    bool OnStartCapture(IVideoDataSink* sink, const std::string&, int width, int,
                        int frameRate) override {
        // Asked before the engine is touched, so a refusal changes nothing.
        if (!delegate() || !delegate()->handlesCaptureVideo()) return false;
        using enum OVCameraEngine::Position;
        auto& engine = OVCameraEngine::shareInstance();
        engine.landscape = manager_.cameraLandScape();
        if (!engine.StartCaptureVideo({manager_.usingBackCamera() ? Back : Front, width, frameRate,
                                       OVVideoRender::captureOutput(*sink)}))
            return false;
        manager_.avsession = engine.mySession();
        tell(&Delegate::broadcastManagerDidStartCaptureVideo);
        return true;
    }
    bool OnStopCapture() override {
        OVCameraEngine::shareInstance().stopVideoCapture();
        return true;
    }
    int OnGetCaptureDeviceCount() override { return int(OVCameraEngine::captureDevices().size()); }
    bool OnGetCaptureDevice(int index, std::string& name, std::string& id) override {
        const QString device = OVCameraEngine::captureDevices().value(index);
        if (device.isNull()) return false;
        // A device has one text here, which serves as both name and id.
        name = id = device.toStdString();
        return true;
    }

private:
    // The callback holds this, so it relies on the object staying where it is for as long as
    // render_ can call. As a default initialiser it also serves the inherited constructors.
    OVVideoRender render_{[this](qint64 userID, const OVVideoFrame& frame) {
        tell(&Delegate::renderVideoFrame, userID, frame);
    }};
};
