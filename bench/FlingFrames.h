/*
 * Moves a window's content on by a fixed step, waits for each frame to be shown, and prints the
 * mean, median and 99th percentile of the processor time that a frame took.
 */
#pragma once

#include <QQuickWindow>
#include <cstdio>
#include <vector>

#include "support/Figures.h"
#include "support/WaitFor.h"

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
        // Read before the move, so that a frame swapped during moveTo counts too.
        const int before = drawn;
        const double start = processorMilliseconds();
        moveTo(offset += step);
        waitFor([&] { return drawn != before; });
        // Frames 0 to 100 only warm up, which leaves 599 costs.
        if (frame > 100) costs.push_back(processorMilliseconds() - start);
    }
    QObject::disconnect(connection);
    double sum = 0;
    for (const double cost : costs) sum += cost;
    std::printf("%-10s %5.0f points a frame: mean %.2f ms, median %.2f, 99%% %.2f\n", name, step,
                sum / double(costs.size()), median(costs), quantile(costs, 0.99));
}
