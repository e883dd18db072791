#pragma once

#include <functional>
#include <utility>

#include "platform/core/Clock.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/TouchDispatcher.h"
#include "platform/view/base/Window.h"

namespace ui {

/// One screen takes the place of another. While that is seen, touches wait. It ends exactly once:
/// when it has been seen, or at once when something else has to happen.
class Transition : public platform::Living {
public:
    /// To be called before the first callback: what that starts then finds this change and ends it.
    void begin(std::function<void()> end) {
        finish();
        end_ = std::move(end);
        ++number_;
        block_ = Window::shared().touches().block();
    }

    void run(double seconds, const std::function<void()>& changes) {
        if (seconds <= 0) {
            withoutAnimation(changes);
            return finish();
        }
        animate(this, seconds, changes, [this, number = number_] {
            if (number == number_) finish();
        });
    }

    void finish() {
        if (!end_) return;
        block_.reset();
        std::exchange(end_, {})();
    }

    bool isRunning() const { return bool(end_); }
    int number() const { return number_; } // of the latest one
    bool isAt(int number) const { return isRunning() && number == number_; }

private:
    std::function<void()> end_;
    std::shared_ptr<void> block_;
    int number_ = 0;
};

} // namespace ui
