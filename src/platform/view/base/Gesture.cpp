/*
 * Turns the touches that a TouchDispatcher passes on into taps, pans and pinches. began() makes a
 * gesture Possible, later calls move its state on, and the action hears of a change through
 * call(). Points and distances are kept in window coordinates and turned into those of the view
 * only when asked for. A pan must win the touch through takeOver() before it begins, while a tap
 * asks mayTap() at its end. Pinches ignore single moves and live on the factors given to
 * pinched().
 */
#include "platform/view/base/Gesture.h"

#include <QLineF>
#include <QTransform>
#include <cmath>

#include "platform/core/Callback.h"
#include "platform/view/base/TouchDispatcher.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

// A finger is never quite still: this far it may move, in points.
constexpr double tapSlop = 12;
constexpr double panSlop = 6;
constexpr auto betweenTaps = 300ms;

double distance(const QPointF& a, const QPointF& b) { return QLineF(a, b).length(); }

/// How the view is turned and zoomed in the window, wherever it lies.
QTransform axes(const View& view) {
    QTransform axes;
    for (const View* each = &view; each; each = each->superview()) {
        // Walks outwards from the view. Turning and even zooming can be swapped in the plane, so
        // the order does no harm; a zoom that differed by axis would need the outermost last.
        axes.rotate(each->rotation()).scale(each->zoom(), each->zoom());
    }
    return axes;
}

} // namespace

QPointF Gesture::location(const View* in) const {
    if (!in) return location_;
    const View* top = in;
    while (top->superview()) top = top->superview();
    return top->convertTo(in, location_);
}

bool Gesture::takeOver() { return touches_ && touches_->takeOver(this); }

// Tap

TapGesture::TapGesture(std::function<void()> action, int taps)
    : action_(std::move(action)), taps_(taps) {}

void TapGesture::began(const QPointF& at) {
    // Counts on only if the last finger was lifted at most 300 ms ago and had come down within 36
    // points of here.
    if (Clock::now() - last_ > betweenTaps || distance(at, start_) > 3 * tapSlop) counted_ = 0;
    state_ = State::Possible;
    start_ = at;
}

void TapGesture::moved(const QPointF& at) {
    if (distance(at, start_) > tapSlop) cancelled();
}

void TapGesture::ended(const QPointF&) {
    last_ = Clock::now();
    if (++counted_ < taps_) return;
    counted_ = 0;
    if (!touches_->mayTap(this)) return;
    state_ = State::Ended;
    call(action_);
}

void TapGesture::cancelled() {
    state_ = State::Failed;
    counted_ = 0;
}

// Pan

PanGesture::PanGesture(std::function<void(PanGesture&)> action, Direction direction)
    : action_(std::move(action)), direction_(direction) {}

void PanGesture::began(const QPointF& at) {
    state_ = State::Possible;
    start_ = at;
    previous_ = at;
    velocity_ = {};
    last_ = Clock::now();
}

void PanGesture::moved(const QPointF& at) {
    follow(at);
    if (state_ != State::Possible) return tell(State::Changed);

    const QPointF way = translation();
    if (distance(at, start_) < panSlop) return;
    // An exact diagonal such as (5, 5) counts as vertical.
    const bool sideways = std::abs(way.x()) > std::abs(way.y());
    if (direction_ == Direction::Horizontal && !sideways) return cancelled();
    if (direction_ == Direction::Vertical && sideways) return cancelled();
    if (!takeOver()) return cancelled();
    // A slow finger is followed from here, so that nothing jumps; a fast one from where it came.
    if (distance(at, start_) < 2 * panSlop) start_ = at;
    tell(State::Began);
}

QPointF PanGesture::inView(const QPointF& way) const {
    return view_ ? axes(*view_).inverted().map(way) : way;
}

QPointF PanGesture::inWindow(const QPointF& way) const {
    return view_ ? axes(*view_).map(way) : way;
}

/// Keeps the velocity of the last moments, not only that of the last step.
void PanGesture::follow(const QPointF& at) {
    const auto now = Clock::now();
    const double seconds = std::chrono::duration<double>(now - last_).count();
    if (seconds > 0) {
        const QPointF latest = (at - previous_) / seconds;
        // A step of 10 ms weighs a quarter, one of 40 ms or more replaces the old velocity.
        const double weight = std::min(1.0, seconds / 0.04);
        velocity_ = latest * weight + velocity_ * (1 - weight);
        last_ = now;
        previous_ = at;
    }
}

void PanGesture::ended(const QPointF& at) {
    if (state_ == State::Possible) return cancelled();
    // Lifting at the last place soon after a move keeps the velocity; after 60 ms the weight is 1,
    // so it drops to zero.
    if (at != previous_ || Clock::now() - last_ > 60ms) follow(at); // it may have come to rest
    tell(State::Ended);
}

void PanGesture::cancelled() {
    // Before Began the action has heard nothing, so failing stays silent.
    if (isUnderWay()) return tell(State::Cancelled);
    state_ = State::Failed;
}

void PanGesture::tell(State state) {
    state_ = state;
    call(action_, *this);
}

// Pinch

PinchGesture::PinchGesture(std::function<void(PinchGesture&)> action)
    : action_(std::move(action)) {}

void PinchGesture::began(const QPointF&) { state_ = State::Possible; }

void PinchGesture::moved(const QPointF&) {}

void PinchGesture::ended(const QPointF&) { cancelled(); }

void PinchGesture::cancelled() {
    if (isUnderWay()) tell(State::Ended);
}

void PinchGesture::pinched(double factor, const QPointF& center) {
    location_ = center;
    if (!isUnderWay()) {
        scale_ = factor;
        return tell(State::Began);
    }
    // Factors are relative to the step before: 1.1, then 1.2 give 1.32. After setScale(1) in the
    // action, scale() is the next step alone.
    scale_ *= factor;
    tell(State::Changed);
}

void PinchGesture::tell(State state) {
    state_ = state;
    call(action_, *this);
}

} // namespace ui
