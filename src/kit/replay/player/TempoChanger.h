#pragma once

#include <vector>

#include "kit/replay/codec/IVmxAudioDecoder.h"

/// Makes sound faster and keeps its pitch.
class TempoChanger {
public:
    /// Without its library none can be made.
    static bool IsAvailable();

    TempoChanger(SoundFormat format, float factor);
    TempoChanger(const TempoChanger&) = delete;
    ~TempoChanger();

    void Put(Bytes pcm);
    /// At most as much as was put last; empty when more has to be put first.
    Bytes Take();
    void Clear();

private:
    void* const processor_;
    const size_t channels_;
    std::vector<int16_t> samples_;
};
