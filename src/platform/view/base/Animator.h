#pragma once

#include <vector>

#include "platform/core/Clock.h"
#include "platform/view/base/Animation.h"
#include "platform/view/base/View.h"

namespace ui {

/// Moves what is seen of the views to where their values are. Ends of animations are timers, so
/// that they come on time when nothing is drawn.
class Animator : public platform::Living {
public:
    static Animator& shared();

    void record(double seconds, const AnimationOptions& options,
                const std::function<void()>& changes);
    void pause(const std::function<void()>& changes); // what changes here isn't animated

    void moved(View* view, View::Moving what);
    void forget(View* view);

    void step(); // before each frame
    bool isRecording() const { return recording_ != nullptr; }
    bool isRunning() const { return !moves_.empty(); }

private:
    struct Recording {
        platform::Clock::time_point start;
        double seconds;
        Curve curve;
        std::optional<QPointF> bend;
    };
    struct Move {
        View* view;
        View::Moving what;
        View::Numbers from;
        View::Numbers to;
        Recording time;
    };
    static View::Numbers at(const Move& move, platform::Clock::time_point moment);
    const Recording* recording_ = nullptr;
    std::vector<Move> moves_;
};

} // namespace ui
