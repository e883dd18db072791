/*
 * Brings touches, pinches and wheel turns to the views and gestures below one root view. began()
 * picks the target view and lists the gestures of it and its superviews; moved(), ended() and
 * cancel() work from that list until forgetTouch() clears it. Views and gestures are told side by
 * side until a gesture takes over, which cancels the views and the other gestures. A pinch picks
 * its own gesture and holds it until pinchEnded().
 */
#include "platform/view/TouchDispatcher.h"

#include <algorithm>
#include <utility>

#include "platform/view/Gesture.h"

namespace ui {
namespace {

Touch touchIn(const View* view, const View* root, const QPointF& at) {
    return {root->convertTo(view, at), at};
}

} // namespace

/// Whoever is called may remove gestures and views.
template <class Call>
void TouchDispatcher::each(Call call) {
    // A copy, because a callback may lead to forgetTouch(), which clears watchers_. The life comes
    // first, as the pointer may be used only while it lasts; the other conditions are tested
    // afresh before each call.
    for (const auto& watcher : std::vector(watchers_)) {
        if (watcher.life.expired()) continue;
        Gesture* gesture = watcher.gesture;
        if (gesture->enabled_ && gesture->view_ && gesture->view_->isInside(root_)) call(gesture);
    }
}

void TouchDispatcher::began(const QPointF& at) {
    cancel();
    // A touch that begins while blocked gets no target and no watchers, so its moves and its end
    // do nothing even if the block is released meanwhile.
    if (!block_.expired()) return;
    View* target = root_->hitTest(at);
    if (!target) return;
    target_ = target;
    targetLife_ = target->life();
    viewsIn_ = true;
    bool tapsTaken = false;
    bool dragsTaken = false;
    for (View* view = target; view; view = view->superview()) {
        for (const auto& gesture : view->gestures()) {
            // The flags tell of the views further in: what a view takes itself holds back only the
            // gestures of its superviews.
            watchers_.push_back({gesture.get(), gesture->life(), tapsTaken, dragsTaken});
        }
        tapsTaken |= view->takesTaps();
        dragsTaken |= view->takesDrags();
    }
    // Stable, so that in both groups the gestures of inner views stay before those of outer ones.
    std::ranges::stable_partition(
        watchers_, [](const Watcher& watcher) { return watcher.gesture->goesFirst(); });
    each([&](Gesture* gesture) {
        gesture->touches_ = this;
        gesture->location_ = at;
        gesture->began(at);
    });
    target->touchBegan(touchIn(target, root_, at));
}

std::shared_ptr<void> TouchDispatcher::block() {
    auto block = block_.lock();
    if (!block) block_ = block = std::make_shared<char>();
    return block;
}

void TouchDispatcher::moved(const QPointF& at) {
    each([&](Gesture* gesture) {
        if (owner_ && owner_ != gesture) return;
        if (gesture->state_ == Gesture::State::Failed) return;
        gesture->location_ = at;
        gesture->moved(at);
    });
    View* target = this->target();
    if (target && viewsIn_) target->touchMoved(touchIn(target, root_, at));
}

void TouchDispatcher::ended(const QPointF& at) {
    View* target = this->target();
    // The exchange stands first so that the flag falls even without a target. A gesture that takes
    // over below then sends no touchCancelled() after touchEnded().
    if (std::exchange(viewsIn_, false) && target) target->touchEnded(touchIn(target, root_, at));
    each([&](Gesture* gesture) {
        if (owner_ && owner_ != gesture) return;
        if (gesture->state_ == Gesture::State::Failed) return;
        gesture->location_ = at;
        gesture->ended(at);
    });
    forgetTouch();
}

void TouchDispatcher::cancel() {
    cancelViews();
    each([](Gesture* gesture) { gesture->cancelled(); });
    forgetTouch();
}

void TouchDispatcher::cancelViews() {
    View* target = this->target();
    if (std::exchange(viewsIn_, false) && target) target->touchCancelled();
}

void TouchDispatcher::forgetTouch() {
    target_ = nullptr;
    watchers_.clear();
    tapped_.clear();
    owner_ = nullptr;
}

View* TouchDispatcher::target() const {
    return target_ && !targetLife_.expired() && target_->isInside(root_) ? target_ : nullptr;
}

const TouchDispatcher::Watcher& TouchDispatcher::watcher(const Gesture* gesture) const {
    // Only for gestures that began() has listed for the current touch.
    return *std::ranges::find(watchers_, gesture, &Watcher::gesture);
}

bool TouchDispatcher::takeOver(Gesture* gesture) {
    if (owner_ || watcher(gesture).dragsTaken || !allows(gesture)) return false;
    // Set before the others are told, so that a gesture trying to take over from within a callback
    // is refused.
    owner_ = gesture;
    cancelViews();
    each([gesture](Gesture* other) {
        if (other != gesture) other->cancelled();
    });
    return true;
}

bool TouchDispatcher::mayTap(const TapGesture* gesture) {
    if (owner_ || watcher(gesture).tapsTaken || !allows(gesture)) return false;
    // One gesture wins for each number of taps: after one with taps_ 1, another with 1 is refused,
    // while one with 2 may still tap.
    if (std::ranges::find(tapped_, gesture->taps_) != tapped_.end()) return false;
    tapped_.push_back(gesture->taps_);
    return true;
}

bool TouchDispatcher::allows(const Gesture* gesture) const {
    if (!gesture->shouldBegin) return true;
    return gesture->shouldBegin(touchIn(gesture->view(), root_, gesture->location_));
}

void TouchDispatcher::pinched(double factor, const QPointF& center) {
    // Only the first call of a pinch chooses the gesture, which stays the same even when the
    // centre wanders over other views.
    if (!std::exchange(pinching_, true)) {
        cancelViews();
        each([](Gesture* gesture) {
            if (dynamic_cast<TapGesture*>(gesture)) gesture->cancelled();
        });
        pinch_ = pinchAt(center);
        if (pinch_) pinchLife_ = pinch_->life();
    }
    if (pinch_ && !pinchLife_.expired()) pinch_->pinched(factor, center);
}

PinchGesture* TouchDispatcher::pinchAt(const QPointF& center) const {
    for (View* view = root_->hitTest(center); view; view = view->superview()) {
        for (const auto& gesture : view->gestures()) {
            auto* pinch = dynamic_cast<PinchGesture*>(gesture.get());
            if (pinch && pinch->isEnabled()) return pinch;
        }
    }
    return nullptr;
}

void TouchDispatcher::pinchEnded() {
    pinching_ = false;
    auto* pinch = std::exchange(pinch_, nullptr);
    if (pinch && !pinchLife_.expired()) pinch->cancelled();
}

bool TouchDispatcher::wheel(const QPointF& at, const Wheel& wheel) {
    // True means used up: while blocked, the turn is swallowed and reaches no view.
    if (!block_.expired()) return true;
    for (View* view = root_->hitTest(at); view; view = view->superview()) {
        if (view->wheelTurned(wheel)) return true;
    }
    return false;
}

} // namespace ui
