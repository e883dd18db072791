/*
 * Gives messages their byte format on top of any target that has a fitting Write or Read. The
 * stream holds just a reference and two results, one for each direction; the position is the
 * target's. After a failure the target isn't called again in that direction, so a chain of
 * operators can run to its end unchecked. CGrowableBuffer has no Read and so serves for writing
 * only.
 */
#pragma once

#include <concepts>
#include <string>
#include <vector>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/core/ResultCodes.h"

/// A block of bytes that grows as it is written.
class CGrowableBuffer {
public:
    int Write(const void* source, uint32_t count, uint32_t* written = nullptr);

    // Valid until the next Write, which may move the bytes.
    const uint8_t* GetData() const { return data_.data(); }
    uint32_t GetLength() const { return data_.size(); }

private:
    std::vector<uint8_t> data_;
};

/// Writes and reads the integers (little-endian) and texts (16 bits of length, then the bytes) of
/// every message. The first failure stays: look at the result once, at the end.
template <class Target = CDataPackage>
class CByteStreamT {
public:
    explicit CByteStreamT(Target& target) : target_(target) {}

    int GetReadResult() const { return readResult_; }
    int GetWriteResult() const { return writeResult_; }

    void Write(const void* source, uint32_t count) {
        if (writeResult_ == RESULT_OK) writeResult_ = target_.Write(source, count);
        if (writeResult_ != RESULT_OK)
            logError("CByteStreamT::Write, can't write. m_ResultWrite=", writeResult_,
                     " this=", this);
    }

    void Read(void* destination, uint32_t count) {
        if (readResult_ == RESULT_OK) readResult_ = target_.Read(destination, count);
        if (readResult_ != RESULT_OK)
            logError("CByteStreamT::Read, can't read. m_ResultRead=", readResult_, " this=", this);
    }

    void WriteString(std::string_view text) {
        // The limit itself is refused, so the longest text has 32766 bytes. Nothing is written
        // then, not even the length.
        if (text.size() >= textLimit) {
            logError("CByteStreamT::WriteString, too long, len=", text.size(), " this=", this);
            writeResult_ = RESULT_UNEXPECTED;
            return;
        }
        *this << static_cast<uint16_t>(text.size());
        if (!text.empty()) Write(text.data(), text.size());
    }

    void ReadString(std::string& text) {
        // Stays 0 when the length can't be read, which leaves the text empty.
        uint16_t length = 0;
        *this >> length;
        // Here the length has been consumed already, and the text keeps its old value.
        if (length >= textLimit) {
            logError("CByteStreamT::operator>>CStringWrapper, too long, len=", length,
                     " this=", this);
            readResult_ = RESULT_UNEXPECTED;
            return;
        }
        text.assign(length, '\0');
        if (length > 0) Read(text.data(), length);
    }

    // The type of the argument sets the number of bytes, so both sides must use the same width.
    template <std::integral T>
    CByteStreamT& operator<<(T value) {
        // Negative numbers go out in two's complement: -2 as int16_t becomes fe ff.
        uint8_t bytes[sizeof value];
        for (size_t i = 0; i < sizeof value; ++i)
            bytes[i] = static_cast<uint64_t>(value) >> (8 * i) & 0xff;
        Write(bytes, sizeof bytes);
        return *this;
    }

    template <std::integral T>
    CByteStreamT& operator>>(T& value) {
        uint8_t bytes[sizeof value] = {};
        Read(bytes, sizeof bytes);
        // On failure the value stays as it was, so give it a default beforehand.
        if (readResult_ != RESULT_OK) return *this;
        uint64_t bits = 0;
        // Widened before the shift, as an int couldn't hold the upper bytes of a 64-bit number.
        for (size_t i = 0; i < sizeof value; ++i) bits |= uint64_t{bytes[i]} << (8 * i);
        value = static_cast<T>(bits);
        return *this;
    }

    CByteStreamT& operator<<(std::string_view text) { return WriteString(text), *this; }
    CByteStreamT& operator>>(std::string& text) { return ReadString(text), *this; }

private:
    static constexpr size_t textLimit = 0x7fff;

    // Not owned: it must outlive the stream.
    Target& target_;
    int readResult_ = RESULT_OK;
    int writeResult_ = RESULT_OK;
};
