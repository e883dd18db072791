/*
 * Turns a wished width into one of four capture sizes and runs at most one camera session at a
 * time. A start first ends the running session, then looks up the device and begins a new session,
 * which mySession() hands out until the stop.
 */
#include "kit/facade/video/OVCameraEngine.h"

#include <utility>

namespace {

// Widths from 200 to 360, and those outside 1 to 1280, get 352x288: 320 and 1920 both do, while
// 640 gives 640x480.
QSize presetFor(int width) {
    if (width >= 1 && width < 200) return {192, 144};
    if (width > 360 && width <= 640) return {640, 480};
    if (width > 640 && width <= 1280) return {1280, 720};
    return {352, 288};
}

} // namespace

OVCameraEngine& OVCameraEngine::shareInstance() {
    static OVCameraEngine engine;
    return engine;
}

bool OVCameraEngine::StartCaptureVideo(Capture capture) {
    stopVideoCapture();
    // value() answers a null string for an index beyond the list, so a missing second camera ends
    // here, with the earlier capture already stopped.
    const QString device = captureDevices().value(capture.position == Position::Back ? 1 : 0);
    if (device.isNull()) return false;
    const QSize size = presetFor(capture.width);
    session_ = std::make_shared<platform::Camera>();
    session_->start({.device = device,
                     .size = landscape ? size : size.transposed(),
                     .rate = capture.fps < 1 ? 15 : capture.fps,
                     .onPicture = std::move(capture.sink)});
    return true;
}

void OVCameraEngine::stopVideoCapture() {
    if (const auto session = std::exchange(session_, {})) session->stop();
}
