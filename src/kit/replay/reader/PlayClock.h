#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "kit/base/core/TimeValue.h"

/// The time of the record. It goes on with the turns of the program in which a package is asked
/// for, so it stands still while data are missing.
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
    /// Hardly counts one that took far longer than those before, in which the program stood still:
    /// all that is late would come in a heap and be dropped. Where long ones return, each counts.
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

    /// As of the last package that was asked for.
    bool HasReached(uint32_t time) const { return time_ && time <= *time_; }

private:
    static constexpr CTimeValueWrapper shortestTurn = 50ms;

    std::optional<double> time_; // ms
    CTimeValueWrapper lastTurn_{};
    CTimeValueWrapper longestTurn_ = shortestTurn; // of the last ones
    CTimeValueWrapper step_{};                     // of this turn, and not yet counted
    float speed_ = 1;
};
