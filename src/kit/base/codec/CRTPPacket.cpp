/*
 * Reads and changes the header of an RTP packet directly in its bytes. The accessors go through
 * Read and Write, which check the field against length_ and handle the big-endian order.
 */
#include "kit/base/codec/CRTPPacket.h"

#include <algorithm>
#include <cstring>

#include "kit/base/core/Bytes.h"

namespace {

constexpr int fixedHeader = 12;
constexpr int extensionWord = 4;
constexpr uint32_t extensionBit = 0x10;
constexpr uint32_t markerBit = 0x80;

} // namespace

// The spare word at the end leaves room for one InsertExtensionWord.
CRTPPacket::CRTPPacket(std::span<const uint8_t> bytes)
    : own_(bytes.size() + extensionWord),
      data_(own_.data()),
      length_(static_cast<int>(bytes.size())) {
    std::ranges::copy(bytes, data_);
}

int CRTPPacket::GetHeaderLength() const {
    const uint32_t first = Read(0, 1);
    int header = fixedHeader + 4 * static_cast<int>(first & 0x0F);
    if (first & extensionBit) {
        // The kit's own extension is one word, whose upper half isn't 0. Where that half is 0,
        // the lower half counts the words that follow, as the RFC has it.
        const bool single = Read(header, 2) != 0;
        // With one contributing source the header has 16 bytes so far. A count of 2 adds 4 + 8 and
        // gives 28; the single word gives 20.
        const uint32_t words = single ? 0 : Read(header + 2, 2);
        header += static_cast<uint16_t>(extensionWord + 4 * words);
    }
    // A header that claims more than the packet holds would otherwise make the payload length
    // negative.
    return std::min(header, length_);
}

void CRTPPacket::SetVersion(int version) { SetBits(0, 0xC0, static_cast<uint32_t>(version) << 6); }

void CRTPPacket::SetExtension(bool on) { SetBits(0, extensionBit, on ? extensionBit : 0); }

void CRTPPacket::SetMarker(bool on) { SetBits(1, markerBit, on ? markerBit : 0); }

void CRTPPacket::InsertExtensionWord(uint32_t word) {
    if (Read(0, 1) & extensionBit) return;
    const int at = GetHeaderLength();
    std::memmove(data_ + at + extensionWord, data_ + at, static_cast<size_t>(length_ - at));
    // The length grows before the write, because Write refuses a field behind the end, as it would
    // be in a packet without payload.
    length_ += extensionWord;
    Write(at, extensionWord, word);
    SetExtension(true);
}

uint32_t CRTPPacket::Read(int offset, int size) const {
    if (offset + size > length_) return 0;
    return bigEndian(Bytes(data_ + offset, size));
}

void CRTPPacket::Write(int offset, int size, uint32_t value) {
    if (offset + size > length_) return;
    for (int i = size - 1; i >= 0; --i, value >>= 8)
        data_[offset + i] = static_cast<uint8_t>(value);
}

void CRTPPacket::SetBits(int offset, uint32_t mask, uint32_t bits) {
    Write(offset, 1, (Read(offset, 1) & ~mask) | (bits & mask));
}

void ReverseBytes(uint8_t* bytes, int size) { std::reverse(bytes, bytes + size); }
