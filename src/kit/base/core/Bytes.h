#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// Files and messages are kept as strings; formats and codecs read them as numbers.
using Bytes = std::span<const uint8_t>;

inline Bytes asBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

inline std::string_view asText(Bytes bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// The number in up to four bytes, the highest first.
inline uint32_t bigEndian(Bytes bytes) {
    uint32_t value = 0;
    for (const uint8_t byte : bytes) value = value << 8 | byte;
    return value;
}
