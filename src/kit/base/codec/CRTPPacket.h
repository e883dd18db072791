#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// The bytes of one RTP packet (RFC 3550), read and stamped in place. A field behind the end of a
/// short packet reads as 0 and can't be written.
class CRTPPacket {
public:
    /// Works on the caller's bytes, which must outlive it.
    CRTPPacket(uint8_t* bytes, int length) : data_(bytes), length_(length) {}
    /// Works on a copy of its own.
    explicit CRTPPacket(std::span<const uint8_t> bytes);

    CRTPPacket(const CRTPPacket&) = delete;
    CRTPPacket& operator=(const CRTPPacket&) = delete;

    uint8_t* GetData() const { return data_; }
    int GetLength() const { return length_; }
    int GetHeaderLength() const;
    uint8_t* GetPayload() const { return data_ + GetHeaderLength(); }
    int GetPayloadLength() const { return length_ - GetHeaderLength(); }

    void SetVersion(int version);
    void SetExtension(bool on);
    void SetMarker(bool on);
    int GetPayloadType() const { return int(Read(1, 1) & 0x7F); }
    /// A type of 128 or more sets the marker, too.
    void SetPayloadType(int type) { Write(1, 1, (Read(1, 1) & 0x80) | type); }
    uint16_t GetSequence() const { return static_cast<uint16_t>(Read(2, 2)); }
    void SetSequence(uint16_t sequence) { Write(2, 2, sequence); }
    uint32_t GetTimestamp() const { return Read(4, 4); }
    void SetTimestamp(uint32_t timestamp) { Write(4, 4, timestamp); }
    uint32_t GetSSRC() const { return Read(8, 4); }
    void SetSSRC(uint32_t source) { Write(8, 4, source); }

    /// Puts `word` between header and payload, unless the packet has an extension already. Its
    /// upper half must not be 0. The caller's buffer needs 4 bytes behind the packet.
    void InsertExtensionWord(uint32_t word);

private:
    uint32_t Read(int offset, int size) const;
    void Write(int offset, int size, uint32_t value);
    void SetBits(int offset, uint32_t mask, uint32_t bits);

    std::vector<uint8_t> own_;
    uint8_t* data_;
    int length_;
};

/// Turns an integer of `size` bytes from host to network order and back.
void ReverseBytes(uint8_t* bytes, int size);
