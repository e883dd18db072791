/*
 * Reads FLV tags one after another from a file or a memory buffer, and copes with a file that is
 * still being written. Opening measures the source, ReadHeader moves to the first tag, and
 * GetNextTag moves position_ behind the tag it returns. The bytes come through Read, which checks
 * the range with Has first, and Has measures a growing file again when the known size is too
 * small. After a damaged tag, PassDamage searches on from lastTried_, which GetNextTag sets at its
 * start.
 */
#include "kit/replay/flv/CFlvReader.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <vector>

#include "kit/base/core/Bytes.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/files/CVMFileSimple.h"

namespace {

constexpr size_t headerSize = 13;
constexpr size_t tagHeaderSize = 11;
constexpr size_t trailerSize = 4; // behind each tag, its size
constexpr uint64_t smallestGrowingFile = 16384;
constexpr uint8_t avcKeyFrame = 0x17;

bool isTagType(uint8_t type) {
    return type == CVMFlvTag::Audio || type == CVMFlvTag::Video || type == CVMFlvTag::Script;
}

} // namespace

// Video kind 2 gives 1 | 1 << 4 = 17; with audio kind 3, which gives 14, the flags are 31 and the
// version is 2. Kind 1 of both gives flags 5 and version 1.
FlvHeader FlvHeader::Build(int audioKind, int videoKind) {
    int flags = audioKind == 0 ? 0 : audioKind == 1 ? 4 : audioKind == 3 ? 14 : 6;
    if (videoKind != 0) flags |= 1 | (videoKind - 1) % 16 << 4;
    const bool plain = audioKind < 2 && videoKind < 2;
    return {static_cast<uint8_t>(plain ? 1 : 2), static_cast<uint8_t>(flags), 9};
}

bool CVMFlvTag::IsKeyFrame() const {
    return type == Video && !body.empty() && asBytes(body)[0] >> 4 == 1;
}

bool CVMFlvTag::IsAvcConfiguration() const {
    return type == Video && body.size() >= 2 && body[0] == avcKeyFrame && body[1] == 0;
}

int CFlvReader::Open(const std::string& path, bool plain, bool complete) {
    const int result = OpenFile(CVMFileSimple::Simple, path, plain, complete);
    if (result == RESULT_OK) path_ = path;
    return result;
}

int CFlvReader::OpenMemory(const std::string& bytes) {
    return OpenFile(CVMFileSimple::Memory, bytes, true, true);
}

// A reader that is open refuses another source until Close. m_flvFile is set only after fopen has
// succeeded, so a failed open leaves the reader closed.
int CFlvReader::OpenFile(int kind, const std::string& source, bool plain, bool complete) {
    if (m_flvFile) return RESULT_NOT_INITIALIZED;
    const auto file = CVMFileSimple::Create(kind);
    if (const int result = file->fopen(source, "rb"); result != RESULT_OK) return result;
    m_flvFile = file;
    plain_ = plain;
    m_bFinished = complete;
    position_ = 0;
    Measure();
    return RESULT_OK;
}

int CFlvReader::Reopen() {
    // OpenFile sets the position to 0, so it is kept here and put back, and reading goes on at the
    // same tag.
    const uint64_t position = position_;
    m_flvFile.reset();
    const int result = OpenFile(CVMFileSimple::Simple, path_, plain_, true);
    m_bFinished = true;
    position_ = position;
    return result;
}

int CFlvReader::ReadHeader(FlvHeader& header) {
    if (!m_flvFile) return assertFailed("m_flvFile.Get()", RESULT_FAILURE);
    if (!m_bFinished && !Has(0, smallestGrowingFile)) {
        logInfo("CFlvReader::ReadHeader,too small,nFileLen=", size_, ",file=", path_);
        return RESULT_FAILURE;
    }
    std::array<uint8_t, headerSize> bytes;
    if (!Read(0, bytes.data(), bytes.size())) return RESULT_FAILURE;
    header = {bytes[3], bytes[4], bigEndian(Bytes(bytes).subspan(5, 4))};
    position_ = headerSize;
    if (plain_) return RESULT_OK;

    std::array<uint8_t, 2> block;
    if (!Read(position_, block.data(), block.size()) || block[1] != 0)
        return assertFailed("buf[1] == 0", RESULT_FAILURE);
    // The first byte of the block counts the bytes behind its first two: with 10, the first tag is
    // at 13 + 2 + 10 = 25.
    position_ += block.size() + block[0];
    return RESULT_OK;
}

