#include "kit/media/voice/core/CVoiceProcessor.h"

#include <webrtc/modules/audio_processing/include/audio_processing.h>

#include <algorithm>
#include <array>

#include "kit/base/codec/Sound.h"
#include "kit/base/core/CSharedLibrary.h"

namespace {

struct VoiceProcessing : CSharedLibrary {
    VoiceProcessing() : CSharedLibrary("webrtc_audio_processing", 1) {}

    // AudioProcessing::Create(). All else is virtual.
    webrtc::AudioProcessing* (*const create)() = Find("_ZN6webrtc15AudioProcessing6CreateEv");
};

constexpr size_t chunkSize = soundRate / 100;
constexpr int echoDelayMs = 100; // mostly the blocks that the speaker is ahead
constexpr float fullScale = 32768;

using Chunk = std::array<float, chunkSize>;

Chunk chunkAt(std::span<const int16_t> block, size_t offset) {
    Chunk chunk;
    for (size_t i = 0; i < chunkSize; ++i) chunk[i] = block[offset + i] / fullScale;
    return chunk;
}

} // namespace

CVoiceProcessor::CVoiceProcessor() = default;
CVoiceProcessor::~CVoiceProcessor() = default;

bool CVoiceProcessor::Process(std::span<int16_t> block) {
    if (switches == VoiceSwitches{} || !loadLibrary<VoiceProcessing>()) return true;
    if (switches != applied_) ApplySwitches();

    const webrtc::StreamConfig mono(soundRate, 1);
    bool speech = !switches.activity;
    for (size_t offset = 0; offset + chunkSize <= block.size(); offset += chunkSize) {
        Chunk chunk = chunkAt(block, offset);
        float* channel = chunk.data();
        processing_->set_stream_delay_ms(echoDelayMs);
        processing_->ProcessStream(&channel, mono, mono, &channel);
        speech = speech || processing_->voice_detection()->stream_has_voice();
        for (size_t i = 0; i < chunkSize; ++i)
            block[offset + i] =
                static_cast<int16_t>(std::clamp(chunk[i] * fullScale, -fullScale, fullScale - 1));
    }
    return speech;
}

void CVoiceProcessor::AnalyzePlayed(std::span<const int16_t> block) {
    if (!switches.echo || !applied_.echo) return;
    const webrtc::StreamConfig mono(soundRate, 1);
    for (size_t offset = 0; offset + chunkSize <= block.size(); offset += chunkSize) {
        Chunk chunk = chunkAt(block, offset);
        float* channel = chunk.data();
        processing_->ProcessReverseStream(&channel, mono, mono, &channel);
    }
}

void CVoiceProcessor::ApplySwitches() {
    if (!processing_) {
        processing_.reset(loadLibrary<VoiceProcessing>()->create());
        processing_->echo_cancellation()->set_suppression_level(
            webrtc::EchoCancellation::kHighSuppression);
        processing_->gain_control()->set_mode(webrtc::GainControl::kAdaptiveDigital);
        processing_->noise_suppression()->set_level(webrtc::NoiseSuppression::kLow);
    }
    processing_->echo_cancellation()->Enable(switches.echo);
    processing_->gain_control()->Enable(switches.gain);
    processing_->noise_suppression()->Enable(switches.noise);
    processing_->voice_detection()->Enable(switches.activity);
    applied_ = switches;
}
