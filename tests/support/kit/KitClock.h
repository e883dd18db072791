#pragma once

#include <functional>

#include "kit/base/core/TimeValue.h"

/// The kits' clock in tests. Every thread may read it; the main thread moves it.
class KitClock {
public:
    static void run();     // goes as the system's does, and can be put forward
    static void hold();    // stands still until it is moved
    static void release(); // the kits have the system's clock back

    /// Lets time pass: each timer of each thread fires at its own moment, and what follows from it
    /// is done before the next one.
    static void pass(CTimeValueWrapper time);
    /// The same until the condition holds; false when it still doesn't at the limit.
    [[nodiscard]] static bool passUntil(const std::function<bool()>& condition,
                                        CTimeValueWrapper limit = 60s);
    /// Puts the clock forward at once and wakes the threads. It waits for nothing.
    static void jump(CTimeValueWrapper time);

    /// Beats the main thread until no thread of the kits has a message, a timer that is due or a
    /// socket that is ready. Answers whether anything was done since the last time.
    static bool settle();
    /// How far the clock may go, once settled, before something is due; 100 ms at most.
    static CTimeValueWrapper nextStep();

    static CTimeValueWrapper systemNow() { return ::systemNow(); }
};
