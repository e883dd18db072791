#pragma once

#include <QElapsedTimer>
#include <QQuickWindow>
#include <QTimer>

#include "platform/core/Signal.h"
#include "platform/view/base/Aim.h"
#include "platform/view/base/Popups.h"
#include "platform/view/base/TouchDispatcher.h"
#include "platform/view/base/View.h"

namespace ui {

/// The window of the system: scales the views to its size, prepares them for each frame, and hands
/// on what comes from mouse, touch screen, trackpad and keyboard.
class QuickWindow : public QQuickWindow {
public:
    explicit QuickWindow(const platform::Signal<>& willDraw);

    View* root() const { return root_.get(); }
    TouchDispatcher& touches() { return touches_; }
    void setPoints(const QSizeF& points);
    /// Turns all views back by so many degrees, so that one which is turned by them stands upright:
    /// nobody turns a desk's screen.
    void setUpright(double degrees);
    double upright() const { return -static_cast<QQuickItem*>(root_.get())->rotation(); }
    double pixelsPerPoint() const { return scale_ * devicePixelRatio(); }
    void prepareFrame();
    void drawAtOnce(); // the next frame is waited for, and comes out of turn

    /// A finger of our own, in points.
    void sendTouch(QEvent::Type type, const QPointF& at);
    QPointF toPoints(const QPointF& inWindow) const;
    bool turnWheel(const QPointF& at, const Wheel& wheel);
    void endPress() { press_.aim.reset(); }
    bool isSecondHalf(const QPointF& at, quint64 time) const; // of a double click

protected:
    bool event(QEvent* event) override;
    void exposeEvent(QExposeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void fit();
    void turn();
    void turnOnceLetGo();
    void layOut();
    bool isTooEarly();
    bool mouse(QMouseEvent* event);
    bool touch(QTouchEvent* event);
    bool wheel(QWheelEvent* event);
    void pinch(const QList<QPointF>& down);
    void begin(const QPointF& at, const QPointerEvent& event);
    bool hitsWhatHasComeSince(const QPointF& at, quint64 time) const;
    void move(const QPointF& at, const QPointerEvent& event);
    void takeFromItem(const QPointerEvent& event);
    bool hasForeignItem(const QPointF& at) const;

    const platform::Signal<>& willDraw_;
    std::unique_ptr<View> root_;
    TouchDispatcher touches_;
    Popups popups_{*this};
    std::optional<QSize> heldAt_; // set while maximised or minimised, with a turn to come
    double scale_ = 1;            // points to the window's own unit
    double drawnAt_ = 0;
    QElapsedTimer lastFrame_;
    QTimer nextFrame_;
    struct {
        QPointF at;
        quint64 time = 0; // in milliseconds, by the clock of the events
        std::optional<Aim> aim;
    } press_;              // the last one that counted
    bool foreign_ = false; // the touch began on an item of Qt's own, which gets it too
    int fingers_ = 0;
    QPointF last_;
    QPointF shift_; // from the middle of the fingers to where the touch is said to be
    double spread_ = 0;
};

} // namespace ui
