/*
 * Reads bit fields and whole-byte values through one position counted in bits. Everything ends in
 * bits or bytes, which check the length; a failure moves the position to the end, so a caller can
 * read a whole record and ask failed once.
 */
#include "kit/page/swf/BitReader.h"

namespace page {

void BitReader::fail() {
    failed_ = true;
    position_ = bytes_.size() * 8;
}

uint32_t BitReader::bits(unsigned count) {
    // The position never passes the end, so this difference can't wrap.
    if (count > bytes_.size() * 8 - position_) {
        fail();
        return 0;
    }
    uint32_t value = 0;
    for (; count > 0; --count, ++position_) {
        // The highest bit of a byte comes first: from 0xB4, 10110100, bits(3) gives 101, which is
        // 5.
        value =
            value << 1 | (static_cast<uint8_t>(bytes_[position_ / 8]) >> (7 - position_ % 8) & 1);
    }
    return value;
}

int32_t BitReader::signedBits(unsigned count) {
    if (count == 0) return 0;
    // Moves the sign bit to the top and back: 110 in 3 bits gives -2. A count of 0 would shift by
    // 32, which is undefined.
    return static_cast<int32_t>(bits(count) << (32 - count)) >> (32 - count);
}

std::string_view BitReader::bytes(size_t count) {
    align();
    const std::string_view taken = bytes_.substr(position_ / 8, count);
    position_ += taken.size() * 8;
    if (taken.size() < count) fail();
    return taken;
}

std::string_view BitReader::rest() {
    align();
    return bytes(bytes_.size() - position_ / 8);
}

std::string_view BitReader::text() {
    align();
    // Without a zero, find answers npos, so bytes takes all that is left and fails.
    const std::string_view taken = bytes(bytes_.substr(position_ / 8).find('\0'));
    u8();
    return taken;
}

uint32_t BitReader::littleEndian(size_t size) {
    const std::string_view taken = bytes(size);
    if (failed_) return 0;
    uint32_t value = 0;
    for (size_t i = 0; i < size; ++i) value |= uint32_t{static_cast<uint8_t>(taken[i])} << 8 * i;
    return value;
}

Colour BitReader::colour(bool withAlpha) {
    // Braces fix the order of the reads from left to right.
    return {u8(), u8(), u8(), withAlpha ? u8() : uint8_t{255}};
}

Rect BitReader::rect() {
    align();
    const unsigned size = bits(5);
    Rect rect;
    for (float* edge : {&rect.x0, &rect.x1, &rect.y0, &rect.y1}) *edge = float(signedBits(size));
    return rect;
}

Matrix BitReader::matrix() {
    const auto pair = [this](float& first, float& second, float unit) {
        const unsigned size = bits(5);
        // Fixed point: 98304 / 65536 is 1.5.
        first = float(signedBits(size)) / unit;
        second = float(signedBits(size)) / unit;
    };
    align();
    Matrix matrix;
    if (flag()) pair(matrix.a, matrix.d, 65536);
    if (flag()) pair(matrix.b, matrix.c, 65536);
    pair(matrix.tx, matrix.ty, 1);
    return matrix;
}

ColourTransform BitReader::colourTransform(bool withAlpha) {
    align();
    const bool adds = flag();
    const bool multiplies = flag();
    const unsigned size = bits(4);
    const int channels = withAlpha ? 4 : 3;

    ColourTransform colours;
    // The factors precede the addends, though their flags come the other way round. 128 means 0.5.
    for (int i = 0; multiplies && i < channels; ++i)
        colours.multiply[i] = float(signedBits(size)) / 256;
    for (int i = 0; adds && i < channels; ++i) colours.add[i] = float(signedBits(size));
    return colours;
}

} // namespace page
