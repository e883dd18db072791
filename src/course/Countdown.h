#pragma once

#include <chrono>

#include "api/client/LXSettings.h"
#include "platform/core/Clock.h"
#include "platform/view/text/Label.h"

/// Says on a label how long an offer lasts. It counts its ticks and doesn't read the clock again.
class Countdown {
public:
    Countdown(QString before, QString over) : before_(std::move(before)), over_(std::move(over)) {}

    void show(ui::Label* label, double seconds) const {
        label->setText(seconds > 0 ? before_ + formatSecondsToFullString(qint64(seconds)) : over_);
    }
    /// Counts on the label from the next second on, until the offer is over.
    void start(ui::Label* label, double seconds) {
        left_ = seconds;
        tick_.every(std::chrono::seconds(1), [this, label] {
            if (--left_ <= 0) stop();
            show(label, left_);
        });
    }
    void stop() { tick_.stop(); }

private:
    QString before_; // what stands before the time
    QString over_;
    double left_ = 0;
    platform::Timer tick_;
};
