#pragma once

#include <array>
#include <optional>

#include "kit/base/core/TimeValue.h"
#include "kit/media/CFrameCounter.h"
#include "kit/media/audio/AudioPacket.h"

class IVOE_Engine;

/// The five voices that can be heard at once, each on a channel of the voice engine. An open
/// microphone sends also while nobody speaks into it: it yields to whoever is louder.
class CReceiveSlots {
public:
    struct Level {
        uint32_t source;
        int level;
    };

    explicit CReceiveSlots(IVOE_Engine& voice);
    ~CReceiveSlots();

    bool StartPlayout();
    void StopPlayout();

    /// A kit or legacy packet. Answers 0, or -1 when it can't be played or no slot is to be had.
    int Receive(std::span<const uint8_t> packet, uint32_t source);
    /// For every tick of the level timer: who spoke during the last four.
    std::vector<Level> TakeLevels();

private:
    /// The server keeps a key for one voice at a time. Where it leaves the keys as the senders
    /// write them, 0, each source is a stream.
    struct Stream {
        int key;
        uint32_t source;

        bool operator==(const Stream& other) const {
            return key == other.key && (key != 0 || source == other.source);
        }
    };

    struct Slot {
        int channel = -1;
        std::optional<Stream> stream;
        std::array<CTimeValueWrapper, loudestSpeech + 1>
            lastTimes{}; // by level: when it was so loud
        int countdown = 0;
        CLegacySplitter legacy;
        CFrameCounter counter;
    };

    Slot* SlotFor(const Stream& stream, int level);
    int Play(Slot& slot, std::span<const uint8_t> packet);

    IVOE_Engine& voice_;
    std::array<Slot, 5> slots_;
};
