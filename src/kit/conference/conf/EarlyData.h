#pragma once

#include <utility>
#include <vector>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/conference/messages/CVmPduBase.h"

/// The messages that come before the channel that they are for. They may wait for it during the
/// 20 s after a join, up to 32 MB of them.
class EarlyData final : private CTimerWrapperSink {
public:
    struct Message {
        CVmPduBase pdu;
        uint32_t length;
    };

    void Open() { timer_.Schedule(this, 20s, 1); }
    /// False when it takes no more.
    bool Keep(const CVmPduBase& pdu, uint32_t length) {
        if (!timer_.IsScheduled() || bytes_ >= limit) return false;
        bytes_ += length + overhead;
        messages_.push_back({pdu, length});
        return true;
    }
    /// What has waited, in its order. It may be kept again.
    std::vector<Message> Take() {
        bytes_ = 0;
        return std::exchange(messages_, {});
    }
    void Drop() {
        timer_.Cancel();
        Take();
    }

private:
    static constexpr size_t limit = 32 << 20;
    static constexpr size_t overhead = 256; // of each message

    void OnTimer(CTimerWrapper*) override { Drop(); }

    CTimerWrapper timer_;
    std::vector<Message> messages_;
    size_t bytes_ = 0;
};
