#pragma once

#include "platform/media/Camera.h"

/// Runs the camera for the own video.
class OVCameraEngine {
public:
    enum class Position { Front, Back }; // the machine's first camera, and its second

    struct Capture {
        Position position = Position::Front;
        int width = 0; // chooses the class of sizes
        int fps = 0;   // 15 when below 1
        /// On the camera's thread, and never after the capture has stopped.
        std::function<void(const platform::PlanarPicture&)> sink{};
    };

    static OVCameraEngine& shareInstance();
    static QStringList captureDevices() { return platform::Camera::devices(); }

    bool landscape = false; // for the next start

    /// Ends the capture that runs. False when there is no camera at the position.
    bool StartCaptureVideo(Capture capture);
    void stopVideoCapture();
    std::shared_ptr<platform::Camera> mySession() const { return session_; } // none while stopped

    // StartCaptureVideo in two steps.
    void setCamera(Capture capture) { kept_ = std::move(capture); }
    bool startCameraing() { return StartCaptureVideo(kept_); }

private:
    Capture kept_;
    std::shared_ptr<platform::Camera> session_;
};
