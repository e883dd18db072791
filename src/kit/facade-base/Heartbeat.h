#pragma once

#include <functional>

#include "platform/core/Clock.h"
#include "platform/core/Signal.h"

/// The kits' main thread has no loop of its own: its messages and timers, and with them all their
/// callbacks, run in the beats of this timer. Both kits share that thread, so either one's beat
/// does the other's work too.
class Heartbeat {
public:
    /// One that beats already goes on as it is. From the first start on, the kits' threads are shut
    /// down when the application ends.
    void start(platform::Clock::duration interval, std::function<void()> beat);
    void stop() { timer_.stop(); }
    bool isBeating() const { return timer_.isRunning(); }

    /// The last moment to let go of what one holds of the kits; the main loop has ended by then.
    static platform::Signal<>& kitsWillShutDown();

private:
    platform::Timer timer_;
};
