#pragma once

#include <functional>
#include <memory>
#include <span>

#include "kit/facade/video/OVVideoFrame.h"

class IVideoDataSink;

/// Carries decoded frames to the main thread, and the camera's pictures to the media engine.
class OVVideoRender {
public:
    using Receiver = std::function<void(qint64 userID, const OVVideoFrame&)>;

    /// The receiver is called on the main thread, and may delete this.
    explicit OVVideoRender(Receiver receiver);
    ~OVVideoRender();

    /// From any thread: three planes, 4:2:0. A frame that is too short is dropped, and so is one of
    /// the same user that still waits.
    void renderVideo(qint64 userID, QSize size, std::span<const uint8_t> planes);

    /// What feeds a camera's pictures to the sink, as two planes.
    static std::function<void(const platform::PlanarPicture&)> captureOutput(IVideoDataSink& sink);

private:
    struct Mailbox;
    std::shared_ptr<Mailbox> mailbox_;
};
