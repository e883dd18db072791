/*
 * Defines the message that tells a receiver the picture's size, rate and codec record.
 */
#pragma once

#include <cstdint>
#include <string>

/// The bytes of a VIDEO_PARAMETER_SETS packet. The frames are RTP packets.
struct VideoParameterSets {
    uint16_t width = 0;
    uint16_t height = 0;
    // The rate has the low 12 bits and the level the upper 4: rate 25 at level 2 is 0x2019.
    uint16_t rateAndLevel = 0;
    std::string record;

    int GetFrameRate() const { return rateAndLevel & 0xFFF; }
    int GetSendLevel() const { return rateAndLevel >> 12; }
    void SetRateAndLevel(int frameRate, int sendLevel) {
        rateAndLevel = static_cast<uint16_t>((frameRate & 0xFFF) | sendLevel << 12);
    }

    static void fields(auto& m, auto&& io) { io(m.width, m.height, m.rateAndLevel, m.record); }
};

inline constexpr int videoPayloadType = 98;
