#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/core/Bytes.h"
#include "kit/base/core/CReferenceControlT.h"

/// Bytes that several packages share.
class CBlobData final : public CReferenceControlT<> {
public:
    static int Create(CSmartPointerT<CBlobData>& blob, uint32_t size, const void* source = nullptr);
    ~CBlobData() override;

    uint8_t* GetData() { return data_.get(); }
    uint32_t GetSize() const { return size_; }

private:
    CBlobData(std::unique_ptr<uint8_t[]> data, uint32_t size)
        : data_(std::move(data)), size_(size) {}

    std::unique_ptr<uint8_t[]> data_;
    const uint32_t size_;
};

/// Bytes on their way: a chain of blocks that is read from the front. Joining, splitting and
/// duplicating packages copies no bytes, except those of a view, which belong to somebody else.
class CDataPackage {
public:
    CDataPackage() = default;
    explicit CDataPackage(uint32_t size);                       // an empty block to be filled
    explicit CDataPackage(CSmartPointerT<CBlobData> blob);      // a block to be filled, shared
    static CDataPackage View(const void* bytes, uint32_t size); // valid as long as the bytes are
    static CDataPackage Copy(const void* bytes, uint32_t size);
    static CDataPackage Copy(std::string_view bytes) { return Copy(bytes.data(), bytes.size()); }

    CDataPackage(CDataPackage&&) = default;
    CDataPackage& operator=(CDataPackage&&) = default;

    /// A package of the same unread bytes that may be kept: those of a view are copied.
    CDataPackage DuplicatePackage() const;

    uint32_t GetPackageLength() const; // the unread bytes
    std::string FlattenPackage() const;

    /// Read, Peek and Skip answer RESULT_NO_ROOM, and how far they came, when less was there than
    /// asked. The destination may be null.
    int Read(void* destination, uint32_t count, uint32_t* copied = nullptr, bool advance = true);
    int Peek(void* destination, uint32_t count, uint32_t offset = 0,
             uint32_t* copied = nullptr) const;
    int Skip(uint32_t count, uint32_t* skipped = nullptr);

    /// Fills the first block, and only that one.
    int Write(const void* source, uint32_t count, uint32_t* written = nullptr);
    /// Counts bytes as written, block after block, up to the first one that was read from.
    int AdvancePackageWritePtr(uint32_t count, uint32_t* advanced = nullptr);

    void Append(CDataPackage&& package);

    /// Keeps the first count unread bytes and gives the rest.
    CDataPackage Disjoint(uint32_t count);

    /// To try a parse and roll back when more data is needed.
    void SaveReadPtr();
    void RestoreReadPtr();

    /// Gives back the memory of what was read.
    void DestroyReadBlocks();

    /// Calls with a std::string_view of every piece of the unread bytes.
    template <class Visitor>
    void VisitUnread(Visitor&& visit) const {
        for (const Block& block : blocks_)
            if (block.Unread() > 0) visit(asText({block.bytes + block.read, block.Unread()}));
    }

private:
    struct Block {
        CSmartPointerT<CBlobData> blob; // none when the bytes are somebody else's
        const uint8_t* bytes;
        uint32_t read; // positions in the bytes
        uint32_t write;
        uint32_t end;
        uint32_t savedRead = read;

        uint32_t Unread() const { return write - read; }
        Block Duplicate() const;
    };

    std::vector<Block> blocks_;
};
