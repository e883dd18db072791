#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "kit/base/core/TimeValue.h"

/// The time of the record. A turn of the program moves it on only when a package is asked for, so
/// it stands still while data are missing.
class PlayClock {
public:
    /// Stands there until IsDue is asked for something later, and goes on from that.
    void MoveTo(uint32_t time) {
        time_ = time;
        stands_ = true;
    }
    void SetSpeed(float speed) { speed_ = speed; }
    /// Not while it isn't known whether something happens in them.
    void LeaveOutBreaks(bool leavesOut) { leavesOutBreaks_ = leavesOut; }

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

    /// Takes the time of what comes next in the record: when nothing at all happens for long until
    /// then, the clock goes there at once.
    bool IsDue(uint32_t time) {
        const auto step = std::exchange(step_, 0s);
        if (!stands_) time_ += speed_ * (step / 1.0ms);
        if (HasReached(time)) return true;
        const bool isBreak = time > time_ + longestBreak;
        const bool begins = std::exchange(stands_, false);
        if (isBreak ? leavesOutBreaks_ : begins) time_ = time;
        return HasReached(time);
    }

    /// Whether the clock had reached the time when a package was last asked for.
    bool HasReached(uint32_t time) const { return time <= time_; }

private:
    static constexpr CTimeValueWrapper shortestTurn = 50ms;
    static constexpr double longestBreak = 10'000; // ms that are waited out

    double time_ = 0; // ms
    bool stands_ = true;
    bool leavesOutBreaks_ = true;
    CTimeValueWrapper lastTurn_{};
    CTimeValueWrapper longestTurn_ = shortestTurn; // of the last ones
    CTimeValueWrapper step_{};                     // of this turn, and not yet counted
    float speed_ = 1;
};
