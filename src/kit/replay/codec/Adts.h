#pragma once

#include <array>
#include <optional>
#include <vector>

#include "kit/base/core/Bytes.h"

// AAC frames that each carry a header (ISO/IEC 13818-7).

/// Nothing for a configuration of an unknown length, or a frame that no header can announce.
std::optional<std::array<uint8_t, 7>> BuildAdtsHeader(Bytes configuration, size_t frameSize);

/// The whole frames, with their headers.
std::vector<Bytes> SplitAdtsFrames(Bytes payload);

/// 0 when the header doesn't say.
uint32_t AdtsSampleRate(Bytes frame);
inline constexpr uint32_t aacFrameSamples = 1024;
