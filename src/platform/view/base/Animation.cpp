/*
 * Lets the picture of a view follow its values over time. animate() runs the changes at once under
 * a recording; each change reported to moved() meanwhile becomes a move from what is seen to the
 * new target. step() then sets what is seen for the current time and drops finished moves. A view
 * has at most one move for each kind of value.
 */
#include "platform/view/base/Animation.h"

#include <QEasingCurve>
#include <QQuickWindow>
#include <algorithm>
#include <utility>

#include "platform/view/base/Animator.h"
#include "platform/view/base/Window.h"

namespace ui {
namespace {

platform::Clock::duration duration(double seconds) {
    return std::chrono::duration_cast<platform::Clock::duration>(
        std::chrono::duration<double>(seconds));
}

QEasingCurve easing(double slowStart) {
    QEasingCurve curve(QEasingCurve::BezierSpline);
    curve.addCubicBezierSegment({slowStart, 0}, {0.58, 1}, {1, 1});
    return curve;
}

double progress(Curve curve, double part) {
    static const QEasingCurve eased = easing(0.42), easeOut = easing(0);
    if (curve == Curve::Linear) return part;
    return (curve == Curve::Eased ? eased : easeOut).valueForProgress(part);
}

QPointF centerOf(const std::array<double, 4>& place) {
    return QRectF(place[0], place[1], place[2], place[3]).center();
}

} // namespace

Animator& Animator::shared() {
    static auto* animator = new Animator; // outlives all views
    return *animator;
}

void Animator::record(double seconds, const AnimationOptions& options,
                      const std::function<void()>& changes) {
    const Recording recording{platform::Clock::now() + duration(options.delay), seconds,
                              options.curve, options.bend};
    // The recording lives on the stack and is valid only during changes(); moves copy it.
    // Restoring the outer one lets calls nest, and zero seconds inside an outer animation still
    // apply at once.
    const auto* outer = std::exchange(recording_, seconds > 0 ? &recording : nullptr);
    changes();
    recording_ = outer;
}

void Animator::pause(const std::function<void()>& changes) {
    const auto* outer = std::exchange(recording_, nullptr);
    changes();
    recording_ = outer;
}

void Animator::moved(View* view, View::Moving what) {
    const auto target = view->target(what);
    const auto running = std::ranges::find_if(
        moves_, [&](const Move& move) { return move.view == view && move.what == what; });
    if (running != moves_.end()) {
        // A layout pass that sets the same place again lets the view go on to it.
        if (running->to == target && !recording_) return;
        // The new move starts from where the view should be now, not from its last frame, so a
        // change of direction midway makes no jump.
        view->setSeen(what, at(*running, platform::Clock::now())); // frames may have come seldom
        moves_.erase(running);
    }
    const auto seen = view->seen(what);
    if (!recording_ || !view->window() || seen == target) return view->setSeen(what, target);
    view->animated_ = true;
    moves_.push_back({view, what, seen, target, *recording_});
    view->window()->update();
}

void Animator::forget(View* view) {
    std::erase_if(moves_, [view](const Move& move) { return move.view == view; });
}

void Animator::step() {
    const auto now = platform::Clock::now();
    // The same moment serves both steps: a move dropped below has just been set to its exact
    // target.
    for (const Move& move : moves_) move.view->setSeen(move.what, at(move, now));
    std::erase_if(moves_, [now](const Move& move) {
        return now >= move.time.start + duration(move.time.seconds);
    });
}

View::Numbers Animator::at(const Move& move, platform::Clock::time_point moment) {
    if (moment >= move.time.start + duration(move.time.seconds)) return move.to;
    const std::chrono::duration<double> passed = moment - move.time.start;
    // During the delay the time passed is negative, and the limit of 0 holds the view at its
    // start. The division is sound because record() takes only durations above zero.
    const double part =
        progress(move.time.curve, std::max(passed.count() / move.time.seconds, 0.0));
    View::Numbers numbers;
    for (size_t i = 0; i < numbers.size(); ++i) {
        numbers[i] = move.from[i] + (move.to[i] - move.from[i]) * part;
    }
    if (move.what != View::Moving::Place) return numbers;
    if (move.time.bend) {
        const QPointF middle = (centerOf(move.from) + centerOf(move.to)) / 2;
        // This bends the path into a quadratic curve with the bend as its control point; the
        // offset is zero at both ends. From centre (0, 0) to (100, 0) with bend (50, 80), half way
        // gives (0, 80) * 2 * 0.5 * 0.5 = (0, 40), so the centre passes (50, 40).
        const QPointF aside = (*move.time.bend - middle) * 2 * part * (1 - part);
        numbers[0] += aside.x();
        numbers[1] += aside.y();
    }
    const bool keepsSize = move.from[2] == move.to[2] && move.from[3] == move.to[3];
    if (!keepsSize || !move.view->isSharp()) return numbers;
    // The distance to the target is brought to whole pixels, not the position itself, so a target
    // between two pixels is met without a last small shift.
    for (size_t i = 0; i < 2; ++i)
        numbers[i] = move.to[i] + Window::shared().inWholePixels(numbers[i] - move.to[i]);
    return numbers;
}

void animate(double seconds, const std::function<void()>& changes, AnimationOptions options) {
    Animator::shared().record(seconds, options, changes);
}

void animate(const platform::Living* owner, double seconds, const std::function<void()>& changes,
             std::function<void()> done, AnimationOptions options) {
    animate(seconds, changes, options);
    // Timed on its own, not by the moves: done is scheduled even if nothing moved or a later
    // change replaced the moves.
    if (done) platform::after(owner, duration(options.delay + seconds), std::move(done));
}

void withoutAnimation(const std::function<void()>& changes) { Animator::shared().pause(changes); }

} // namespace ui
