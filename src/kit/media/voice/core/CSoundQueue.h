#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kit/base/codec/CVmAudioConvert.h"
#include "kit/base/codec/Sound.h"

/// Samples that go in in one format and come out in another, in portions of any size.
class CSoundQueue {
public:
    /// Empties it. False for other than one or two channels at 8000 to 192000 samples a second.
    bool Reset(SoundFormat in, SoundFormat out = {});

    void Write(std::span<const int16_t> samples);
    size_t GetSize() const { return samples_.size(); }
    /// What is missing is silence.
    void Read(std::span<int16_t> samples);

private:
    std::unique_ptr<CVmAudioConvert> converter_; // none for equal formats
    std::vector<int16_t> samples_;
};
