#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kit/media/codec/VideoCodecParam.h"

struct x264_t;

/// x264 with the settings of a class: baseline, a constant quality, one thread.
class CFFcodec {
public:
    int Init(const VideoCodecParam& param);

    /// For the next picture given.
    void ForceKey() { forceKey_ = true; }

    /// Takes planes Y, U, V of the size given to Init. Gives the picture of the call before, as
    /// units behind their length, valid until the next call.
    VideoFrameType Encode(std::span<const uint8_t> picture, std::span<const uint8_t>& frame);

    /// The record of the parameter sets; empty until Init succeeded.
    std::span<const uint8_t> GetAvgData() const { return record_; }

private:
    struct Close {
        void operator()(x264_t* encoder) const;
    };

    std::unique_ptr<x264_t, Close> encoder_;
    int width_ = 0;
    int height_ = 0;
    int64_t pictures_ = 0;
    bool forceKey_ = false;
    std::vector<uint8_t> record_;
    std::vector<uint8_t> frame_;
};
