#pragma once

#include <cstdint>
#include <optional>
#include <utility>

#include "kit/base/core/TimeValue.h"

/// The time of the record. It goes on from one package that is asked for to the next, and hardly
/// when that took long: data were missing, or the program itself stood still. So nothing is late
/// then, which would come in a heap and be dropped.
class PlayClock {
public:
    void Anchor(uint32_t time) {
        time_ = time;
        lastAsked_ = steadyNow();
    }
    /// Stands still until IsDue is asked for the next package, and goes on from that.
    void Release() { time_.reset(); }
    void SetSpeed(float speed) { speed_ = speed; }

    bool IsDue(uint32_t time) {
        if (!time_) Anchor(time);
        const auto now = steadyNow();
        const auto passed = now - std::exchange(lastAsked_, now);
        *time_ += speed_ * ((passed > longestGap ? usualGap : passed) / 1.0ms);
        return HasReached(time);
    }

    /// As of the last package that was asked for.
    bool HasReached(uint32_t time) const { return time_ && time <= *time_; }

private:
    static constexpr CTimeValueWrapper usualGap = 50ms;
    /// The sound output keeps so much in hand.
    static constexpr CTimeValueWrapper longestGap = 100ms;

    std::optional<double> time_; // ms
    CTimeValueWrapper lastAsked_{};
    float speed_ = 1;
};
