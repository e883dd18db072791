#pragma once

#include <cstdint>
#include <span>

#include "kit/base/codec/Sound.h"
#include "kit/base/codec/Speex.h"

/// The voice core works in blocks of 20 ms.
inline constexpr size_t voiceBlock = soundRate / 50;

/// A payload type that can be sent and played: Speex, or big-endian samples.
struct VoiceCodec {
    int payloadType;
    int rate;
    int channels;
    int packetSamples; // of one channel
    int bitRate;       // 0 for samples

    bool IsSpeex() const { return bitRate > 0; }
    SpeexBand GetBand() const { return rate > 8000 ? SpeexBand::Wide : SpeexBand::Narrow; }
};

/// What classes speak.
inline constexpr VoiceCodec speexWideband{97, 16000, 1, 960, 22000};
inline constexpr VoiceCodec plainWideband{108, 16000, 1, 160, 0};

const VoiceCodec* findVoiceCodec(int payloadType);

/// Adds the sound, made louder or softer, and cuts what gets too loud.
void mixInto(std::span<int16_t> sum, std::span<const int16_t> sound, float gain = 1);
void scale(std::span<int16_t> sound, float gain);

/// The loudest speechLevel of the last tenth of a second.
class CLevelMeter {
public:
    void Add(std::span<const int16_t> block);
    int Get() const { return level_; }

private:
    int level_ = 0;
    int rising_ = 0;
    int blocks_ = 0;
};
