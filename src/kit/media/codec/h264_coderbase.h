#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kit/media/codec/VideoCodecParam.h"

class CVmVideoCodec;
class IColorSpaceZoom;

/// H.264 with the settings of a shared screen. One thread uses a coder, and what it hands out is
/// valid until its next call.
class h264_coderbase {
public:
    virtual ~h264_coderbase();

    /// The size of the coded pictures: less than the screen's when that is large and to be reduced.
    int GetEncodeWidth() const { return param_.width; }
    int GetEncodeHeight() const { return param_.height; }

protected:
    h264_coderbase(VideoCodecKind kind, int frameRate, int width, int height, bool reduce);

    VideoCodecParam param_;
    std::unique_ptr<CVmVideoCodec> codec_;
    std::unique_ptr<IColorSpaceZoom> scaler_; // only for a reduced picture
};

class H264_ENCODER : public h264_coderbase {
public:
    /// Of a picture with an odd side the last column or row is left out.
    H264_ENCODER(int frameRate, int width, int height, bool reduce);

    /// Takes B, G, R with the bottom row first. A frame comes out one call after its picture.
    bool Encode(std::span<const uint8_t>& frame, std::span<const uint8_t> picture, bool& isKey);
    bool GetParamSets(std::span<const uint8_t>& record);
    bool ForceKeyFrame();

private:
    std::span<const uint8_t> WithEvenSides(std::span<const uint8_t> picture);

    const int width_; // of what it is given
    const int height_;
    std::vector<uint8_t> cropped_;
};

class H264_DECODER : public h264_coderbase {
public:
    H264_DECODER(int frameRate, int width, int height, bool reduce = false)
        : h264_coderbase(VideoCodecKind::Decoder, frameRate, width, height, reduce) {}

    bool SetParamSets(std::span<const uint8_t> record);
    /// Gives R, G, B with the top row first, in exactly the size that GetVideoSize names AFTER it.
    bool Decode(std::span<const uint8_t>& picture, std::span<const uint8_t> frame, bool isKey);
    bool GetVideoSize(int& width, int& height);
};
