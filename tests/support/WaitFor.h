#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTimer>
#include <chrono>

/// Runs the main loop until something has happened, which may be in another thread or process, or
/// until the time is over. Answers whether it has happened.
template <class Condition>
bool happensWithin(std::chrono::milliseconds time, Condition happened) {
    QTimer beat;
    beat.start(std::chrono::milliseconds(10));
    for (const QDeadlineTimer end(time); !end.hasExpired();) {
        if (happened()) return true;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return happened();
}

/// Runs the main loop for that time.
inline void runFor(std::chrono::milliseconds time) {
    happensWithin(time, [] { return false; });
}

/// Waits for what has to happen.
template <class Condition>
void waitFor(Condition happened) {
    if (!happensWithin(std::chrono::minutes(1), happened)) qFatal("waited in vain");
}
