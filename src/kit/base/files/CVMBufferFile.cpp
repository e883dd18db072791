#include "kit/base/files/CVMBufferFile.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "kit/base/core/ResultCodes.h"

int CVMBufferFile::fopen(const std::string& name, const std::string& mode) {
    if (file_) return assertFailed("!m_fp", RESULT_NOT_INITIALIZED);
    if (const int result = CVMFileSimple::fopen(name, mode)) return result;
    // Our own buffer is the only one, so that a full disk shows at once.
    std::setvbuf(file_.get(), nullptr, _IONBF, 0);
    reading_ = mode.find('r') != std::string::npos;
    writtenOut_ = steadyNow();
    return RESULT_OK;
}

int CVMBufferFile::fclose() {
    if (!file_) return RESULT_OK;
    const int written = writeOut();
    position_ = held_ = 0;
    const int closed = CVMFileSimple::fclose();
    return written ? written : closed;
}

int CVMBufferFile::fseek(int64_t offset, int origin) {
    if (!file_) return assertFailed("m_fp", RESULT_NOT_INITIALIZED);
    if (const int result = writeOut()) return result;
    dropReadAhead();
    if (CVMFileSimple::fseek(offset, origin) == RESULT_OK) return RESULT_OK;
    logInfo("CVMBufferFile::fseek, offset=", offset, ", errrason=", std::strerror(errno),
            " this=", this);
    return RESULT_FAILURE;
}

int CVMBufferFile::fflush() {
    if (!file_) return assertFailed("m_fp", RESULT_NOT_INITIALIZED);
    const int written = writeOut();
    const int flushed = CVMFileSimple::fflush();
    return written ? written : flushed;
}

int64_t CVMBufferFile::write(const void* data, size_t size) {
    if (!file_) return assertFailed("m_fp", -1);
    if (reading_) {
        dropReadAhead();
        return CVMFileSimple::write(data, size);
    }
    const char* bytes = static_cast<const char*>(data);
    size_t taken = 0;
    while (taken < size) {
        if (held_ == size_ && writeOut()) return static_cast<int64_t>(taken);
        const size_t part = std::min(size_ - held_, size - taken);
        std::memcpy(&buffer_[held_], bytes + taken, part);
        held_ += part;
        taken += part;
    }
    if (held_ == size_ || steadyNow() - writtenOut_ > 5s) writeOut();
    return static_cast<int64_t>(taken);
}

int64_t CVMBufferFile::read(void* data, size_t size) {
    if (!file_) return assertFailed("m_fp", -1);
    if (!reading_) {
        writeOut();
        turnAround();
        return CVMFileSimple::read(data, size);
    }
    char* bytes = static_cast<char*>(data);
    size_t given = 0;
    while (given < size) {
        if (position_ == held_) {
            if (std::feof(file_.get())) break;
            turnAround();
            position_ = 0;
            held_ = CVMFileSimple::read(buffer_.data(), size_);
            if (held_ == 0) break;
        }
        const size_t part = std::min(held_ - position_, size - given);
        std::memcpy(bytes + given, &buffer_[position_], part);
        position_ += part;
        given += part;
    }
    return static_cast<int64_t>(given);
}

int64_t CVMBufferFile::ftell() {
    if (!file_) return assertFailed("m_fp", -1);
    const auto buffered = static_cast<int64_t>(held_ - position_);
    return CVMFileSimple::ftell() + (reading_ ? -buffered : buffered);
}

bool CVMBufferFile::feof() {
    if (!file_) return assertFailed("m_fp", true);
    return CVMFileSimple::feof() && (!reading_ || position_ == held_);
}

void CVMBufferFile::SetBufferSize(int size) {
    if (!reading_ && held_ > 0 && writeOut()) return;
    size_ = std::clamp<int64_t>(size, smallest, largest);
}

// What a full disk refuses stays in the buffer for the next try.
int CVMBufferFile::writeOut() {
    if (reading_ || held_ == 0) return RESULT_OK;
    turnAround();
    const size_t written = CVMFileSimple::write(buffer_.data(), held_);
    std::memmove(buffer_.data(), buffer_.data() + written, held_ - written);
    held_ -= written;
    writtenOut_ = steadyNow();
    return held_ == 0 ? RESULT_OK : RESULT_FAILURE;
}

void CVMBufferFile::dropReadAhead() {
    ::fseeko(file_.get(), -static_cast<off_t>(held_ - position_), SEEK_CUR);
    position_ = held_ = 0;
}

// stdio wants a positioning between reading and writing.
void CVMBufferFile::turnAround() { ::fseeko(file_.get(), 0, SEEK_CUR); }
