/*
 * Keeps message bytes as a list of blocks, each a window on shared or borrowed memory with a read
 * mark, a write mark and an end of room. Reading walks the list from the front, up to the write
 * mark of each block, while Write fills the room of the first. Append and Disjoint join and split
 * packages by handing blocks over, without copying what lies in a shared blob. Calls that can't
 * serve the whole count do what they can and answer RESULT_NO_ROOM.
 */
#include "kit/base/core/CDataPackage.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "kit/base/core/ResultCodes.h"

namespace {

int report(uint32_t asked, uint32_t done, uint32_t* out) {
    if (out) *out = done;
    return done == asked ? RESULT_OK : RESULT_NO_ROOM;
}

} // namespace

int CBlobData::Create(CSmartPointerT<CBlobData>& blob, uint32_t size, const void* source) {
    if (size == 0) return assertFailed("aSize > 0", RESULT_INVALID_ARGUMENT);
    std::unique_ptr<uint8_t[]> data(new (std::nothrow) uint8_t[size]);
    if (!data) return RESULT_OUT_OF_MEMORY;
    // Without a source the bytes are left uninitialised.
    if (source) std::memcpy(data.get(), source, size);
    // Assigned only on success, so a failure leaves the caller's pointer alone.
    blob = new CBlobData(std::move(data), size);
    return RESULT_OK;
}

CBlobData::~CBlobData() = default;

// With size 0 or without memory the package has no block, and writing to it gives RESULT_NO_ROOM.
CDataPackage::CDataPackage(uint32_t size) {
    CSmartPointerT<CBlobData> blob;
    if (size > 0 && CBlobData::Create(blob, size) == RESULT_OK)
        *this = CDataPackage(std::move(blob));
}

CDataPackage::CDataPackage(CSmartPointerT<CBlobData> blob) {
    // Needs a non-null blob. Both values are fetched before the blob is moved away.
    const uint8_t* bytes = blob->GetData();
    const uint32_t size = blob->GetSize();
    blocks_.push_back({std::move(blob), bytes, 0, 0, size});
}

// The caller keeps the bytes alive. The block has no blob, and its write mark equals its end, so
// Write never gets to use the null pointer.
CDataPackage CDataPackage::View(const void* bytes, uint32_t size) {
    CDataPackage package;
    if (size > 0)
        package.blocks_.push_back({nullptr, static_cast<const uint8_t*>(bytes), 0, size, size});
    return package;
}

CDataPackage CDataPackage::Copy(const void* bytes, uint32_t size) {
    CDataPackage package(size);
    package.Write(bytes, size);
    return package;
}

// Two packages over the same bytes must not fill the same room: a duplicate has none.
CDataPackage::Block CDataPackage::Block::Duplicate() const {
    // Marks 2, 10 and 64 become 2, 10 and 10: the bytes are shared, and the room up to 64 stays
    // with the original.
    if (blob || Unread() == 0) return {blob, bytes, read, write, write};
    CSmartPointerT<CBlobData> copy;
    // Borrowed bytes are copied, but only the unread ones, so the marks start again at 0.
    CBlobData::Create(copy, Unread(), bytes + read);
    return {copy, copy->GetData(), 0, Unread(), Unread()};
}

CDataPackage CDataPackage::DuplicatePackage() const {
    CDataPackage package;
    package.blocks_.reserve(blocks_.size());
    for (const Block& block : blocks_) package.blocks_.push_back(block.Duplicate());
    return package;
}

uint32_t CDataPackage::GetPackageLength() const {
    uint32_t length = 0;
    for (const Block& block : blocks_) length += block.Unread();
    return length;
}

std::string CDataPackage::FlattenPackage() const {
    std::string bytes;
    bytes.reserve(GetPackageLength());
    VisitUnread([&](std::string_view piece) { bytes.append(piece); });
    return bytes;
}

