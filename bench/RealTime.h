#pragma once

#include <malloc.h>
#include <unistd.h>

#include <QEventLoop>
#include <QQuickWindow>
#include <QTimer>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <fstream>

#include "platform/view/base/Window.h"

/// Lets the main loop run.
inline void run(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

/// The milliseconds of processor time that a process takes in a second, measured for that long.
inline double costOfASecond(qint64 process, std::chrono::seconds length) {
    const auto used = [process] {
        clockid_t clock{};
        timespec time{};
        if (clock_getcpuclockid(pid_t(process), &clock) != 0 || clock_gettime(clock, &time) != 0)
            qFatal("it has ended");
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    };
    const double before = used();
    run(length);
    return (used() - before) / double(length.count());
}

/// What a process takes in twenty seconds, after four in which it may start.
inline double percentOfACore(qint64 process) {
    run(std::chrono::seconds(4));
    return costOfASecond(process, std::chrono::seconds(20)) / 10;
}

/// The same for this program, whose window must show a film meanwhile: a still one costs nothing.
inline double ownPercentOfACore() {
    int frames = 0;
    const QObject listener;
    QObject::connect(ui::Window::shared().quickWindow(), &QQuickWindow::frameSwapped, &listener,
                     [&] { ++frames; });
    const double percent = percentOfACore(getpid());
    if (frames < 90) qFatal("nothing plays: %d frames", frames); // the teacher sends five a second
    return percent;
}

inline void printMemory(int round) {
    double pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    const auto heap = mallinfo2();
    std::printf("after %3d: %.1f MB resident, %.1f MB allocated\n", round,
                resident * getpagesize() / (1 << 20),
                double(heap.uordblks + heap.hblkhd) / (1 << 20));
}
