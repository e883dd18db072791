/*
 * Turns H.264 units with a length in front into units with a start code in front, and builds the
 * configuration record that holds the parameter sets. ConvertToStartCodes looks at what is left
 * before each unit, since a record may stand among the units, and takeUnit then cuts one unit off
 * the front.
 */
#include "kit/base/codec/AvcFormat.h"

#include "kit/base/core/Bytes.h"

namespace {

bool startsWithRecord(std::span<const uint8_t> input) {
    // Version 1, then 0xFF for lengths of 4 bytes and 0xE1 for one sequence set. Its length fills
    // bytes 6 and 7, so byte 8 is the unit's header, with type 7.
    return input.size() > 8 && input[0] == 1 && input[4] == 0xFF && input[5] == 0xE1 &&
           (input[8] & 0x1F) == 7;
}

// Whether the input is the rest of a record, from behind its sequence parameter set.
bool startsWithPictureSet(std::span<const uint8_t> input) {
    return input.size() > 3 && input[0] == 1 && (input[3] & 0x1F) == 8;
}

} // namespace

void AppendByte(std::vector<uint8_t>& buffer, uint8_t byte) { buffer.push_back(byte); }

void AppendU16BE(std::vector<uint8_t>& buffer, uint16_t value) {
    AppendByte(buffer, static_cast<uint8_t>(value >> 8));
    AppendByte(buffer, static_cast<uint8_t>(value));
}

void appendWithStartCode(std::vector<uint8_t>& buffer, std::span<const uint8_t> unit) {
    buffer.insert(buffer.end(), {0, 0, 0, 1});
    buffer.insert(buffer.end(), unit.begin(), unit.end());
}

std::span<const uint8_t> takeUnit(std::span<const uint8_t>& input, size_t lengthSize) {
    const size_t length = bigEndian(input.first(std::min(lengthSize, input.size())));
    // Subtracting avoids the overflow that adding a huge length could cause. A unit that is cut
    // short empties the input, which ends the caller's loop.
    if (input.size() < lengthSize || input.size() - lengthSize < length) {
        input = {};
        return {};
    }
    // With a length size of 4, 00 00 00 02 65 88 gives the unit 65 88 and leaves nothing.
    const auto unit = input.subspan(lengthSize, length);
    input = input.subspan(lengthSize + length);
    return unit;
}

void ConvertToStartCodes(std::span<const uint8_t> input, std::vector<uint8_t>& output) {
    while (!input.empty()) {
        size_t lengthSize = 4;
        if (startsWithRecord(input)) {
            // Leaves the 2-byte length of the sequence set in front.
            input = input.subspan(6);
            lengthSize = 2;
        } else if (startsWithPictureSet(input)) {
            // Skips the count of picture sets, again up to a 2-byte length.
            input = input.subspan(1);
            lengthSize = 2;
        }
        const auto unit = takeUnit(input, lengthSize);
        if (!unit.empty()) appendWithStartCode(output, unit);
    }
}

std::vector<uint8_t> avcRecord(std::span<const uint8_t> sequenceSet,
                               std::span<const uint8_t> pictureSet) {
    // Bytes 1 to 3 of the set are profile, compatibility and level, so it must have at least 4
    // bytes and no start code. Sets of 10 and 4 bytes make a record of 6 + 2 + 10 + 1 + 2 + 4 =
    // 25.
    std::vector<uint8_t> record{1, sequenceSet[1], sequenceSet[2], sequenceSet[3], 0xFF, 0xE1};
    AppendU16BE(record, static_cast<uint16_t>(sequenceSet.size()));
    record.insert(record.end(), sequenceSet.begin(), sequenceSet.end());
    AppendByte(record, 1);
    AppendU16BE(record, static_cast<uint16_t>(pictureSet.size()));
    record.insert(record.end(), pictureSet.begin(), pictureSet.end());
    return record;
}
