/*
 * Declares the voice engine that can also take in and play sound supplied by the application,
 * pulled from the sink or pushed by the caller.
 */
#pragma once

#include "kit/media/voice/CVoiceEngineBase.h"

/// The voice engine with its two streams.
class CVOE_Engine final : public CVoiceEngineBase {
public:
    explicit CVOE_Engine(ISoundSystem* sound = nullptr);

    int StartInputStream(int rate, int channels, bool mix, bool push) override;
    int StopInputStream() override;
    int PushInputData(std::span<const int16_t> samples) override;
    int ScaleInputStream(float scale) override;

    int StartPlayStream(int rate, int channels, const std::string& file, bool push) override;
    int StopPlayStream() override;
    int PushPlayData(std::span<const int16_t> samples) override;
    int ScalePlayStream(float scale) override;

private:
    // Takes the sink's read method as a pointer, so both streams share it.
    CInStream::Source SourceOf(size_t (IVOE_EngineSink::*read)(std::span<int16_t>), bool push);

    // Valid once the constructor has created the channel; play_ is that channel's stream.
    int playChannel_ = -1;
    std::shared_ptr<CInStream> play_;
};
