#pragma once

#include "kit/base/core/TimeValue.h"

/// The bits a second of one direction, over stretches of at least 5 s.
class BandwidthMeter {
public:
    void Add(uint32_t bytes) {
        bytes_ += bytes;
        if (steadyNow() - since_ >= 5s) Compute();
    }

    /// The bandwidth of the last stretch, or of the time so far when none has ended.
    uint32_t Get() {
        if (bandwidth_ == 0 || steadyNow() - since_ >= 5s) Compute();
        return bandwidth_;
    }

    uint32_t Last() const { return bandwidth_; }

private:
    void Compute() {
        const auto now = steadyNow();
        if (now - since_ < 1ms) return;
        bandwidth_ = bytes_ * 8000 / ((now - since_) / 1ms);
        bytes_ = 0;
        since_ = now;
    }

    CTimeValueWrapper since_ = steadyNow();
    uint64_t bytes_ = 0;
    uint32_t bandwidth_ = 0;
};
