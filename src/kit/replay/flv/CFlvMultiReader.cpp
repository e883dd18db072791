/*
 * Reads several FLV files as if they were one stream. The base class reads the file that is open,
 * while current_ and currentOffset_ tell which one it is and where it begins in the whole. Open
 * and then AddFlv, in playing order, must come before reading. Files may still be arriving, so a
 * size of 0 means unknown and is looked up again when needed.
 */
#include "kit/replay/flv/CFlvMultiReader.h"

#include <algorithm>
#include <cstdio>

#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordPaths.h"

int CFlvMultiReader::Open(const std::string& folder, bool plain, bool shiftTimes) {
    if (folder.empty()) return assertFailed("strPath.length() > 0", RESULT_INVALID_ARGUMENT);
    folder_ = folder;
    plainFiles_ = plain;
    shiftTimes_ = shiftTimes;
    return RESULT_OK;
}

// Start times must not decrease from file to file, because seeking by time takes the file before
// the first later start.
void CFlvMultiReader::AddFlv(const std::string& name, uint32_t start) {
    const std::string path = recordFile(folder_, name);
    m_flvs.push_back({path, start, fileSize(path)});
    logInfo("CFlvMultiReader::AddFlv, FILENAME=", name, ", dwStartTimeStamp=", start,
            ", file len=", m_flvs.back().size);
}

int CFlvMultiReader::ReadHeader(FlvHeader& header) {
    if (m_flvs.empty()) return assertFailed("m_currentIndex >=0", RESULT_FAILURE);
    const int result = Enter(0);
    return result == RESULT_OK ? CFlvReader::ReadHeader(header) : result;
}

int CFlvMultiReader::GetNextTag(std::optional<CVMFlvTag>& tag) {
    // The position behind the last tag of a file is also that of the next file's header.
    if (CFlvReader::Tell() == 0) EnterAtFirstTag(current_);
    int result = CFlvReader::GetNextTag(tag);
    // Moves on only from the end of a file or when none is open. Damage in the middle is returned
    // to the caller, who can call PassDamage. The loop also passes files that hold a header and no
    // tags.
    while (result != RESULT_OK && (!IsOpen() || CFlvReader::IsEof()) &&
           current_ + 1 < m_flvs.size()) {
        result = EnterAtFirstTag(current_ + 1);
        if (result != RESULT_OK) return result;
        result = CFlvReader::GetNextTag(tag);
    }
    if (!tag) return result;
    // The base class counts from the start of its file. Adding the offset gives a position that
    // SeekPosition accepts.
    tag->position += currentOffset_;
    // A tag at 500 in a file that starts at 60000 becomes 60500.
    if (shiftTimes_) tag->timestamp += m_flvs[current_].start;
    return result;
}

// If the current file has nothing readable behind the damage, its rest is given up for the next
// file.
bool CFlvMultiReader::PassDamage() {
    return CFlvReader::PassDamage() ||
           (current_ + 1 < m_flvs.size() && EnterAtFirstTag(current_ + 1) == RESULT_OK);
}

uint64_t CFlvMultiReader::Tell() const {
    return IsOpen() ? currentOffset_ + CFlvReader::Tell() : currentOffset_ - 1;
}

int CFlvMultiReader::Seek(int64_t offset, int origin) {
    if (m_flvs.empty()) return RESULT_FAILURE;
    if (origin == SEEK_SET) return SeekPosition(offset);
    if (origin == SEEK_END) {
        const int result = Enter(m_flvs.size() - 1);
        return result == RESULT_OK ? CFlvReader::Seek(offset, SEEK_END) : result;
    }
    if (origin != seekTime) return RESULT_NOT_SUPPORTED;
    // With starts 0, 60000 and 120000, time 70000 finds the third file and so enters the second. A
    // time before the second start gives the first file. Reading begins at that file's first tag,
    // not at the exact time.
    const auto later = std::find_if(m_flvs.begin() + 1, m_flvs.end(),
                                    [offset](const SubFile& file) { return file.start > offset; });
    return EnterAtFirstTag(later - m_flvs.begin() - 1);
}

// With sizes 1000 and 500, position 1200 is byte 200 of the second file, and 1000 is its byte 0.
// The end of the last file and anything beyond it fail.
int CFlvMultiReader::SeekPosition(uint64_t position) {
    CheckFileSizes();
    for (size_t index = 0; index < m_flvs.size(); ++index) {
        const SubFile& file = m_flvs[index];
        // The size of a file that may still grow is kept as unknown. It is read as far as it goes.
        const uint64_t size = file.size ? file.size : fileSize(file.path);
        if (size == 0) {
            logWarn("CFlvMultiReader::Seek,file still don't download,file =", file.path);
            // Without this file's size, it can't be told where the later ones begin.
            return RESULT_FAILURE;
        }
        if (position < size) {
            const int result = Enter(index);
            return result == RESULT_OK ? CFlvReader::Seek(static_cast<int64_t>(position), SEEK_SET)
                                       : result;
        }
        position -= size;
    }
    return assertFailed("FALSE", RESULT_FAILURE);
}

uint64_t CFlvMultiReader::GetFlvOffset(size_t index) const {
    if (index >= m_flvs.size()) return assertFailed("nNum < m_flvs.size()", 0);
    uint64_t offset = 0;
    for (size_t before = 0; before < index; ++before) offset += m_flvs[before].size;
    return offset;
}

// Looks up unknown sizes up to the first file that isn't there. The file before that one may still
// be growing, so its size is made unknown again and read afresh next time.
bool CFlvMultiReader::CheckFileSizes() {
    for (auto file = m_flvs.begin(); file != m_flvs.end(); ++file) {
        if (file->size == 0) file->size = fileSize(file->path);
        if (file->size != 0) continue;
        if (file != m_flvs.begin()) (file - 1)->size = 0; // it may still grow
        return false;
    }
    return true;
}

int CFlvMultiReader::Enter(size_t index) {
    if (index == current_ && IsOpen()) return RESULT_OK;
    Close();
    // Set before the file is looked for, so a failed attempt still leaves this file as the current
    // one.
    current_ = index;
    const SubFile& file = m_flvs[index];
    // Must come before the offset is worked out, which adds up the sizes of all files before this
    // one.
    if (file.size == 0) CheckFileSizes();
    currentOffset_ = GetFlvOffset(index);
    if (fileSize(file.path) == 0) {
        logWarn("CFlvMultiReader::GetNextTag,file still don't download,file =", file.path);
        return RESULT_FAILURE;
    }
    return CFlvReader::Open(file.path, plainFiles_, true);
}

// The header's content isn't needed here. It is read so that the next read begins at a tag.
int CFlvMultiReader::EnterAtFirstTag(size_t index) {
    const int result = Enter(index);
    FlvHeader header;
    return result == RESULT_OK ? CFlvReader::ReadHeader(header) : result;
}
