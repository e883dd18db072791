#pragma once

#include <optional>

#include "kit/media/RtpHeader.h"
#include "kit/media/voice/core/CSoundQueue.h"
#include "kit/media/voice/core/VoiceCodec.h"

/// The microphone's sound in, RTP packets with their level (RFC 6464) out. Its engine's lock guards
/// it.
class CSendChannel {
public:
    explicit CSendChannel(const VoiceCodec& codec);

    void SetSSRC(uint32_t source) { header_.source = source; }
    /// The packets that the block completes. Those without any speech are left out.
    std::vector<std::vector<uint8_t>> Add(std::span<const int16_t> block, bool speech);

    bool sending = false;

private:
    std::vector<uint8_t> MakePacket(std::span<const int16_t> samples);

    const VoiceCodec& codec_;
    std::optional<CSpeexEncoder> speex_;
    CSoundQueue sound_;
    bool speech_ = false; // in what waits
    RtpHeader header_;
};
