#pragma once

#include <cstdint>
#include <span>

/// Reads a sequence parameter set bit by bit. Bits behind the end are 0, of which _bs_read_ue makes
/// the largest number.
class SPSParser {
public:
    explicit SPSParser(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    uint32_t _bs_read(int count); // up to 32 bits
    void _bs_skip(int count) { position_ += static_cast<size_t>(count); }
    uint32_t _bs_read_ue();
    void _bs_scaling_list(int size);

private:
    std::span<const uint8_t> bytes_;
    size_t position_ = 0; // in bits
};

/// Reads the picture size, in whole macroblocks, from a sequence parameter set with or without a
/// start code of four bytes. Gives the id of the set, or a negative number, with the size left as
/// it was, when this isn't one.
int ParseH264Sps(SPSParser& reader, int& width, int& height);
