#pragma once

#include <QQuickWindow>
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

#include "support/WaitFor.h"

inline double cpuMilliseconds() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

/// Moves on by as much as a fast flick does, frame by frame.
template <class MoveTo>
void measure(const char* name, QQuickWindow* window, double step, MoveTo moveTo) {
    constexpr int frames = 700;
    int drawn = 0;
    const auto connection =
        QObject::connect(window, &QQuickWindow::frameSwapped, window, [&] { ++drawn; });
    std::vector<double> costs;
    double offset = 0;
    for (int frame = 0; frame < frames; ++frame) {
        const int before = drawn;
        const double start = cpuMilliseconds();
        moveTo(offset += step);
        waitFor([&] { return drawn != before; });
        if (frame > 100) costs.push_back(cpuMilliseconds() - start);
    }
    QObject::disconnect(connection);
    std::sort(costs.begin(), costs.end());
    double sum = 0;
    for (const double cost : costs) sum += cost;
    std::printf("%-10s %5.0f points a frame: mean %.2f ms, median %.2f, 99%% %.2f\n", name, step,
                sum / double(costs.size()), costs[costs.size() / 2],
                costs[costs.size() * 99 / 100]);
}
