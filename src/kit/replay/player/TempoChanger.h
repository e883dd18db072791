#pragma once

#include <memory>
#include <vector>

#include "kit/replay/codec/IVmxAudioDecoder.h"

namespace soundtouch {
class SoundTouch;
}

/// Makes sound faster and keeps its pitch.
class TempoChanger {
public:
    TempoChanger(SoundFormat format, float factor);
    ~TempoChanger();

    void Put(Bytes pcm);
    /// At most as much as was put last; empty when more has to be put first.
    Bytes Take();
    void Clear();

private:
    const std::unique_ptr<soundtouch::SoundTouch> processor_;
    const size_t channels_;
    std::vector<float> floats_;
    std::vector<int16_t> samples_;
};
