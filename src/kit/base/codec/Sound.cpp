/*
 * Rates sound by its peak, through a table with a step per thousand.
 */
#include "kit/base/codec/Sound.h"

#include <algorithm>
#include <cstdlib>

int speechLevel(std::span<const int16_t> samples) {
    static constexpr uint8_t byThousands[33] = {0, 1, 2, 3, 4, 4, 5, 5, 5, 5, 6, 6, 6, 6, 6, 7, 7,
                                                7, 7, 8, 8, 8, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9, 9};
    int peak = 0;
    for (const int sample : samples) peak = std::max(peak, std::abs(sample));
    // The peak of -32768 is 32768 as an int, so the index ends at 32.
    return byThousands[peak / 1000];
}
