#pragma once

#include <optional>

#include "kit/media/voice/core/CFrameBuffer.h"
#include "kit/media/voice/core/CInStream.h"
#include "kit/media/voice/core/CVoiceProcessor.h"
#include "kit/media/voice/core/VoiceCodec.h"

/// One speaker's RTP packets in, an even stream of sound out. Its engine's lock guards it.
class CPlayChannel {
public:
    void SetPlaying(bool playing);
    bool IsPlaying() const { return playing_; }

    /// False for what isn't a packet of a known codec. Dropped while the channel isn't playing.
    bool Receive(std::span<const uint8_t> packet);
    /// Fills the next block. False when it is silence because nobody speaks.
    bool Pull(std::span<int16_t> block);
    int GetLevel() const { return level_.Get(); }

    CVoiceProcessor processor;
    /// Played along. A writer waits on it without the engine's lock.
    const std::shared_ptr<CInStream> local = std::make_shared<CInStream>();

private:
    /// Packets that can be numbered through and decoded one after the other.
    struct Stream {
        const VoiceCodec* codec = nullptr;
        uint32_t source = 0;
        size_t framesInPacket = 0;

        bool operator==(const Stream&) const = default;
    };

    void Begin(const Stream& stream);
    void DecodeNext();

    bool playing_ = false;
    Stream stream_;
    uint32_t sequence_ = 0; // of the last packet, counted on past 16 bits
    CFrameBuffer frames_;
    std::optional<CSpeexDecoder> speex_;
    size_t plainFrameSize_ = 0;
    CSoundQueue sound_;
    CLevelMeter level_;
};
