#include "kit/replay/player/TempoChanger.h"

#include <SoundTouch.h>

#include <algorithm>
#include <cstring>

namespace {

constexpr float fullScale = 32768;

} // namespace

TempoChanger::TempoChanger(SoundFormat format, float factor)
    : processor_(std::make_unique<soundtouch::SoundTouch>()), channels_(format.channels) {
    processor_->setSampleRate(format.rate);
    processor_->setChannels(format.channels);
    processor_->setTempoChange((factor - 1) * 100);
    processor_->setSetting(SETTING_USE_QUICKSEEK, 1);
    processor_->setSetting(SETTING_USE_AA_FILTER, 1);
}

TempoChanger::~TempoChanger() = default;

void TempoChanger::Put(Bytes pcm) {
    samples_.resize(pcm.size() / sizeof(int16_t));
    std::memcpy(samples_.data(), pcm.data(), samples_.size() * sizeof(int16_t));
    floats_.resize(samples_.size());
    std::ranges::transform(samples_, floats_.begin(), [](float one) { return one / fullScale; });
    processor_->putSamples(floats_.data(), floats_.size() / channels_);
}

Bytes TempoChanger::Take() {
    const size_t count =
        processor_->receiveSamples(floats_.data(), floats_.size() / channels_) * channels_;
    std::transform(floats_.data(), floats_.data() + count, samples_.begin(), [](float one) {
        return static_cast<int16_t>(std::clamp(one * fullScale, -fullScale, fullScale - 1));
    });
    return {reinterpret_cast<const uint8_t*>(samples_.data()), count * sizeof(int16_t)};
}

void TempoChanger::Clear() { processor_->clear(); }
