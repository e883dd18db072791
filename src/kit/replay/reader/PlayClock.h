#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "kit/base/core/TimeValue.h"

/// The time of the record. A turn of the program moves it on only when a package is asked for, so
/// it stands still while data are missing.
class PlayClock {
public:
    void Anchor(uint32_t time) {
        time_ = time;
        step_ = 0s;
    }
    /// Stands still until IsDue is asked for the next package, and goes on from that.
    void Release() { time_.reset(); }
    void SetSpeed(float speed) { speed_ = speed; }

    /// The next turn counts from now.
    void Rest() { lastTurn_ = steadyNow(); }
    /// A turn much longer than the last ones means that the program hung. It counts as 50 ms, or
    /// all late packages would be dropped. Where long turns are usual, they count in full.
    void Turn() {
        const auto now = steadyNow();
        const auto passed = now - std::exchange(lastTurn_, now);
        step_ = passed > 2 * longestTurn_ ? shortestTurn : passed;
        longestTurn_ = std::max({shortestTurn, passed, longestTurn_ * 7 / 8});
    }

    bool IsDue(uint32_t time) {
        if (!time_) Anchor(time);
        *time_ += speed_ * (std::exchange(step_, 0s) / 1.0ms);
        return HasReached(time);
    }

    /// Whether the clock had reached the time when a package was last asked for.
    bool HasReached(uint32_t time) const { return time_ && time <= *time_; }

private:
    static constexpr CTimeValueWrapper shortestTurn = 50ms;

    std::optional<double> time_; // ms
    CTimeValueWrapper lastTurn_{};
    CTimeValueWrapper longestTurn_ = shortestTurn; // of the last ones
    CTimeValueWrapper step_{};                     // of this turn, and not yet counted
    float speed_ = 1;
};
