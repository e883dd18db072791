#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "kit/room/desktop/AsMessages.h"

class H264_ENCODER;
class RoutineCore;

/// Takes pictures of the own screen from the sink and encodes them, on the encoder's thread.
class ScreenEncoder {
public:
    struct Frame {
        std::optional<pdu_as_info> info; // with the first frame of each size
        pdu_as_data data;
        std::chrono::milliseconds interval; // since the frame before
    };

    ScreenEncoder(RoutineCore& routine, int frameRate, bool reduce);
    ~ScreenEncoder();

    /// None when the sink has no picture, or the codec no frame yet.
    std::optional<Frame> EncodeNext();
    void ForceKeyFrame() { forceKey_ = true; } // from any thread

private:
    void Start(int width, int height);

    RoutineCore& routine_;
    int frameRate_;
    const bool reduce_;
    std::atomic<bool> forceKey_{false};

    std::unique_ptr<H264_ENCODER> encoder_;
    int width_ = 0; // of the screen for which encoder_ was made
    int height_ = 0;
    bool infoSent_ = false;
    std::string picture_;
};
