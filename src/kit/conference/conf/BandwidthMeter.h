#pragma once

#include "kit/base/core/TimeValue.h"

/// The bits a second of one direction, over stretches of at least 5 s.
class BandwidthMeter {
public:
    void Add(uint32_t bytes) {
        bytes_ += bytes;
        if (GetTickCount() - since_ >= 5000) Compute();
    }

    /// Before the first stretch has ended, what there is so far.
    uint32_t Get() {
        if (bandwidth_ == 0 || GetTickCount() - since_ >= 5000) Compute();
        return bandwidth_;
    }

    uint32_t Last() const { return bandwidth_; }

private:
    void Compute() {
        const uint32_t now = GetTickCount();
        if (now == since_) return;
        bandwidth_ = bytes_ * 8000 / (now - since_);
        bytes_ = 0;
        since_ = now;
    }

    uint32_t since_ = GetTickCount();
    uint64_t bytes_ = 0;
    uint32_t bandwidth_ = 0;
};
