/*
 * Wraps the kit's H.264 decoder for playback. SetAVG creates it from a configuration, DecodeFrame
 * feeds it and notes the picture size, and GetPicture then converts the latest picture into the
 * layout chosen at construction.
 */
#include "kit/replay/codec/CVmxH264Decoder.h"

#include <algorithm>

#include "kit/base/codec/CH264Decoder.h"
#include "kit/base/core/CLogWrapper.h"

namespace {

struct Layout {
    int color;
    bool flip;
};

Layout layoutOf(int outputType) {
    constexpr Layout layouts[] = {{ColorFormat::Rgb24, false}, {ColorFormat::Rgb565, true},
                                  {ColorFormat::Rgba, true},   {ColorFormat::Yuv420, false},
                                  {ColorFormat::Yuyv, false},  {ColorFormat::Nv12, false}};
    // The position in the table is the output type, so the order of the entries matters. Numbers
    // outside it get Yuv420 without a flip.
    const bool known = outputType >= 0 && outputType < std::ssize(layouts);
    return known ? layouts[outputType] : Layout{ColorFormat::Yuv420, false};
}

} // namespace

CVmxH264Decoder::CVmxH264Decoder(int outputType) : outputType_(outputType) {}
// Defined here because the header only declares CH264Decoder, and unique_ptr needs the whole type
// to delete it.
CVmxH264Decoder::~CVmxH264Decoder() = default;

void CVmxH264Decoder::SetAVG(Bytes configuration) {
    // After a failed Init decoder_ is empty, so the same configuration is tried again instead of
    // being skipped.
    if (decoder_ && std::ranges::equal(configuration, configuration_)) return;
    logInfo(" CVmxH264Decoder::SetAVG(),dwLen= ", configuration.size());
    configuration_.assign(configuration.begin(), configuration.end());
    // The old size doesn't hold for the new configuration. It stays 0 by 0 until a frame is
    // decoded.
    size_ = {};
    decoder_ = CH264Decoder::Create();
    const auto [color, flip] = layoutOf(outputType_);
    if (decoder_->Init(configuration, color, flip) != RESULT_OK) decoder_.reset();
}

int CVmxH264Decoder::DecodeFrame(Bytes frame, bool keyFrame) {
    if (frame.empty() || !decoder_) {
        logInfo("CVmxH264Decoder::DecodeFrame,wrong status,dwInLen=", frame.size());
        return RESULT_NOT_INITIALIZED;
    }
    if (decoder_->Feed(frame, keyFrame) != RESULT_OK) return RESULT_FAILURE;
    size_ = {static_cast<uint32_t>(decoder_->Width()), static_cast<uint32_t>(decoder_->Height())};
    return RESULT_OK;
}

// Needs a decoder, so call it only after DecodeFrame has returned RESULT_OK.
Bytes CVmxH264Decoder::GetPicture() {
    DecodedPicture picture;
    return decoder_->GetPicture(picture) == RESULT_OK ? picture.bytes : Bytes();
}
