/*
 * Changes rate and channel count of interleaved 16-bit sound through FFmpeg's resampler. Init
 * checks the parameters and builds the resampler, and a failed Init leaves none, so that Convert
 * refuses. Convert writes into samples_, which grows on demand and is reused, and hands out a view
 * of it.
 */
#include "kit/base/codec/CVmAudioConvert.h"

#include <algorithm>

#include "kit/base/codec/FFmpeg.h"
#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"

namespace {
constexpr int mostChannels = 64; // the resampler's tables have no room for more
}

void CVmAudioConvert::Free::operator()(SwrContext* context) const { swr().free(&context); }

int CVmAudioConvert::Init(int outputChannels, int outputBits, int outputRate, int inputChannels,
                          int inputBits, int inputRate) {
    resampler_.reset();
    if (std::max(outputChannels, inputChannels) > mostChannels) return RESULT_FAILURE;
    // The bit depths are only checked for being negative; both sides are set up as 16-bit below.
    if (std::min({outputChannels, outputBits, outputRate, inputChannels, inputBits, inputRate}) < 0)
        return RESULT_FAILURE;

    if (!loadLibrary<AvUtil>() || !loadLibrary<SwResample>()) return RESULT_NOT_AVAILABLE;

    outputChannels_ = outputChannels;
    inputChannels_ = inputChannels;

    AVChannelLayout output, input;
    av().channel_layout_default(&output, outputChannels);
    av().channel_layout_default(&input, inputChannels);
    SwrContext* context = nullptr;
    swr().alloc_set_opts2(&context, &output, AV_SAMPLE_FMT_S16, outputRate, &input,
                          AV_SAMPLE_FMT_S16, inputRate, 0, nullptr);
    resampler_.reset(context);
    if (resampler_ && inputChannels == 1) {
        // Left alone, the resampler plays mono at 0.7 of its loudness.
        const std::vector<double> all(static_cast<size_t>(outputChannels), 1.0);
        // The matrix has a row for each output channel and a column for the one input, so stereo
        // gets {1, 1}. It must be in place before init, which prepares the mixing.
        swr().set_matrix(context, all.data(), 1);
    }
    if (resampler_ && swr().init(context) < 0) resampler_.reset();

    logInfo("CVmAudioConvert::Init ", static_cast<const void*>(resampler_.get()),
            " in chann = ", inputChannels, " sample rate = ", inputRate,
            " out chann = ", outputChannels);
    return resampler_ ? RESULT_OK : RESULT_FAILURE;
}

int CVmAudioConvert::Convert(std::span<const uint8_t> input, std::span<const uint8_t>& output) {
    if (!resampler_ || input.empty()) return RESULT_FAILURE;

    // A frame is one sample of every channel: 3840 bytes of stereo are 960 frames. Bytes that
    // don't fill a frame are dropped.
    const int frames = static_cast<int>(input.size()) / (2 * inputChannels_);
    // This is an upper bound that includes what the resampler still holds; convert returns the
    // real count.
    const int room = swr().get_out_samples(resampler_.get(), frames);
    if (room <= 0) return RESULT_FAILURE;
    const size_t needed = static_cast<size_t>(room) * static_cast<size_t>(outputChannels_);
    if (samples_.size() < needed) samples_.resize(needed);

    const uint8_t* from = input.data();
    auto* to = reinterpret_cast<uint8_t*>(samples_.data());
    const int converted = swr().convert(resampler_.get(), &to, room, &from, frames);
    if (converted <= 0) return RESULT_FAILURE;
    output = {to, 2 * static_cast<size_t>(converted) * static_cast<size_t>(outputChannels_)};
    return RESULT_OK;
}
