#pragma once

#include <map>

#include "kit/media/voice/IVOE_Engine.h"
#include "kit/media/voice/core/CPlayChannel.h"

/// Channels without sound devices. It takes packets only from a source of its own, which this
/// platform doesn't have, so all that come are refused.
class CVOE_EqMixer final : public IVoiceObject {
public:
    void SetSink(IVOE_EngineSink* sink) { sink_ = sink; }

    int CreateChannel(int& channel) {
        channel = nextChannel_++;
        channels_[channel].SetPlaying(true);
        return 0;
    }
    int DeleteChannel(int channel) { return channels_.erase(channel) ? 0 : -1; }
    int ReceivedRTPPacket(int /*channel*/, std::span<const uint8_t> /*packet*/) { return -1; }
    int SendPacket(int channel, std::span<const uint8_t> packet) {
        return sink_ ? sink_->SendData(channel, packet) : -1;
    }

private:
    IVOE_EngineSink* sink_ = nullptr;
    std::map<int, CPlayChannel> channels_;
    int nextChannel_ = 1;
};
