#pragma once

#include <QPointF>
#include <memory>
#include <vector>

#include "platform/core/Weak.h"
#include "platform/view/base/View.h"

namespace ui {

class Gesture;
class PinchGesture;
class TapGesture;

/// Brings what a finger, a mouse or a wheel does to the views and gestures that it concerns. One
/// finger presses at a time, so no two controls can be held together; a second one pinches.
class TouchDispatcher {
public:
    explicit TouchDispatcher(View* root) : root_(root) {}

    void began(const QPointF& at, bool isFinger);
    void moved(const QPointF& at);
    void ended(const QPointF& at);
    void cancel();

    void pinched(double factor, const QPointF& center); // from two fingers that are down
    void pinchEnded();
    bool wheel(const QPointF& at, const Wheel& wheel); // false: nobody took it

    /// No touches for views while somebody holds the result: screens change places.
    std::shared_ptr<void> block();
    bool isBlocked() const { return !block_.expired(); }

    bool isFinger() const { return isFinger_; } // on a touch screen, no mouse

    bool isDown() const { return target_ || owner_; } // somebody follows a touch
    /// The touch belongs to a gesture now, and to no view.
    bool isTaken() const { return owner_ != nullptr; }

private:
    friend class Gesture;
    friend class TapGesture;
    struct Watcher {
        Gesture* gesture;
        platform::Life life;
        bool tapsTaken;  // a view further inside wants the taps
        bool dragsTaken; // a view further inside wants the drags
    };
    bool takeOver(Gesture* gesture);
    bool mayTap(const TapGesture* gesture);
    bool allows(const Gesture* gesture) const;
    PinchGesture* pinchAt(const QPointF& center) const;
    const Watcher* watcher(const Gesture* gesture) const;
    bool follows(const Gesture* gesture) const;
    void dropLost();
    void cancelViews();
    void forgetTouch();
    template <class Call>
    void each(Call call);

    View* root_;
    platform::Weak<View> target_; // where the touch began, as long as views get it
    std::vector<Watcher> watchers_;
    bool isFinger_ = false;
    const Gesture* owner_ = nullptr; // only compared
    std::vector<int> tapped_;        // numbers of taps that some gesture has answered
    platform::Weak<PinchGesture> pinch_;
    bool pinching_ = false;
    std::weak_ptr<void> block_;
};

} // namespace ui
