#pragma once

#include <string_view>

#include "kit/page/Canvas.h"

namespace page {

/// Reads the values of the SWF format. Past the end it has failed and reads zeros. Whole bytes
/// start at the next byte boundary.
class BitReader {
public:
    explicit BitReader(std::string_view bytes) : bytes_(bytes) {}

    bool failed() const { return failed_; }
    void fail();

    uint32_t bits(unsigned count); // up to 32
    int32_t signedBits(unsigned count);
    bool flag() { return bits(1) != 0; }
    void align() { position_ = (position_ + 7) / 8 * 8; }

    uint8_t u8() { return static_cast<uint8_t>(littleEndian(1)); }
    uint16_t u16() { return static_cast<uint16_t>(littleEndian(2)); }
    int16_t s16() { return static_cast<int16_t>(littleEndian(2)); }
    uint32_t u32() { return littleEndian(4); }
    /// As many of them as there are.
    std::string_view bytes(size_t count);
    std::string_view rest();
    std::string_view text(); // ends with a zero

    Colour colour(bool withAlpha);
    Rect rect();
    Matrix matrix();
    ColourTransform colourTransform(bool withAlpha);

private:
    uint32_t littleEndian(size_t size);

    std::string_view bytes_;
    size_t position_ = 0; // in bits
    bool failed_ = false;
};

} // namespace page
