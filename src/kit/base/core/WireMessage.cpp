/*
 * Walks the fields of messages in three ways: one measures, one writes, one reads. Encoding first
 * measures all records, makes the package with that length, and then walks the same records again
 * to write them, so both walks must see the same fields. The first failure stays in WireIo, and
 * from then on the writer and the reader skip their work.
 */
#include "kit/base/core/WireMessage.h"

#include <bit>

#include "kit/base/core/CByteStreamT.h"

static_assert(std::endian::native == std::endian::little, "numbers are copied as they are held");

namespace {

class WireLength final : public WireIo {
public:
    WireLength() : WireIo(false) {}

    uint32_t Get() const { return length_; }

    void Bytes(void*, uint32_t size) override { length_ += size; }
    // The 2 is for the 16-bit length before the text: "abc" counts 5.
    void Text(std::string& text) override { length_ += 2 + text.size(); }
    // Not counted, since the writer appends such a package instead of copying it into the measured
    // block.
    void Tail(CDataPackage&) override {}

private:
    uint32_t length_ = 0;
};

class WireWriter final : public WireIo {
public:
    explicit WireWriter(CDataPackage& package) : WireIo(false), package_(package) {}

    void Bytes(void* bytes, uint32_t size) override {
        if (!IsGood()) return;
        CByteStreamT<> stream(package_);
        stream.Write(bytes, size);
        Fail(stream.GetWriteResult());
    }

    void Text(std::string& text) override {
        if (!IsGood()) return;
        CByteStreamT<> stream(package_);
        stream << text;
        Fail(stream.GetWriteResult());
    }

    void Tail(CDataPackage& data) override {
        if (IsGood()) package_.Append(data.DuplicatePackage());
    }

private:
    CDataPackage& package_;
};

class WireReader final : public WireIo {
public:
    explicit WireReader(CDataPackage& package) : WireIo(true), package_(package) {}

    void Bytes(void* bytes, uint32_t size) override {
        if (!IsGood()) return;
        CByteStreamT<> stream(package_);
        stream.Read(bytes, size);
        Fail(stream.GetReadResult());
    }

    void Text(std::string& text) override {
        if (!IsGood()) return;
        CByteStreamT<> stream(package_);
        // Read into a local first, so that a failed read leaves the member unchanged.
        std::string read;
        stream >> read;
        Fail(stream.GetReadResult());
        if (IsGood()) text = std::move(read);
    }

    void Tail(CDataPackage& data) override {
        if (IsGood()) data = package_.Disjoint(0);
    }

    // Lists of numbers ask this before they grow: a count of 1000 four-byte numbers with 100 bytes
    // left fails here, before any resize. The size has 64 bits so that count times width doesn't
    // wrap.
    bool Expect(uint64_t size) override {
        if (size > package_.GetPackageLength()) Fail(RESULT_NO_ROOM);
        return IsGood();
    }

private:
    CDataPackage& package_;
};

} // namespace

void WireIo::Fail(int result) {
    // Also called with RESULT_OK after each successful step, which changes nothing.
    if (IsGood()) result_ = result;
}

// Goes through a uint8_t, so a bool takes one byte whatever its size in memory.
void WireIo::Walk(bool& flag) { as<uint8_t>(flag).Walk(*this); }

template <>
void WireTail<CDataPackage>::Walk(WireIo& io) const {
    io.Tail(data);
}

template <>
void WireTail<std::string>::Walk(WireIo& io) const {
    // Unlike a package, a string goes out as plain bytes and is therefore measured too.
    if (!io.IsReading()) return io.Bytes(data.data(), data.size());
    CDataPackage rest;
    io.Tail(rest);
    data = rest.FlattenPackage();
}

uint32_t wireLength(WireRecord record) {
    WireLength length;
    record.walk(record.message, length);
    return length.Get();
}

int wireEncode(std::initializer_list<WireRecord> records, CDataPackage& package) {
    uint32_t length = 0;
    for (const WireRecord& record : records) length += wireLength(record);
    package = CDataPackage(length);
    WireWriter writer(package);
    for (const WireRecord& record : records) record.walk(record.message, writer);
    return writer.GetResult();
}

int wireDecode(WireRecord record, CDataPackage& package) {
    WireReader reader(package);
    record.walk(record.message, reader);
    return reader.GetResult();
}
