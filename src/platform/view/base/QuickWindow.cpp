#include "platform/view/base/QuickWindow.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QLineF>
#include <QMouseEvent>
#include <QNativeGestureEvent>
#include <QScreen>
#include <QStyleHints>
#include <QTouchEvent>
#include <QWheelEvent>
#include <cmath>

#include "platform/view/base/Animator.h"
#include "platform/view/text/InputPanel.h"
#include "platform/view/text/TextInput.h"

namespace ui {
namespace {

constexpr double pointsPerWheelStep = 60;
constexpr double doubleClickReach = 20; // points between its two halves

QPointF middle(const QList<QPointF>& points) {
    QPointF sum;
    for (const auto& point : points) sum += point;
    return sum / double(points.size());
}

/// How far a key moves the content, in a window of that height.
QPointF scrolledBy(int key, double height) {
    const double page = height * 0.6; // what is left between the bars, less a row
    switch (key) {
        case Qt::Key_Up:
            return {0, pointsPerWheelStep};
        case Qt::Key_Down:
            return {0, -pointsPerWheelStep};
        case Qt::Key_Left:
            return {pointsPerWheelStep, 0};
        case Qt::Key_Right:
            return {-pointsPerWheelStep, 0};
        case Qt::Key_PageUp:
            return {0, page};
        case Qt::Key_PageDown:
            return {0, -page};
        default:
            return {};
    }
}

bool leavesField(int key) {
    return key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Return ||
           key == Qt::Key_Enter;
}

} // namespace

QuickWindow::QuickWindow(const platform::Signal<>& willDraw)
    : willDraw_(willDraw), root_(std::make_unique<View>()), touches_(root_.get()) {
    root_->setParentItem(contentItem());
    root_->setTransformOrigin(QQuickItem::TopLeft);
    root_->setClips(true);
    setColor(Qt::white);
    // Qt would let every frame wait for 5 ms; isTooEarly() keeps them apart.
    if (QGuiApplication::platformName() == "xcb") qputenv("QT_QPA_UPDATE_IDLE_TIME", "0");
    connect(this, &QWindow::windowStateChanged, this, &QuickWindow::turnOnceLetGo);
    nextFrame_.setSingleShot(true);
    nextFrame_.setTimerType(Qt::PreciseTimer);
    connect(&nextFrame_, &QTimer::timeout, this, [this] {
        QEvent request(QEvent::UpdateRequest);
        QCoreApplication::sendEvent(this, &request);
    });
}

void QuickWindow::setPoints(const QSizeF& points) {
    root_->setSize(points);
    fit();
}

void QuickWindow::setUpright(double degrees) {
    const bool changes = (degrees != 0) != (upright() != 0);
    static_cast<QQuickItem*>(root_.get())->setRotation(-degrees);
    if (changes && windowStates() == Qt::WindowNoState) {
        turn();
    } else if (changes) {
        // A minimised window comes back with its old size, any other one gets a new one.
        const QSize held = windowStates() == Qt::WindowMinimized ? QSize() : size();
        heldAt_ = heldAt_ ? std::nullopt : std::optional(held);
    }
    fit();
}

void QuickWindow::turn() {
    if ((width() > height()) == (upright() != 0)) return;
    const QSize turned = size().transposed();
    setMinimumSize(minimumSize().transposed());
    resize(turned);
}

/// The desktop tells the size and the state one after the other, in any order.
void QuickWindow::turnOnceLetGo() {
    if (!heldAt_ || windowStates() != Qt::WindowNoState || size() == heldAt_) return;
    heldAt_.reset();
    turn();
}

void QuickWindow::resizeEvent(QResizeEvent* event) {
    QQuickWindow::resizeEvent(event);
    turnOnceLetGo();
    fit();
}

/// Makes the views as large as the window allows, in its middle.
void QuickWindow::fit() {
    const QRectF points = QTransform().rotate(-upright()).mapRect(root_->bounds());
    if (points.isEmpty() || size().isEmpty()) return;
    scale_ = std::min(width() / points.width(), height() / points.height());
    const QPointF corner(std::round((width() - points.width() * scale_) / 2),
                         std::round((height() - points.height() * scale_) / 2));
    QQuickItem* item = root_.get();
    item->setScale(scale_);
    item->setPosition(corner - points.topLeft() * scale_);
}

void QuickWindow::prepareFrame() {
    willDraw_();
    Animator::shared().step();
    if (pixelsPerPoint() != drawnAt_) root_->redrawAll();
    drawnAt_ = pixelsPerPoint();
    layOut();
    root_->drawIfNeeded(drawnAt_);
}

/// A layout pass may ask for another one. What isn't settled after four waits for the next frame.
void QuickWindow::layOut() {
    for (int pass = 0; pass < 4 && root_->needsLayoutPass(); ++pass) root_->layoutIfNeeded();
}

/// Where nothing waits for the screen (no graphics card), frames would follow each other as fast as
/// the processor allows.
bool QuickWindow::isTooEarly() {
    const double interval = 1000 / std::max(30.0, screen()->refreshRate());
    const double passed = lastFrame_.isValid() ? double(lastFrame_.nsecsElapsed()) / 1e6 : interval;
    if (passed < interval * 0.7) {
        if (!nextFrame_.isActive()) nextFrame_.start(int(interval - passed));
        return true;
    }
    nextFrame_.stop();
    lastFrame_.start();
    return false;
}

void QuickWindow::drawAtOnce() {
    lastFrame_.invalidate();
    nextFrame_.start(0);
}

void QuickWindow::exposeEvent(QExposeEvent* event) {
    if (isExposed()) prepareFrame();
    QQuickWindow::exposeEvent(event);
}

/// Keys that no text entry or web page takes work as the wheel does in the middle of the window.
void QuickWindow::keyPressEvent(QKeyEvent* event) {
    auto& panel = InputPanel::shared();
    if (leavesField(event->key())) panel.settle();
    event->ignore(); // stays so while nothing has the focus
    QQuickWindow::keyPressEvent(event);
    if (event->isAccepted()) return;
    if (event->key() == Qt::Key_Escape) return panel.dismiss();
    const QPointF delta = scrolledBy(event->key(), root_->height());
    if (!delta.isNull() && !panel.input()) turnWheel(root_->bounds().center(), {delta, false});
}

bool QuickWindow::event(QEvent* event) {
    switch (event->type()) {
        case QEvent::UpdateRequest: {
            if (isTooEarly()) return true;
            prepareFrame();
            const bool result = QQuickWindow::event(event);
            if (Animator::shared().isRunning()) update();
            return result;
        }
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::MouseButtonRelease:
            return mouse(static_cast<QMouseEvent*>(event));
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
        case QEvent::TouchCancel:
            return touch(static_cast<QTouchEvent*>(event));
        case QEvent::Wheel:
            return wheel(static_cast<QWheelEvent*>(event));
        case QEvent::NativeGesture: {
            auto* gesture = static_cast<QNativeGestureEvent*>(event);
            if (gesture->gestureType() == Qt::ZoomNativeGesture) {
                touches_.pinched(1 + gesture->value(), toPoints(gesture->position()));
            } else if (gesture->gestureType() == Qt::EndNativeGesture) {
                touches_.pinchEnded();
            }
            return true;
        }
        case QEvent::ChildAdded:
            popups_.watch(static_cast<QChildEvent*>(event)->child());
            return QQuickWindow::event(event);
        case QEvent::FocusAboutToChange:
            InputPanel::shared().settle();
            return QQuickWindow::event(event);
        default:
            return QQuickWindow::event(event);
    }
}

QPointF QuickWindow::toPoints(const QPointF& inWindow) const {
    return root_->mapFromScene(inWindow);
}

void QuickWindow::sendTouch(QEvent::Type type, const QPointF& at) {
    const QPointF inWindow = root_->mapToScene(at);
    const auto button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
    const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
    QMouseEvent event(type, inWindow, inWindow, mapToGlobal(inWindow), button, buttons,
                      Qt::NoModifier);
    event.setTimestamp(
        std::chrono::floor<std::chrono::milliseconds>(platform::Clock::now().time_since_epoch())
            .count());
    QCoreApplication::sendEvent(this, &event);
}

/// Items that are no views (text entry, web pages) take events of their own, where no view covers
/// them.
bool QuickWindow::hasForeignItem(const QPointF& at) const {
    const View* hit = root_->hitTest(at);
    if (!hit) return false;
    const QPointF inView = root_->convertTo(hit, at);
    for (const QQuickItem* item : hit->childItems()) {
        if (!item->isVisible() || dynamic_cast<const View*>(item)) continue;
        if (item->contains(item->mapFromItem(hit, inView))) return true;
    }
    return false;
}

bool QuickWindow::isSecondHalf(const QPointF& at, quint64 time) const {
    const auto interval = quint64(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    return time - press_.time < interval && QLineF(press_.at, at).length() < doubleClickReach;
}

/// The second half of a double click isn't meant for what the first one has brought under the
/// pointer: nobody has seen that yet.
bool QuickWindow::hitsWhatHasComeSince(const QPointF& at, quint64 time) const {
    return isSecondHalf(at, time) &&
           !(press_.aim && Aim(root_.get(), press_.at).isSameAs(*press_.aim));
}

void QuickWindow::begin(const QPointF& at, const QPointerEvent& event) {
    const quint64 time = event.timestamp();
    layOut(); // a finger may be faster than the next frame
    foreign_ = false;
    if (hitsWhatHasComeSince(at, time)) {
        press_.time = time; // a third quick click belongs to it as well
        return;
    }
    auto& panel = InputPanel::shared();
    if (panel.input() && root_->hitTest(at) != panel.input()) panel.settle();
    foreign_ = hasForeignItem(at);
    if (!foreign_) popups_.close(); // a web page itself closes its own
    touches_.began(at, event.type() == QEvent::TouchBegin);
    // Only now, as a finger that stops a list means what lies there then.
    if (!touches_.isBlocked()) press_ = {at, time, Aim(root_.get(), at)};
}

void QuickWindow::move(const QPointF& at, const QPointerEvent& event) {
    touches_.moved(at);
    if (!touches_.isTaken()) return;
    press_ = {}; // a drag is no half of a double click
    if (foreign_) takeFromItem(event);
}

/// What holds the mouse in a web page is built without type information, which the sanitiser would
/// take for a broken object.
__attribute__((no_sanitize("vptr"))) void QuickWindow::takeFromItem(const QPointerEvent& event) {
    if (event.type() == QEvent::MouseMove) {
        if (QQuickItem* grabber = mouseGrabberItem()) grabber->ungrabMouse();
        return;
    }
    foreign_ = false;
    QTouchEvent cancel(QEvent::TouchCancel, event.pointingDevice(), event.modifiers(),
                       event.points());
    QQuickWindow::event(&cancel);
}

bool QuickWindow::mouse(QMouseEvent* event) {
    const QPointF at = toPoints(event->position());
    const bool left = event->button() == Qt::LeftButton;
    if (event->type() == QEvent::MouseButtonPress && left) {
        begin(at, *event);
    } else if (event->type() == QEvent::MouseMove && (event->buttons() & Qt::LeftButton)) {
        move(at, *event);
    } else if (event->type() == QEvent::MouseButtonRelease && left) {
        touches_.ended(at);
    } else if (event->type() == QEvent::MouseButtonPress) {
        foreign_ = hasForeignItem(at);
    } else if (event->buttons() == Qt::NoButton) {
        return QQuickWindow::event(event); // gives the pointer its shape
    }
    event->accept();
    return foreign_ ? QQuickWindow::event(event) : true;
}

bool QuickWindow::touch(QTouchEvent* event) {
    QList<QPointF> down;
    for (const auto& point : event->points()) {
        if (point.state() != QEventPoint::Released) down.append(toPoints(point.position()));
    }
    if (event->type() == QEvent::TouchCancel) down.clear();
    const int before = std::exchange(fingers_, int(down.size()));
    event->accept();
    if (before == 0 && !down.isEmpty()) {
        shift_ = {};
        last_ = middle(down);
        begin(last_, *event);
    } else if (!down.isEmpty()) {
        // Where fingers come or go the touch goes on from where it was.
        if (before != fingers_) shift_ = last_ - middle(down);
        last_ = middle(down) + shift_;
        move(last_, *event);
    }
    if (foreign_) QQuickWindow::event(event);
    // Only now, as a line that gets the focus moves away under the finger.
    if (event->type() == QEvent::TouchCancel) touches_.cancel();
    else if (down.isEmpty()) touches_.ended(last_);
    pinch(down);
    return true;
}

void QuickWindow::pinch(const QList<QPointF>& down) {
    const double before =
        std::exchange(spread_, down.size() < 2 ? 0 : QLineF(down[0], down[1]).length());
    if (before > 0 && spread_ > 0) touches_.pinched(spread_ / before, middle(down));
    if (before > 0 && spread_ == 0) touches_.pinchEnded();
}

bool QuickWindow::wheel(QWheelEvent* event) {
    // A web page's list that is at its end passes the wheel on. The engine would close the list, as
    // if somebody had scrolled the page.
    if (!event->spontaneous() && popups_.areOpen()) return true;
    const QPointF at = toPoints(event->position());
    if (hasForeignItem(at) && QQuickWindow::event(event) && event->isAccepted()) return true;
    event->accept();
    if (event->modifiers() & Qt::ControlModifier) {
        touches_.pinched(std::pow(1.2, event->angleDelta().y() / 120.0), at);
        touches_.pinchEnded();
        return true;
    }
    const bool precise = !event->pixelDelta().isNull();
    const QPointF delta = precise ? QPointF(event->pixelDelta()) / scale_
                                  : QPointF(event->angleDelta()) / 120 * pointsPerWheelStep;
    return turnWheel(at, {delta, precise});
}

/// Who has scrolled between two clicks means what she sees then.
bool QuickWindow::turnWheel(const QPointF& at, const Wheel& wheel) {
    press_ = {};
    return touches_.wheel(at, wheel);
}

} // namespace ui
