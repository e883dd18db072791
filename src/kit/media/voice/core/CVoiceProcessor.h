#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace webrtc {
class AudioProcessing;
}

struct VoiceSwitches {
    bool echo = false;     // cancellation
    bool gain = false;     // control
    bool noise = false;    // suppression
    bool activity = false; // detection

    bool operator==(const VoiceSwitches&) const = default;
};

/// Cleans up one stream of speech. It costs nothing until a block comes with a switch on.
class CVoiceProcessor {
public:
    CVoiceProcessor();
    ~CVoiceProcessor();

    VoiceSwitches switches;

    /// Answers whether somebody speaks in the block; always so without the detection.
    bool Process(std::span<int16_t> block);
    /// What goes to the speaker, whose echo is to be cancelled.
    void AnalyzePlayed(std::span<const int16_t> block);

private:
    void ApplySwitches();

    std::unique_ptr<webrtc::AudioProcessing> processing_;
    VoiceSwitches applied_;
};
