#pragma once

#include <QPointF>
#include <functional>

#include "platform/core/Clock.h"
#include "platform/view/base/View.h"

namespace ui {

class TouchDispatcher;

/// Watches the touches of a view and those below it. One that takes the touch over (a pan that has
/// begun) cancels it for the views and all other gestures; the innermost that wants it gets it. A
/// tap on a screen leaves the taps on its buttons to them.
class Gesture : public platform::Living {
public:
    enum class State { Possible, Began, Changed, Ended, Cancelled, Failed };

    virtual ~Gesture() = default;

    State state() const { return state_; }
    QPointF location(const View* in) const; // null: the window
    void setEnabled(bool enabled) { enabled_ = enabled; }
    bool isEnabled() const { return enabled_; }
    /// Asked when it is about to begin, with where the finger is now. None: always.
    std::function<bool(const Touch&)> shouldBegin;

protected:
    friend class TouchDispatcher;
    friend class View;
    virtual void began(const QPointF& at) = 0;
    virtual void moved(const QPointF& at) = 0;
    virtual void ended(const QPointF& at) = 0;
    virtual void cancelled() = 0;
    virtual bool goesFirst() const { return false; } // before those further inside
    bool takeOver();                                 // false: the touch is somebody else's
    bool isUnderWay() const { return state_ == State::Began || state_ == State::Changed; }

    View* view_ = nullptr;
    TouchDispatcher* touches_ = nullptr;
    QPointF location_; // in the window
    State state_ = State::Possible;
    bool enabled_ = true;
};

class TapGesture : public Gesture {
public:
    explicit TapGesture(std::function<void()> action, int taps = 1);

protected:
    void began(const QPointF& at) override;
    void moved(const QPointF& at) override;
    void ended(const QPointF& at) override;
    void cancelled() override;

private:
    friend class TouchDispatcher;
    std::function<void()> action_;
    int taps_;
    int counted_ = 0;
    QPointF start_;
    platform::Clock::time_point last_{};
};

/// Runs its action when the finger has left its place, at each move, and at the end. Directions and
/// ways are those of its view, however that is turned or zoomed.
class PanGesture : public Gesture {
public:
    enum class Direction { Any, Horizontal, Vertical };
    explicit PanGesture(std::function<void(PanGesture&)> action,
                        Direction direction = Direction::Any);
    void setDirection(Direction direction) { direction_ = direction; }

    QPointF translation() const { return inView(location_ - start_); }
    void setTranslation(const QPointF& translation) { start_ = location_ - inWindow(translation); }
    QPointF velocity() const { return inView(velocity_); } // points a second

protected:
    void began(const QPointF& at) override;
    void moved(const QPointF& at) override;
    void ended(const QPointF& at) override;
    void cancelled() override;

private:
    QPointF inView(const QPointF& way) const;
    QPointF inWindow(const QPointF& way) const;
    void follow(const QPointF& at);
    void tell(State state);
    std::function<void(PanGesture&)> action_;
    Direction direction_;
    QPointF start_;
    QPointF previous_;
    QPointF velocity_;
    platform::Clock::time_point last_{};
};

/// Two fingers that move apart or together, or the wheel with the Control key.
class PinchGesture : public Gesture {
public:
    explicit PinchGesture(std::function<void(PinchGesture&)> action);

    double scale() const { return scale_; } // since it began, or since setScale()
    void setScale(double scale) { scale_ = scale; }

protected:
    void began(const QPointF& at) override;
    void moved(const QPointF& at) override;
    void ended(const QPointF& at) override;
    void cancelled() override;

private:
    friend class TouchDispatcher;
    void pinched(double factor, const QPointF& center);
    void tell(State state);
    std::function<void(PinchGesture&)> action_;
    double scale_ = 1;
};

} // namespace ui
