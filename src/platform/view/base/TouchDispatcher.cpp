/*
 * Follows one touch from press to release and shares it between a view and the gestures around it.
 * began() finds the view by hit test and collects the enabled gestures from there outwards in
 * watchers_; moved() and ended() first drop what is lost, then tell those that still follow. A
 * gesture that wins through takeOver() becomes owner_, and the view and the other gestures are
 * cancelled. Pinches and wheel turns look for their own receivers under the pointer.
 */
#include "platform/view/base/TouchDispatcher.h"

#include <algorithm>
#include <utility>

#include "platform/view/base/Gesture.h"

namespace ui {
namespace {

Touch touchIn(const View* view, const View* root, const QPointF& at) {
    return {root->convertTo(view, at), at};
}

} // namespace

/// Whoever is called may remove gestures and views.
template <class Call>
void TouchDispatcher::each(Call call) {
    // Walks a copy, because a call may change or clear watchers_. The life is checked before the
    // pointer is used, as an earlier call may have destroyed a later gesture; a removed one has no
    // view_.
    for (const auto& watcher : std::vector(watchers_)) {
        if (!watcher.life.expired() && watcher.gesture->view_) call(watcher.gesture);
    }
}

void TouchDispatcher::began(const QPointF& at, bool isFinger) {
    cancel();
    if (isBlocked()) return;
    View* target = root_->hitTest(at);
    if (!target) return;
    target_ = target;
    isFinger_ = isFinger;
    bool tapsTaken = false;
    bool dragsTaken = false;
    for (View* view = target; view; view = view->superview()) {
        for (const auto& gesture : view->gestures()) {
            if (!gesture->enabled_) continue;
            watchers_.push_back({gesture.get(), gesture->life(), tapsTaken, dragsTaken});
        }
        // Set only after the view's own gestures were added, so these are not barred by their own
        // view, just those of the views around it.
        tapsTaken |= view->takesTaps();
        dragsTaken |= view->takesDrags();
    }
    // Stable, so that inner gestures still come before outer ones within each of the two groups.
    std::stable_partition(watchers_.begin(), watchers_.end(),
                          [](const Watcher& watcher) { return watcher.gesture->goesFirst(); });
    each([&](Gesture* gesture) {
        gesture->touches_ = this;
        gesture->location_ = at;
        gesture->began(at);
    });
    target->touchBegan(touchIn(target, root_, at));
}

std::shared_ptr<void> TouchDispatcher::block() {
    // All holders share one token, and the block ends when the last of them lets go.
    auto block = block_.lock();
    if (!block) block_ = block = std::make_shared<char>();
    return block;
}

void TouchDispatcher::moved(const QPointF& at) {
    dropLost();
    each([&](Gesture* gesture) {
        if (!follows(gesture)) return;
        gesture->location_ = at;
        gesture->moved(at);
    });
    if (View* target = target_.get()) target->touchMoved(touchIn(target, root_, at));
}

void TouchDispatcher::ended(const QPointF& at) {
    dropLost();
    if (target_ && !target_->isVisible()) cancelViews();
    // target_ is emptied before the call, so a cancel() from inside it doesn't reach the view
    // again.
    if (View* target = std::exchange(target_, {}).get()) {
        target->touchEnded(touchIn(target, root_, at));
    }
    each([&](Gesture* gesture) {
        if (!follows(gesture)) return;
        gesture->location_ = at;
        gesture->ended(at);
    });
    forgetTouch();
}

bool TouchDispatcher::follows(const Gesture* gesture) const {
    return owner_ ? owner_ == gesture : gesture->state_ != Gesture::State::Failed;
}

/// The touch is over for what has left the window or was switched off meanwhile, and for a view
/// whose screen has begun to make way for another.
void TouchDispatcher::dropLost() {
    if (target_ && (!target_->isInside(root_) || isBlocked())) cancelViews();
    each([this](Gesture* gesture) {
        if (gesture->enabled_ && gesture->view_->isInside(root_)) return;
        std::erase_if(watchers_, [gesture](const auto& each) { return each.gesture == gesture; });
        gesture->cancelled();
    });
}

void TouchDispatcher::cancel() {
    cancelViews();
    each([](Gesture* gesture) { gesture->cancelled(); });
    forgetTouch();
}

void TouchDispatcher::cancelViews() {
    if (View* target = std::exchange(target_, {}).get()) target->touchCancelled();
}

void TouchDispatcher::forgetTouch() {
    watchers_.clear();
    tapped_.clear();
    owner_ = nullptr;
}

const TouchDispatcher::Watcher* TouchDispatcher::watcher(const Gesture* gesture) const {
    const auto found = std::ranges::find(watchers_, gesture, &Watcher::gesture);
    return found == watchers_.end() ? nullptr : &*found;
}

bool TouchDispatcher::takeOver(Gesture* gesture) {
    const Watcher* watching = watcher(gesture);
    if (!watching || watching->dragsTaken || !allows(gesture)) return false;
    // Set first: allows() refuses everyone while there is an owner, so nothing that is cancelled
    // below can take the touch in turn.
    owner_ = gesture;
    cancelViews();
    each([gesture](Gesture* other) {
        if (other != gesture) other->cancelled();
    });
    return true;
}

bool TouchDispatcher::mayTap(const TapGesture* gesture) {
    const Watcher* watching = watcher(gesture);
    if (!watching || watching->tapsTaken || !allows(gesture)) return false;
    // Each number of taps is answered once per touch: of two gestures with taps_ 1 the first to
    // ask gets it, while one with taps_ 2 may still follow.
    if (std::ranges::find(tapped_, gesture->taps_) != tapped_.end()) return false;
    tapped_.push_back(gesture->taps_);
    return true;
}

bool TouchDispatcher::allows(const Gesture* gesture) const {
    const View* view = gesture->view_;
    if (owner_ || !gesture->enabled_ || !view || !view->isInside(root_) || !view->isVisible()) {
        return false;
    }
    return !gesture->shouldBegin || gesture->shouldBegin(touchIn(view, root_, gesture->location_));
}

void TouchDispatcher::pinched(double factor, const QPointF& center) {
    // The first call of a pinch settles who gets it, by the centre at that moment, and pinch_ is
    // not chosen again until pinchEnded(). Tap gestures end here, others are left as they are.
    if (!pinching_) {
        pinching_ = true;
        cancelViews();
        each([](Gesture* gesture) {
            if (dynamic_cast<TapGesture*>(gesture)) gesture->cancelled();
        });
        pinch_ = pinchAt(center);
    }
    if (pinch_) pinch_->pinched(factor, center);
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
    if (auto* pinch = std::exchange(pinch_, {}).get()) pinch->cancelled();
}

bool TouchDispatcher::wheel(const QPointF& at, const Wheel& wheel) {
    // Reported as taken though no view sees it: false would mean that nobody wanted it.
    if (isBlocked()) return true;
    for (View* view = root_->hitTest(at); view; view = view->superview()) {
        if (view->wheelTurned(wheel)) return true;
    }
    return false;
}

} // namespace ui
