#pragma once

#include <fstream>
#include <optional>

#include "kit/media/CVMLnxThreadTaskImpl.h"
#include "kit/media/RtpHeader.h"

class IVOE_Engine;

/// Feeds a file of raw samples (mono, 16000 a second) to a channel, over and over, for as long as
/// it lives.
class CSpeakerTest final : private CVmAVThreadSink {
public:
    CSpeakerTest(IVOE_Engine& voice, int channel, const std::string& path);

    /// Whether the file is there and holds one packet at least.
    bool IsUsable() const { return usable_; }
    void Start();

private:
    bool OnThreadRun(int taskIndex, CTimeValueWrapper& wait) override;
    bool ReadSamples(std::span<uint8_t> bytes);

    IVOE_Engine& voice_;
    const int channel_;
    std::ifstream file_;
    bool usable_ = false;
    RtpHeader header_;
    CTimeValueWrapper due_{}; // of the next packet
    std::optional<CVMLnxThreadTaskImpl> task_;
};
