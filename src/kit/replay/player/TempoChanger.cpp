/*
 * Speeds up 16-bit PCM with a SoundTouch instance whose functions are looked up by name in a
 * shared library. IsAvailable has to be true before an object is made, because the constructor
 * uses the library without asking again. Put hands sound in and Take fetches what is ready, both
 * through samples_, so the bytes that Take returns are a view that the next Put or Take may
 * overwrite.
 */
#include "kit/replay/player/TempoChanger.h"

#include <SoundTouch.h> // for the numbers of the settings
#include <SoundTouchDLL.h>

#include <cstring>

#include "kit/base/core/CSharedLibrary.h"

namespace {

// The base is constructed before the members, so Find runs on a finished CSharedLibrary.
struct SoundTouch : CSharedLibrary {
    SoundTouch() : CSharedLibrary("SoundTouchDll", 1) {}

    decltype(soundtouch_createInstance)* const createInstance = Find("soundtouch_createInstance");
    decltype(soundtouch_destroyInstance)* const destroyInstance =
        Find("soundtouch_destroyInstance");
    decltype(soundtouch_setSampleRate)* const setSampleRate = Find("soundtouch_setSampleRate");
    decltype(soundtouch_setChannels)* const setChannels = Find("soundtouch_setChannels");
    decltype(soundtouch_setTempoChange)* const setTempoChange = Find("soundtouch_setTempoChange");
    decltype(soundtouch_setSetting)* const setSetting = Find("soundtouch_setSetting");
    decltype(soundtouch_putSamples_i16)* const putSamples_i16 = Find("soundtouch_putSamples_i16");
    decltype(soundtouch_receiveSamples_i16)* const receiveSamples_i16 =
        Find("soundtouch_receiveSamples_i16");
    decltype(soundtouch_clear)* const clear = Find("soundtouch_clear");
};

const SoundTouch* soundTouch() { return loadLibrary<SoundTouch>(); }

} // namespace

bool TempoChanger::IsAvailable() { return soundTouch(); }

TempoChanger::TempoChanger(SoundFormat format, float factor)
    : processor_(soundTouch()->createInstance()), channels_(format.channels) {
    soundTouch()->setSampleRate(processor_, format.rate);
    soundTouch()->setChannels(processor_, format.channels);
    // The change is given in percent: a factor of 1.5 becomes 50, and a factor of 1 becomes 0.
    soundTouch()->setTempoChange(processor_, (factor - 1) * 100);
    soundTouch()->setSetting(processor_, SETTING_USE_QUICKSEEK, 1);
    soundTouch()->setSetting(processor_, SETTING_USE_AA_FILTER, 1);
}

TempoChanger::~TempoChanger() { soundTouch()->destroyInstance(processor_); }

void TempoChanger::Put(Bytes pcm) {
    // An odd byte at the end is left out: 5 bytes give 2 samples.
    samples_.resize(pcm.size() / sizeof(int16_t));
    std::memcpy(samples_.data(), pcm.data(), samples_.size() * sizeof(int16_t));
    // The library counts one sample for all channels together, so 960 stereo values are passed as
    // 480.
    soundTouch()->putSamples_i16(processor_, samples_.data(), samples_.size() / channels_);
}

Bytes TempoChanger::Take() {
    const size_t count =
        soundTouch()->receiveSamples_i16(processor_, samples_.data(), samples_.size() / channels_) *
        channels_;
    return {reinterpret_cast<const uint8_t*>(samples_.data()), count * sizeof(int16_t)};
}

void TempoChanger::Clear() { soundTouch()->clear(processor_); }
