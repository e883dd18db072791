#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QTimer>
#include <chrono>

/// Runs the main loop until something has happened, which may be in another thread or process.
template <class Condition>
void waitFor(Condition happened) {
    QTimer beat;
    beat.start(std::chrono::milliseconds(10));
    for (const QDeadlineTimer patience(std::chrono::minutes(1)); !happened();) {
        if (patience.hasExpired()) qFatal("waited in vain");
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
}
