#include "kit/facade-base/Heartbeat.h"

#include <QCoreApplication>

#include "kit/base/thread/CThreadManager.h"

namespace {

void shutDownKits() {
    Heartbeat::kitsWillShutDown()();
    CThreadManager::Shutdown();
}

} // namespace

void Heartbeat::start(platform::Clock::duration interval, std::function<void()> beat) {
    static bool endsWithApplication = false;
    if (!std::exchange(endsWithApplication, true)) qAddPostRoutine(shutDownKits);
    if (!isBeating()) timer_.every(interval, std::move(beat));
}

platform::Signal<>& Heartbeat::kitsWillShutDown() {
    static platform::Signal<> signal;
    return signal;
}
