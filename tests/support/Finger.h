#pragma once

#include <qpa/qwindowsysteminterface.h>

#include <QPointingDevice>

#include "support/Hands.h"

/// Fingers on a touch screen, as the system tells of them. In points.
namespace finger {

using namespace std::chrono_literals;
using State = QEventPoint::State;

/// The lists of web pages are windows of their own.
inline QWindow* windowAt(const QPointF& at) {
    auto* window = ui::Window::shared().quickWindow();
    for (auto* inner : window->findChildren<QWindow*>()) {
        if (inner->isVisible() && inner->geometry().contains(at.toPoint())) return inner;
    }
    return window;
}

inline void touch(State state, const QList<QPointF>& fingers) {
    using System = QWindowSystemInterface;
    static const auto* screen = [] {
        auto* device = new QPointingDevice("touch screen", 2, QInputDevice::DeviceType::TouchScreen,
                                           QPointingDevice::PointerType::Finger,
                                           QInputDevice::Capability::Position, 10, 0);
        device->setParent(QCoreApplication::instance());
        System::registerInputDevice(device);
        ui::Window::shared().quickWindow()->setPosition(200, 60); // seldom in the screen's corner
        return device;
    }();
    auto& window = ui::Window::shared();
    static qsizetype down = 0;
    static QPointer<QWindow> touched;
    if (down == 0) touched = windowAt(window.rootView()->mapToScene(fingers.first()));
    if (!touched) touched = window.quickWindow();
    QList<System::TouchPoint> points;
    for (const QPointF& at : fingers) {
        System::TouchPoint point;
        point.id = int(points.size()) + 1;
        point.state = points.size() < down ? state : State::Pressed;
        point.area.setSize({8, 8});
        point.area.moveCenter(window.quickWindow()->mapToGlobal(window.rootView()->mapToScene(at)));
        points.append(point);
    }
    down = state == State::Released ? 0 : fingers.size();
    const auto now = platform::Clock::now().time_since_epoch();
    System::handleTouchEvent<System::SynchronousDelivery>(
        touched, ulong(std::chrono::floor<std::chrono::milliseconds>(now).count()), screen, points);
}

inline void tap(const QPointF& at) {
    touch(State::Pressed, {at});
    platform::Clock::advance(50ms);
    touch(State::Released, {at});
}

inline void drag(const QPointF& from, const QPointF& to) {
    touch(State::Pressed, {from});
    for (int step = 1; step <= 20; ++step) {
        platform::Clock::advance(16ms);
        touch(State::Updated, {from + (to - from) * step / 20});
    }
    platform::Clock::advance(300ms);
    touch(State::Released, {to});
}

} // namespace finger
