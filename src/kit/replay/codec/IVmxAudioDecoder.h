#pragma once

#include <memory>

#include "kit/base/codec/Sound.h"
#include "kit/base/core/Bytes.h"

enum class AudioCodec { Aac = 0, Speex = 1 };

struct DecodedSound {
    Bytes pcm; // 16 bits, valid until the decoder's next call; may be empty
    uint16_t level = 0;
};

/// Turns the packets of a record into sound of one format.
class IVmxAudioDecoder {
public:
    virtual ~IVmxAudioDecoder() = default;
    virtual int Decode(Bytes packet, DecodedSound& sound) = 0;
    virtual AudioCodec GetType() const = 0;
};

std::unique_ptr<IVmxAudioDecoder> CreateAudioDecoder(AudioCodec codec, SoundFormat output);

/// 0 to 90, for a meter.
uint16_t ComputeAudioLevel(std::span<const int16_t> samples);
