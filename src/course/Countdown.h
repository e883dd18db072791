#pragma once

#include <chrono>

#include "platform/core/Clock.h"

/// The time until an offer ends. It counts its ticks and doesn't read the clock again.
class Countdown {
public:
    /// Each second `show` gets what is left; last of all, something that is not above 0.
    void start(double seconds, std::function<void(double left)> show) {
        left_ = seconds;
        tick_.every(std::chrono::seconds(1), [this, show = std::move(show)] {
            if (--left_ <= 0) stop();
            show(left_);
        });
    }
    void stop() { tick_.stop(); }

private:
    double left_ = 0;
    platform::Timer tick_;
};
