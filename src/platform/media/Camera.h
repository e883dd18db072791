#pragma once

#include <QImage>
#include <functional>
#include <memory>

#include "platform/core/Clock.h"

namespace platform {

/// The camera that the setting "camera" names. A picture in its place is what the camera sees.
class Camera : public Living {
public:
    ~Camera() { stop(); }

    std::function<void(const QImage&)> onFrame;
    std::function<void()> onFailure; // it can't be opened, and has stopped
    void start();
    void stop();
    bool isRunning() const { return timer_.isRunning(); }

private:
    class Source;
    void askForFrame();
    void fail();

    std::shared_ptr<Source> source_; // used in the background only
    bool asked_ = false;
    Timer timer_;
};

} // namespace platform
