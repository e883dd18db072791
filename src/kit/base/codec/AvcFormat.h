#pragma once

#include <cstdint>
#include <span>
#include <vector>

// H.264 travels as units behind their length, after a record with the parameter sets of the stream
// (ISO/IEC 14496-15). Decoders read units behind start codes.

void AppendByte(std::vector<uint8_t>& buffer, uint8_t byte);
void AppendU16BE(std::vector<uint8_t>& buffer, uint16_t value);
void appendWithStartCode(std::vector<uint8_t>& buffer, std::span<const uint8_t> unit);

/// Takes a big-endian length and the unit behind it off the front. Without the whole unit there,
/// the answer and what remains are empty.
std::span<const uint8_t> takeUnit(std::span<const uint8_t>& input, size_t lengthSize);

/// Appends the units of one picture, each behind a start code, up to the first that isn't whole.
/// A record in front of a key frame becomes units, too.
void ConvertToStartCodes(std::span<const uint8_t> input, std::vector<uint8_t>& output);

/// The record of one sequence parameter set, of four bytes at least, and one picture parameter set.
std::vector<uint8_t> avcRecord(std::span<const uint8_t> sequenceSet,
                               std::span<const uint8_t> pictureSet);
