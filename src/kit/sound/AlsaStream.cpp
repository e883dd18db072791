/*
 * Moves the sound of one task to or from the default ALSA card, on the thread that calls
 * serveWithAlsa. Playback fills a block and then writes it; recording reads a block and then
 * passes on what came. The blocking calls in Card set the pace of the loop, which runs until the
 * card fails for good or the task is no longer wanted.
 */
#include "kit/sound/AlsaStream.h"

#include <alsa/asoundlib.h>

#include "kit/base/core/CSharedLibrary.h"

namespace {

void ignoreError(const char*, int, const char*, int, const char*, ...) {}

struct Alsa : CSharedLibrary {
    using ErrorHandler = void(const char*, int, const char*, int, const char*, ...);

    // ALSA fills the terminal when there is no sound card. That a call fails is enough.
    Alsa() : CSharedLibrary("asound", 2) {
        // The pointers below are set before this body runs, so the handler can be installed here.
        if (IsComplete()) setErrorHandler(ignoreError);
    }

    int (*const setErrorHandler)(ErrorHandler*) = Find("snd_lib_error_set_handler");
    decltype(snd_pcm_open)* const open = Find("snd_pcm_open");
    decltype(snd_pcm_close)* const close = Find("snd_pcm_close");
    decltype(snd_pcm_set_params)* const setParameters = Find("snd_pcm_set_params");
    decltype(snd_pcm_recover)* const recover = Find("snd_pcm_recover");
    decltype(snd_pcm_readi)* const read = Find("snd_pcm_readi");
    decltype(snd_pcm_writei)* const write = Find("snd_pcm_writei");
};

class Card {
public:
    Card(const Alsa& alsa, bool records) : alsa_(alsa), records_(records) {
        const auto direction = records ? SND_PCM_STREAM_CAPTURE : SND_PCM_STREAM_PLAYBACK;
        if (alsa_.open(&pcm_, "default", direction, 0) < 0) pcm_ = nullptr;
        // One channel, resampling allowed, and a latency of 120 ms, given as 120000 microseconds.
        // If the card refuses this, pcm_ stays set and the destructor still closes it.
        isGood_ =
            pcm_ && alsa_.setParameters(pcm_, SND_PCM_FORMAT_S16, SND_PCM_ACCESS_RW_INTERLEAVED, 1,
                                        soundRate, 1, soundAhead / 1us) >= 0;
    }
    ~Card() {
        if (pcm_) alsa_.close(pcm_);
    }

    bool IsGood() const { return isGood_; }

    /// Waits for the card. Answers how many samples it took or gave.
    size_t Move(std::span<int16_t> samples) {
        // ALSA counts in frames. With one channel a frame is one sample, so no conversion is
        // needed.
        const auto count = records_ ? alsa_.read(pcm_, samples.data(), samples.size())
                                    : alsa_.write(pcm_, samples.data(), samples.size());
        if (count >= 0) return static_cast<size_t>(count);
        // A negative count is an error code. Recovery prepares the card again after an underrun,
        // an overrun or a suspend; an error it can't handle comes back negative and ends the loop
        // in serveWithAlsa.
        isGood_ = alsa_.recover(pcm_, static_cast<int>(count), 1) >= 0;
        return 0;
    }

private:
    const Alsa& alsa_;
    const bool records_;
    snd_pcm_t* pcm_ = nullptr;
    bool isGood_ = false;
};

} // namespace

void serveWithAlsa(CSoundTask& task) {
    const Alsa* alsa = loadLibrary<Alsa>();
    if (!alsa) return;
    Card card(*alsa, task.Records());
    std::vector<int16_t> block(task.block);
    if (card.IsGood()) task.device = CSoundTask::Device::Open;
    auto begin = std::chrono::steady_clock::now();
    size_t sinceBegin = 0;
    while (card.IsGood() && task.IsWanted()) {
        if (!task.Records()) task.Fill(block);
        const size_t moved = card.Move(block);
        if (task.Records()) task.Take(std::span(block).first(moved));

        // The configured device may be a dummy, which takes and gives as fast as it is asked.
        sinceBegin += moved;
        if (sinceBegin < soundRate) continue;
        const auto passed = std::chrono::steady_clock::now() - begin;
        // A second of sound that moved in 100 ms makes the thread wait the other 900 ms. A real
        // card needs about 880 ms even for the first second, as its buffer swallows 120 ms, so it
        // isn't slowed down.
        if (passed < 500ms) task.Wait(duration_cast<std::chrono::milliseconds>(1s - passed));
        begin = std::chrono::steady_clock::now();
        sinceBegin = 0;
    }
}
