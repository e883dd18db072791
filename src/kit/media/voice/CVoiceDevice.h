#pragma once

#include "kit/media/voice/CVoiceEngineBase.h"

/// A voice engine of its own for many channels: each one after the first plays at half level, and
/// takes samples beside its packets.
class CVoiceDevice final : public CVoiceEngineBase {
public:
    CVoiceDevice() : CVoiceEngineBase(nullptr, 0.5f) {}

    int CreateWriteChann(int& channel) override {
        CVoiceEngineBase::CreateWriteChann(channel);
        return GetLocalStream(channel)->Start({}) ? 0 : -1;
    }

    /// Mono at the kits' rate. Waits while four seconds are waiting already.
    int WriteData(int channel, std::span<const int16_t> samples) {
        const auto stream = GetLocalStream(channel);
        if (!stream) return -1;
        stream->Write(samples);
        return 0;
    }
};