int CDataPackage::Read(void* destination, uint32_t count, uint32_t* copied, bool advance) {
    uint32_t done = 0;
    const int result = Peek(destination, count, 0, &done);
    if (copied) *copied = done;
    if (!advance) return result;
    // Moves on by what was really copied, even after a short read. With 4 and 6 bytes unread,
    // reading 7 advances the first block by 4 and the second by 3.
    for (Block& block : blocks_) {
        const uint32_t step = std::min(block.Unread(), done);
        block.read += step;
        done -= step;
        if (done == 0) break;
    }
    return result;
}

int CDataPackage::Peek(void* destination, uint32_t count, uint32_t offset, uint32_t* copied) const {
    uint32_t done = 0;
    for (const Block& block : blocks_) {
        if (done == count) break;
        // The offset counts unread bytes across blocks: with 4 and 6 of them, offset 5 skips the
        // first block and one byte of the second.
        const uint32_t skipped = std::min(offset, block.Unread());
        offset -= skipped;
        const uint32_t step = std::min(block.Unread() - skipped, count - done);
        // Without a destination the bytes are only counted, which is how Skip works.
        if (destination && step > 0)
            std::memcpy(static_cast<uint8_t*>(destination) + done,
                        block.bytes + block.read + skipped, step);
        done += step;
    }
    return report(count, done, copied);
}

int CDataPackage::Skip(uint32_t count, uint32_t* skipped) { return Read(nullptr, count, skipped); }

int CDataPackage::Write(const void* source, uint32_t count, uint32_t* written) {
    if (blocks_.empty()) return report(count, 0, written);
    // Only the first block is filled, even when blocks behind it have room.
    Block& block = blocks_.front();
    const uint32_t step = std::min(block.end - block.write, count);
    if (source && step > 0) std::memcpy(block.blob->GetData() + block.write, source, step);
    block.write += step;
    return report(count, step, written);
}

// For bytes put into the blocks by other means. It goes on into later blocks, but stops at one
// that has been read from.
int CDataPackage::AdvancePackageWritePtr(uint32_t count, uint32_t* advanced) {
    uint32_t done = 0;
    for (Block& block : blocks_) {
        if (done == count) break;
        if (block.read > 0) {
            logError("CDataPackage::AdvancePackageWritePtr, can't advance. m_pBeginPtr=",
                     block.bytes, " m_pReadPtr=", block.bytes + block.read);
            break;
        }
        const uint32_t step = std::min(block.end - block.write, count - done);
        block.write += step;
        done += step;
    }
    return report(count, done, advanced);
}

void CDataPackage::Append(CDataPackage&& package) {
    std::ranges::move(package.blocks_, std::back_inserter(blocks_));
    package.blocks_.clear();
}

// Keeps the first count unread bytes here and gives back the rest, which is empty when there are
// no more than that.
CDataPackage CDataPackage::Disjoint(uint32_t count) {
    auto block = blocks_.begin();
    for (; block != blocks_.end() && block->Unread() <= count; ++block) count -= block->Unread();

    CDataPackage rest;
    // The cut falls inside a block. With 4 and 6 bytes and a count of 7, 3 remain to be kept of
    // the second block.
    if (count > 0 && block != blocks_.end()) {
        rest.blocks_.push_back(block->Duplicate());
        rest.blocks_.front().read += count;
        // The end moves too, or a later Write could overwrite bytes that the rest now shares.
        block->write = block->end = block->read + count;
        ++block;
    }
    // The caller may keep the rest, so bytes that belong to somebody else are copied.
    for (auto moved = block; moved != blocks_.end(); ++moved)
        rest.blocks_.push_back(moved->blob ? std::move(*moved) : moved->Duplicate());
    blocks_.erase(block, blocks_.end());
    return rest;
}

void CDataPackage::SaveReadPtr() {
    for (Block& block : blocks_) block.savedRead = block.read;
}

// Brings back only bytes whose blocks are still in the list, so don't call DestroyReadBlocks or
// Disjoint between saving and restoring.
void CDataPackage::RestoreReadPtr() {
    for (Block& block : blocks_) block.read = block.savedRead;
}

void CDataPackage::DestroyReadBlocks() {
    // Stops at the first block with unread bytes. A block not yet written to counts as read and
    // goes too, with its room.
    blocks_.erase(blocks_.begin(), std::ranges::find_if(blocks_, &Block::Unread));
}
