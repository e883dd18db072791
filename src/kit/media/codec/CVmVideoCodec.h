#pragma once

#include <memory>
#include <span>

#include "kit/base/codec/CH264Decoder.h"
#include "kit/media/codec/CFFcodec.h"

/// An H.264 encoder or decoder of the live kit. One thread uses it, and what it hands out is valid
/// until its next call.
class CVmVideoCodec {
public:
    explicit CVmVideoCodec(VideoCodecKind kind) : kind_(kind) {}

    /// An encoder that x264 refuses, as for an odd size, gives no frames.
    int Init(const VideoCodecParam& param);
    void GetVideoSize(int& width, int& height) const;
    int GetDefaultBitrate() const; // kbit/s

    void ForceKey();
    /// A frame comes out one call after its picture.
    VideoFrameType EncodeFrame(std::span<const uint8_t> picture, std::span<const uint8_t>& frame);
    /// The record of the encoder's parameter sets, or nothing.
    std::span<const uint8_t> GetAvgData() const { return encoder_.GetAvgData(); }

    /// Starts the decoder anew with a record of parameter sets, which also gives the size.
    int SetAvgData(std::span<const uint8_t> record);
    int DecodeFrame(std::span<const uint8_t> frame, bool isKey, DecodedPicture& picture);

private:
    const VideoCodecKind kind_;
    VideoCodecParam param_;
    CFFcodec encoder_;
    std::unique_ptr<IColorSpaceZoom> converter_; // only for input that isn't planes
    std::unique_ptr<CH264Decoder> decoder_;
};

inline std::unique_ptr<CVmVideoCodec> CreateVideoCodec(VideoCodecKind kind) {
    return std::make_unique<CVmVideoCodec>(kind);
}
