#pragma once

#include <algorithm>
#include <ctime>
#include <vector>

/// What this program has taken of the processor until now, with all its threads.
inline double processorMilliseconds() { return 1000.0 * double(std::clock()) / CLOCKS_PER_SEC; }

/// The value that this part of them reaches at the most.
inline double quantile(std::vector<double> values, double part) {
    std::ranges::sort(values);
    return values.empty() ? 0 : values[size_t(part * double(values.size() - 1))];
}
inline double median(std::vector<double> values) { return quantile(std::move(values), 0.5); }
