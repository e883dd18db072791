#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>

#include "kit/media/voice/core/CSoundQueue.h"

/// Sound that a caller adds to the microphone or a channel. It is pushed in from any thread, or
/// pulled from a source by the device's thread.
class CInStream {
public:
    /// Fills the front of the samples and answers how many.
    using Source = std::function<size_t(std::span<int16_t>)>;

    static constexpr size_t BUF_STREAM_SAMPLES = 64000;

    /// Without a source it is pushed. False for a format that can't be converted.
    bool Start(SoundFormat format, Source source = {});
    /// Lets a waiting writer go, too.
    void Stop();
    void SetScale(float scale);

    /// Waits while the stream is full.
    void Write(std::span<const int16_t> samples);
    /// Adds its next samples to the block, or puts them in its place, unless it is stopped.
    void MixInto(std::span<int16_t> block, bool replace = false);

private:
    size_t SamplesFor(size_t converted) const;

    std::mutex lock_;
    std::condition_variable room_;
    bool running_ = false;
    SoundFormat format_;
    Source source_;
    float scale_ = 1;
    CSoundQueue queue_;
};
