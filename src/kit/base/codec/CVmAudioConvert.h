#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct SwrContext;

/// Changes rate and channel count of a stream of 16-bit sound. One thread uses it.
class CVmAudioConvert {
public:
    static std::unique_ptr<CVmAudioConvert> Create() { return std::make_unique<CVmAudioConvert>(); }

    [[nodiscard]] int Init(int outputChannels, int outputBits, int outputRate, int inputChannels,
                           int inputBits, int inputRate);

    /// The output is valid until the next call. The first one gives a little less than its share,
    /// which the filter keeps back.
    [[nodiscard]] int Convert(std::span<const uint8_t> input, std::span<const uint8_t>& output);

private:
    struct Free {
        void operator()(SwrContext* context) const;
    };

    std::unique_ptr<SwrContext, Free> resampler_; // none until Init succeeded
    int outputChannels_ = 0;
    int inputChannels_ = 0;
    std::vector<int16_t> samples_;
};
