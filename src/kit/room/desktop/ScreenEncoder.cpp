/*
 * Turns each picture of the screen into one encoded frame. The codec is made only when the first
 * picture has told its size, and made anew when the size changes. The first frame afterwards for
 * which the codec has its parameter sets also carries the info that a decoder needs.
 */
#include "kit/room/desktop/ScreenEncoder.h"

#include "kit/base/core/Bytes.h"
#include "kit/media/codec/h264_coderbase.h"
#include "kit/room/routine/RoutineCore.h"

ScreenEncoder::ScreenEncoder(RoutineCore& routine, int frameRate, bool reduce)
    : routine_(routine),
      frameRate_(frameRate >= 1 && frameRate <= 15 ? frameRate : 3),
      reduce_(reduce) {}

ScreenEncoder::~ScreenEncoder() = default;

std::optional<ScreenEncoder::Frame> ScreenEncoder::EncodeNext() {
    int width = 0;
    int height = 0;
    if (!routine_.OnAsCaptureFrame(picture_, width, height)) return std::nullopt;
    if (!encoder_ || width != width_ || height != height_) Start(width, height);
    // The exchange takes a request once; one that another thread makes later stays for the next
    // frame.
    if (forceKey_.exchange(false)) encoder_->ForceKeyFrame();

    // At 3 frames a second the interval is 333 ms, as the division drops the rest.
    Frame frame{{}, {}, std::chrono::milliseconds(1000 / frameRate_)};
    std::span<const uint8_t> bytes;
    if (!encoder_->Encode(bytes, asBytes(picture_), frame.data.key) || bytes.empty())
        return std::nullopt;
    // Copied at once, because bytes is used again below for the parameter sets.
    frame.data.frame.assign(bytes.begin(), bytes.end());

    if (!infoSent_ && encoder_->GetParamSets(bytes)) {
        infoSent_ = true;
        frame.info = {.paramSets = {bytes.begin(), bytes.end()},
                      .width = static_cast<uint32_t>(encoder_->GetEncodeWidth()),
                      .height = static_cast<uint32_t>(encoder_->GetEncodeHeight()),
                      .frameRate = static_cast<uint8_t>(frameRate_)};
    }
    return frame;
}

void ScreenEncoder::Start(int width, int height) {
    if (const int wanted = routine_.OnAsGetFrameRate(); wanted > 0) frameRate_ = wanted;
    width_ = width;
    height_ = height;
    encoder_ = std::make_unique<H264_ENCODER>(frameRate_, width, height, reduce_);
    infoSent_ = false;
    logInfo("AsEncodeMsg pdu_as_info Get, RealWidth=", encoder_->GetEncodeWidth(),
            ", RealHeight=", encoder_->GetEncodeHeight(), " this=", this);
}
