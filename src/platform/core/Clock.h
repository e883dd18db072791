#pragma once

#include <QDateTime>
#include <chrono>
#include <functional>

#include "platform/core/Weakly.h"

namespace platform {

using namespace std::chrono_literals;

/// The time that timers, animations and countdowns run on: steady, and in tests moved by hand.
class Clock {
public:
    using duration = std::chrono::nanoseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<Clock, duration>;
    static constexpr bool is_steady = true;

    static time_point now();
    static QDateTime date(); // wall time, for what means a date
    static double unixTime();

    /// From now on time stands still until advance() moves it. For tests.
    static void hold(const QDateTime& date);
    /// Moves a held clock, running each timer at its own moment and the main loop in between.
    static void advance(duration by);
    static void release();
    static bool isHeld();
};

/// Calls a function once or again and again, until it is stopped or destroyed. May be stopped,
/// restarted or destroyed by what it calls.
class Timer {
public:
    Timer() = default;
    ~Timer() { stop(); }
    Timer(const Timer&) = delete;
    Timer& operator=(const Timer&) = delete;

    void once(Clock::duration delay, std::function<void()> function);
    void every(Clock::duration interval, std::function<void()> function);
    void stop();
    bool isRunning() const { return id_ != 0; }

private:
    quint64 id_ = 0;
};

/// Runs the function after the delay, unless the owner is gone by then.
void after(const Living* owner, Clock::duration delay, std::function<void()> function);

/// Runs the function later in the main loop, never inside the call. Safe from any thread; with an
/// owner, from the main thread only.
void later(std::function<void()> function);
void later(const Living* owner, std::function<void()> function);

/// Runs the work on the one background queue, in order, and `done` afterwards on the main thread.
void inBackground(std::function<void()> work, std::function<void()> done = {});

/// Runs the work on the queue of that name, which waits for no other. From any thread.
void onQueue(const QString& name, std::function<void()> work, std::function<void()> done = {});

/// Waits until all work outside the main thread is done; what follows from it still has to run
/// there. For tests.
void waitForBackground();

} // namespace platform
