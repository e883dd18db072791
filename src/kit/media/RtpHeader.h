#pragma once

#include <cstdint>
#include <span>

inline constexpr size_t rtpHeaderSize = 12;

/// The fixed header of an RTP packet that is being made.
struct RtpHeader {
    int version = 2;
    int payloadType = 0;
    uint16_t sequence = 0;
    uint32_t timestamp = 0;
    uint32_t source = 0;
    bool marker = false;
    bool extension = false;

    /// To the front of the packet.
    void WriteTo(std::span<uint8_t> packet) const;
};
