#pragma once

#include <qpa/qwindowsysteminterface.h>

#include <QPointingDevice>

#include "support/Hands.h"

/// A finger on a touch screen, as the system tells of it: unlike a mouse, or the touches that
/// hands:: makes, it isn't seen before it comes down. In points.
namespace finger {

using namespace std::chrono_literals;
using State = QEventPoint::State;

inline void touch(State state, const QPointF& at) {
    using System = QWindowSystemInterface;
    static const auto* screen = [] {
        auto* device = new QPointingDevice("touch screen", 2, QInputDevice::DeviceType::TouchScreen,
                                           QPointingDevice::PointerType::Finger,
                                           QInputDevice::Capability::Position, 10, 0);
        device->setParent(QCoreApplication::instance());
        System::registerInputDevice(device);
        return device;
    }();
    auto& window = ui::Window::shared();
    System::TouchPoint point;
    point.id = 1;
    point.state = state;
    point.pressure = state == State::Released ? 0 : 1;
    point.area.setSize({8, 8});
    point.area.moveCenter(window.quickWindow()->mapToGlobal(window.rootView()->mapToScene(at)));
    const auto now = platform::Clock::now().time_since_epoch();
    System::handleTouchEvent<System::SynchronousDelivery>(
        window.quickWindow(), ulong(std::chrono::floor<std::chrono::milliseconds>(now).count()),
        screen, {point});
}

inline void tap(const QPointF& at) {
    touch(State::Pressed, at);
    platform::Clock::advance(50ms);
    touch(State::Released, at);
}

inline void drag(const QPointF& from, const QPointF& to) {
    touch(State::Pressed, from);
    for (int step = 1; step <= 20; ++step) {
        platform::Clock::advance(16ms);
        touch(State::Updated, from + (to - from) * step / 20);
    }
    platform::Clock::advance(300ms);
    touch(State::Released, to);
}

} // namespace finger
