#pragma once

#include <cstdint>
#include <span>

/// What the kits play and record is mono, 16 bits, at this rate.
inline constexpr int soundRate = 16000;

struct SoundFormat {
    int rate = soundRate;
    int channels = 1;

    bool operator==(const SoundFormat&) const = default;
};

/// From 0 to 9, by the loudest sample.
int speechLevel(std::span<const int16_t> samples);
