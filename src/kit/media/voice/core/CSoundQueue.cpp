#include "kit/media/voice/core/CSoundQueue.h"

#include <algorithm>

#include "kit/base/core/ResultCodes.h"

bool CSoundQueue::Reset(SoundFormat in, SoundFormat out) {
    samples_.clear();
    converter_.reset();
    if (in.rate < 8000 || in.rate > 192'000 || in.channels < 1 || in.channels > 2) return false;
    if (in == out) return true;
    converter_ = CVmAudioConvert::Create();
    return converter_->Init(out.channels, 16, out.rate, in.channels, 16, in.rate) == RESULT_OK;
}

void CSoundQueue::Write(std::span<const int16_t> samples) {
    if (converter_) {
        std::span bytes(reinterpret_cast<const uint8_t*>(samples.data()), samples.size_bytes());
        if (converter_->Convert(bytes, bytes) != RESULT_OK) return;
        samples = {reinterpret_cast<const int16_t*>(bytes.data()), bytes.size() / 2};
    }
    samples_.insert(samples_.end(), samples.begin(), samples.end());
}

void CSoundQueue::Read(std::span<int16_t> samples) {
    const auto end = samples_.begin() + std::min(std::ssize(samples), std::ssize(samples_));
    std::fill(std::copy(samples_.begin(), end, samples.begin()), samples.end(), 0);
    samples_.erase(samples_.begin(), end);
}
