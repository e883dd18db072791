#pragma once

#include <cstdint>
#include <optional>

#include "kit/base/core/TimeValue.h"

/// Says which time of the record has come: one time is tied to a moment, and runs on from there.
class PlayClock {
public:
    void Anchor(uint32_t time) { anchor_ = {steadyNow(), time}; }
    /// Stands still until IsDue is asked for the next package, and goes on from that.
    void Release() { anchor_.reset(); }
    /// To be followed by one of the two above.
    void SetSpeed(float speed) { speed_ = speed; }

    bool IsDue(uint32_t time) {
        if (!anchor_) Anchor(time);
        return HasReached(time);
    }

    bool HasReached(uint32_t time) const {
        if (!anchor_) return false;
        const std::chrono::duration<double, std::milli> passed = steadyNow() - anchor_->moment;
        return static_cast<double>(time) - anchor_->time <= speed_ * passed.count();
    }

private:
    struct Tie {
        CTimeValueWrapper moment;
        uint32_t time;
    };

    std::optional<Tie> anchor_;
    float speed_ = 1;
};
