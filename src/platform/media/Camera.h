#pragma once

#include <QImage>
#include <QStringList>
#include <functional>
#include <memory>

#include "platform/core/Clock.h"
#include "platform/core/PlanarPicture.h"

namespace platform {

/// A camera, for a preview or for video. The setting "camera" names the first one; a picture file
/// in its place is what the camera sees. Frames that come too late are left out.
class Camera : public Living {
public:
    struct Video {
        QString device;       // one of devices()
        QSize size{352, 288}; // exactly, made even; what doesn't fit the shape is cut off
        int rate = 15;        // frames a second
        /// On the camera's own thread, and never after stop() has returned.
        std::function<void(const PlanarPicture&)> onPicture;
    };

    /// For video. Never empty: a machine without a camera has a moving pattern.
    static QStringList devices();

    ~Camera() { stop(); }

    std::function<void(const QImage&)> onFrame; // on the main thread, after either start
    std::function<void()> onFailure;            // the camera can't be opened, and has stopped
    void start(); // the camera of the setting, with frames as it makes them
    void start(Video video);
    void stop();
    bool isRunning() const { return timer_.isRunning(); }

private:
    struct Run;
    void askForFrame();

    std::shared_ptr<Run> run_;
    Timer timer_;
};

} // namespace platform
