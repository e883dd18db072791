#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kit/base/codec/CVmVideoColorZoomWrapper.h"

struct AVCodecContext;
struct AVFrame;
struct AVPacket;

/// What the decoder hands out, valid until its next call.
struct DecodedPicture {
    std::span<const uint8_t> bytes;
    int width = 0; // of what there is to see
    int height = 0;
    int stride = 0; // from row to row of the decoded brightness, also when that was converted
};

/// Turns the H.264 stream of a live camera or a recorded class into pictures. One thread uses it.
///
/// A picture has the size that GetVideoSize names then. As ColorFormat::Yuv420 it is filled up with
/// black to whole macroblocks; in every other colour format it is stretched to them in width, and
/// keeps its height.
class CH264Decoder {
public:
    static std::unique_ptr<CH264Decoder> Create() { return std::make_unique<CH264Decoder>(); }
    CH264Decoder();
    ~CH264Decoder();

    /// Takes the record of the parameter sets with which the stream begins.
    [[nodiscard]] int Init(std::span<const uint8_t> record, int color, bool flip = false);
    [[nodiscard]] int GetVideoSize(int& width, int& height) const;
    int Width() const { return videoWidth_; }
    int Height() const { return videoHeight_; }

    /// Takes the units of one picture, each behind its length in four bytes. After a failure the
    /// next picture can be decoded as ever.
    [[nodiscard]] int DecodeFrame(std::span<const uint8_t> units, bool keyFrame,
                                  DecodedPicture& picture);

    /// DecodeFrame in two steps, for callers that skip pictures. GetPicture gives the picture of a
    /// Feed that has just succeeded.
    [[nodiscard]] int Feed(std::span<const uint8_t> units, bool keyFrame);
    [[nodiscard]] int GetPicture(DecodedPicture& picture);

private:
    struct Free {
        void operator()(AVCodecContext* context) const;
        void operator()(AVFrame* frame) const;
        void operator()(AVPacket* packet) const;
    };

    void SetAvcData(std::span<const uint8_t> record);
    bool Decode(int tries);
    void FollowSize();
    void ReInitCovert();
    bool GivesPlanes() const;
    std::span<const uint8_t> Planes();

    std::unique_ptr<AVCodecContext, Free> context_; // none until Init succeeded
    std::unique_ptr<AVFrame, Free> frame_;
    std::unique_ptr<AVPacket, Free> packet_;
    int color_ = -1;
    bool flip_ = false;
    std::vector<uint8_t> sequenceHeader_; // the parameter sets behind start codes
    std::vector<uint8_t> input_;
    int videoWidth_ = 0; // of the pictures handed out
    int videoHeight_ = 0;
    int lastWidth_ = 0; // of the last picture decoded
    int lastHeight_ = 0;
    std::vector<uint8_t> planes_;
    CVmVideoColorZoomWrapper converter_;
};
