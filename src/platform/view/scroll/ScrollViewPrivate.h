#pragma once

#include "platform/core/Clock.h"
#include "platform/core/Weak.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/controls/Roll.h"
#include "platform/view/scroll/ScrollIndicator.h"
#include "platform/view/scroll/ScrollView.h"

namespace ui {

/// Where the content of a scroll view lies and how it moves (ScrollViewMotion.cpp).
struct ScrollView::Private {
    enum class Motion { None, Rolling, Wheeled, Animated }; // after a finger, the wheel, code
    static constexpr double animationSeconds = 0.3;

    explicit Private(ScrollView& view) : view(view) {}

    double length(Qt::Orientation direction) const; // of the view itself
    Roll::Range range(Qt::Orientation direction) const;
    bool moves(Qt::Orientation direction) const;
    QPointF cut(const QPointF& at) const;
    bool snaps() const { return paging || step > 0; }

    void moveTo(const QPointF& to);
    QPointF onPixels(const QPointF& at) const;
    void showIndicator(ScrollIndicator*& bar, Qt::Orientation direction);
    void endsMoved(bool springs);
    void updatePan();
    void zoomTo(double scale, const QPointF& around);
    void zoomTo(double scale, const QPointF& around,
                const QPointF& fixed); // the point that comes to lie at `around`

    void touched();
    void dragged(PanGesture& gesture);
    double draggedTo(Qt::Orientation direction, double raw) const;
    double grabbedAt(Qt::Orientation direction, double seen) const;
    bool wheeled(const Wheel& wheel);
    double wheeledTo(Qt::Orientation direction, double from, double by) const;

    Roll roll(Qt::Orientation direction, double from, double velocity) const;
    void letGo(const QPointF& velocity);
    void glide(Motion kind, const QPointF& to, double seconds);
    void start(Motion kind, const Roll& toX, const Roll& toY);
    double secondsUnderWay() const;
    bool rollsFast() const;
    void freeze();
    Motion halt();
    void arrive();

    ScrollView& view;
    View* content = nullptr;
    PanGesture* pan = nullptr;
    PinchGesture* pinch = nullptr;

    QPointF offset;
    QSizeF contentSize{0, 0};
    QMarginsF insets;
    QMarginsF heldOpen;
    QSizeF laidOut;
    bool paging = false;
    double step = 0;
    bool scrollable = true;
    Qt::Orientations alwaysBounces;

    bool dragging = false;
    bool held = false; // stopped by a finger that has not moved yet
    QPointF grabbed;   // where the offset would be if there were no ends

    Motion motion = Motion::None;
    Roll x = Roll::still(0);
    Roll y = Roll::still(0);
    platform::Clock::time_point began;
    platform::Timer arrival;
    platform::Living frames;
    bool telling = false; // inside didScroll()
    bool newEnds = false; // since the movement began

    bool indicators = true;
    ScrollIndicator* horizontal = nullptr;
    ScrollIndicator* vertical = nullptr;

    double smallest = 1;
    double largest = 1;
    double scale = 1;
    platform::Weak<View> zoomed;
};

} // namespace ui