int CFlvReader::GetNextTag(std::optional<CVMFlvTag>& tag) {
    tag.reset();
    lastTried_ = position_;
    if (!m_flvFile) return assertFailed("m_flvFile.Get()", RESULT_FAILURE);
    if (m_bFinished && position_ >= size_) return RESULT_NOT_INITIALIZED;
    // In a growing file a tag that is cut short isn't a failure: the caller gets no tag, position_
    // stays, and the next call tries the same place again.
    const auto unlessGrowing = [this](int failure) -> int {
        if (!m_bFinished) return RESULT_OK;
        logInfo("CFlvReader::GetNextTag, rv=", failure, ", filepos=", position_, ", file=", path_);
        return failure;
    };

    std::array<uint8_t, tagHeaderSize> head;
    if (!Read(position_, head.data(), head.size())) return unlessGrowing(RESULT_FAILURE);
    const auto type = static_cast<CVMFlvTag::Type>(head[0]);
    if (!isTagType(type)) return unlessGrowing(RESULT_END_OF_DATA);
    const auto field = [&](size_t at) { return bigEndian(Bytes(head).subspan(at, 3)); };
    const size_t size = field(1);

    const uint64_t bodyAt = position_ + tagHeaderSize;
    if (!Has(bodyAt, size + trailerSize)) return unlessGrowing(RESULT_FAILURE);
    std::string body(size + trailerSize, '\0');
    if (!Read(bodyAt, body.data(), body.size())) return unlessGrowing(RESULT_FAILURE);

    // The position moves on before the sizes are compared, so after a mismatch only lastTried_
    // still tells where the bad tag began. A body of 100 bytes needs 111 in its trailer and moves
    // the position by 115.
    const uint64_t start = std::exchange(position_, bodyAt + body.size());
    if (bigEndian(asBytes(body).last(trailerSize)) != size + tagHeaderSize) {
        logWarn("CFlvReader::GetNextTag, can't read, file pos=", position_);
        return RESULT_FAILURE;
    }
    body.resize(size);
    // The fourth time byte is the highest: 0x000010 with 0x01 behind it is 0x01000010.
    tag = {type, uint32_t{head[7]} << 24 | field(4), field(8), start, std::move(body)};
    return RESULT_OK;
}

bool CFlvReader::PassDamage() {
    constexpr size_t blockSize = 65536;
    int tries = 100'000; // a file that looks like a tag at every byte isn't worth more
    std::vector<uint8_t> block;
    for (uint64_t start = lastTried_ + 1; m_flvFile && start + tagHeaderSize < size_;) {
        block.resize(std::min<uint64_t>(blockSize, size_ - start));
        if (!Read(start, block.data(), block.size())) return false;
        const size_t heads = block.size() - tagHeaderSize + 1;
        for (size_t at = 0; at < heads; ++at) {
            if (!isTagType(block[at])) continue;
            if (--tries == 0) return false;
            if (!IsTag(start + at, std::span(block).subspan(at, tagHeaderSize))) continue;
            position_ = start + at;
            return true;
        }
        // Blocks overlap by ten bytes, so a header across their border is still found: of 65536
        // bytes, 65526 can begin one.
        start += heads;
    }
    return false;
}

bool CFlvReader::IsTag(uint64_t position, std::span<const uint8_t> head) {
    const uint32_t size = bigEndian(head.subspan(1, 3));
    std::array<uint8_t, trailerSize> trailer;
    return size > 0 && Read(position + tagHeaderSize + size, trailer.data(), trailer.size()) &&
           bigEndian(trailer) == size + tagHeaderSize;
}

// Steps back over the trailer and the tag it measures: from 200, a trailer of 111 leads to 85.
// GetNextTag then moves the position to 200 again, so another call gives the same tag unless the
// caller seeks to the tag's position first.
int CFlvReader::GetRTag(std::optional<CVMFlvTag>& tag) {
    tag.reset();
    std::array<uint8_t, trailerSize> trailer;
    if (!m_flvFile || position_ < trailerSize ||
        !Read(position_ - trailerSize, trailer.data(), trailerSize) ||
        bigEndian(trailer) > position_ - trailerSize) {
        logInfo("CFlvReader::GetRTag, SEEK wrong, filepos=", position_);
        return RESULT_FAILURE;
    }
    position_ -= trailerSize + bigEndian(trailer);
    return GetNextTag(tag);
}

int CFlvReader::Seek(int64_t offset, int origin) {
    if (origin == seekTime) return RESULT_FAILURE;
    if (!m_flvFile) return RESULT_NOT_INITIALIZED;
    if (origin == SEEK_END) Measure();
    const uint64_t from = origin == SEEK_END ? size_ : origin == SEEK_CUR ? position_ : 0;
    const int64_t target = static_cast<int64_t>(from) + offset;
    if (target < 0) return RESULT_FAILURE;
    position_ = target;
    return RESULT_OK;
}

void CFlvReader::Measure() {
    // Finding the size moves the file to its end, so the next Read has to seek.
    filePosition_.reset();
    const bool atEnd = m_flvFile->fseek(0, SEEK_END) == RESULT_OK;
    size_ = atEnd ? std::max<int64_t>(m_flvFile->ftell(), 0) : 0;
}

bool CFlvReader::Has(uint64_t position, uint64_t count) {
    if (position + count > size_ && !m_bFinished) Measure();
    return position + count <= size_;
}

bool CFlvReader::Read(uint64_t position, void* destination, size_t count) {
    if (!Has(position, count)) return false;
    const bool isThere = filePosition_ == position;
    filePosition_.reset(); // unknown until all is read
    if (!isThere && m_flvFile->fseek(static_cast<int64_t>(position), SEEK_SET) != RESULT_OK)
        return false;
    if (m_flvFile->read(destination, count) != static_cast<int64_t>(count)) return false;
    filePosition_ = position + count;
    return true;
}
