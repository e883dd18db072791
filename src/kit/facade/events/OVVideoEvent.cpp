/*
 * Turns video callbacks into calls on the video delegate, with user records and ids converted
 * first, and runs the shared camera engine. Received pictures take a detour through render_, whose
 * callback tells the delegate. A capture starts with the delegate's consent, leaves its session in
 * the manager and ends by stopping the same engine.
 */
#include "kit/facade/events/OVVideoEvent.h"

#include "kit/facade/models/OVConverter.h"
#include "kit/facade/video/OVCameraEngine.h"

using namespace OVConverter;
using Delegate = OVBroadcastVideoDelegate;

void OVVideoEvent::OnVideoJoinConfirm(bool ready) {
    tell(&Delegate::didReceiveVideoModuleInitResult, ready);
}

void OVVideoEvent::OnCameraAvailable(bool available) {
    tell(&Delegate::isCameraAvailable, available);
}

void OVVideoEvent::OnCameraActivated() { tell(&Delegate::broadcastManagerDidActivateCamera); }

void OVVideoEvent::OnCameraInactivated() { tell(&Delegate::broadcastManagerDidInactivateCamera); }

void OVVideoEvent::OnVideoUserJoin(const UserInfo& user) {
    tell(&Delegate::didUserJoinVideo, convertFromUserInfo(user));
}

void OVVideoEvent::OnVideoUserQuit(UserId user) { tell(&Delegate::didUserQuitVideo, userID(user)); }

void OVVideoEvent::OnVideoActive(const UserInfo& user, bool active) {
    tell(&Delegate::didSetVideo, convertFromUserInfo(user), active);
}

void OVVideoEvent::OnVideoDisplay(const UserInfo& user) {
    tell(&Delegate::didDisplayVideo, convertFromUserInfo(user));
}

void OVVideoEvent::OnVideoUndisplay(UserId user) {
    tell(&Delegate::didUndisplayVideo, userID(user));
}

void OVVideoEvent::OnRenderVideo(UserId user, const VideoRenderFormat& format,
                                 std::span<const uint8_t> picture) {
    render_.renderVideo(userID(user), {format.width, format.height}, picture);
}

bool OVVideoEvent::OnStartCapture(IVideoDataSink* sink, const std::string&, int width, int,
                                  int frameRate) {
    // Without a delegate that handles capture the camera isn't touched, and the caller learns it
    // from false.
    if (!delegate() || !delegate()->handlesCaptureVideo()) return false;
    auto& engine = OVCameraEngine::shareInstance();
    const auto position = manager_.usingBackCamera() ? OVCameraEngine::Position::Back
                                                     : OVCameraEngine::Position::Front;
    // The orientation isn't among the settings passed to StartCaptureVideo, so it has to be set
    // before the start.
    engine.landscape = manager_.cameraLandScape();
    if (!engine.StartCaptureVideo(
            {position, width, frameRate, OVVideoRender::captureOutput(*sink)}))
        return false;
    // Reached after a successful start, so a failed one leaves the manager's old session in place
    // and the delegate untold.
    manager_.avsession = engine.mySession();
    tell(&Delegate::broadcastManagerDidStartCaptureVideo);
    return true;
}

bool OVVideoEvent::OnStopCapture() {
    OVCameraEngine::shareInstance().stopVideoCapture();
    return true;
}

int OVVideoEvent::OnGetCaptureDeviceCount() { return int(OVCameraEngine::captureDevices().size()); }

bool OVVideoEvent::OnGetCaptureDevice(int index, std::string& name, std::string& id) {
    // An index out of range, negative ones included, gives a null QString, and name and id then
    // stay as they were.
    const QString device = OVCameraEngine::captureDevices().value(index);
    if (device.isNull()) return false;
    name = id = device.toStdString();
    return true;
}
