/*
 * Finds the picture size in an H.264 sequence parameter set. The size stands behind fields of
 * variable length, so ParseH264Sps has to step through each of them in order, and one field
 * misread shifts all that follow. The reader keeps only a bit position; the helpers advance it and
 * drop the values.
 */
#include "kit/base/codec/SPSParser.h"

namespace {

constexpr uint32_t macroblock = 16;
// No level of the standard has pictures with more macroblocks on one side.
constexpr uint32_t longestSide = 1055;

bool hasChromaFormat(uint32_t profile) {
    return profile == 100 || profile == 110 || profile == 122 || profile == 144;
}

// Expects the reader right behind the set's id, at chroma_format_idc, and leaves it at
// log2_max_frame_num_minus4.
void skipChromaFormat(SPSParser& reader) {
    if (reader._bs_read_ue() == 3) reader._bs_skip(1); // separate_colour_plane_flag
    reader._bs_read_ue();                              // bit_depth_luma_minus8
    reader._bs_read_ue();                              // bit_depth_chroma_minus8
    reader._bs_skip(1);                                // qpprime_y_zero_transform_bypass_flag
    if (!reader._bs_read(1)) return;                   // seq_scaling_matrix_present_flag
    for (int list = 0; list < 8; ++list)
        if (reader._bs_read(1)) reader._bs_scaling_list(list < 6 ? 16 : 64);
}

// False for an unknown type, since the length of what follows can't be told then.
bool skipPictureOrder(SPSParser& reader) {
    switch (reader._bs_read_ue()) { // pic_order_cnt_type
        case 0:
            reader._bs_read_ue();
            return true; // log2_max_pic_order_cnt_lsb_minus4
        case 1: {
            reader._bs_skip(1);   // delta_pic_order_always_zero_flag
            // This and the offsets below are signed codes, but those take the same bits as
            // unsigned ones, and the values aren't used.
            reader._bs_read_ue(); // offset_for_non_ref_pic
            reader._bs_read_ue(); // offset_for_top_to_bottom_field
            // The limit keeps a broken set, whose count may be near 2^32, from looping for
            // billions of rounds.
            const uint32_t offsets = std::min(reader._bs_read_ue(), 256u);
            for (uint32_t i = 0; i < offsets; ++i) reader._bs_read_ue();
            return true;
        }
        case 2:
            return true;
        default:
            return false;
    }
}

} // namespace

// The position moves on even behind the end, so reading a short set neither fails nor stops.
uint32_t SPSParser::_bs_read(int count) {
    uint32_t value = 0;
    for (; count > 0; --count, ++position_) {
        value <<= 1;
        const size_t byte = position_ / 8;
        if (byte < bytes_.size()) value |= bytes_[byte] >> (7 - position_ % 8) & 1;
    }
    return value;
}

uint32_t SPSParser::_bs_read_ue() {
    int zeros = 0;
    while (zeros < 32 && !_bs_read(1)) ++zeros;
    // For 00101 there are two zeros, then the bits 01: 4 - 1 + 1 = 4. With 32 zeros the shift
    // needs 64 bits.
    return static_cast<uint32_t>((uint64_t{1} << zeros) - 1 + _bs_read(zeros));
}

void SPSParser::_bs_scaling_list(int size) {
    uint32_t last = 8;
    for (int i = 0; i < size; ++i) {
        const uint32_t code = _bs_read_ue();
        // Codes 1, 2, 3, 4 mean 1, -1, 2, -2. Negative ones wrap around, which the remainder by
        // 256 puts right: 8 and code 16 give 0.
        const uint32_t delta = code % 2 ? code / 2 + 1 : 0 - code / 2;
        const uint32_t next = (last + delta) % 256;
        if (next == 0) return; // the rest repeats the last value
        last = next;
    }
}

int ParseH264Sps(SPSParser& reader, int& width, int& height) {
    // A copy looks ahead, so that without a start code nothing is consumed. An empty set reads as
    // 0 and fails here.
    if (SPSParser start = reader; start._bs_read(16) < 4 && reader._bs_read(32) != 1) return -1;
    // The low five bits are the type of the unit: 0x67 gives 7, a sequence parameter set.
    if ((reader._bs_read(8) & 0x1F) != 7) return -2;

    const uint32_t profile = reader._bs_read(8);
    reader._bs_skip(16); // constraint flags, level
    const auto id = static_cast<int>(reader._bs_read_ue());
    if (hasChromaFormat(profile)) skipChromaFormat(reader);
    reader._bs_read_ue(); // log2_max_frame_num_minus4
    if (!skipPictureOrder(reader)) return -1;
    reader._bs_read_ue(); // max_num_ref_frames
    reader._bs_skip(1);   // gaps_in_frame_num_value_allowed_flag

    const uint32_t columns = reader._bs_read_ue(); // both less one
    const uint32_t rows = reader._bs_read_ue();
    // Also catches a set that ends early, as its numbers come out huge. The test stands before the
    // assignments, so the caller's size survives a failure.
    if (columns >= longestSide || rows >= longestSide) return -1;
    // 119 gives 120 * 16 = 1920, and 67 rows give 1088, not 1080, as cropping isn't applied.
    width = static_cast<int>((columns + 1) * macroblock);
    height = static_cast<int>((rows + 1) * macroblock);
    return id;
}
