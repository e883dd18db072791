/*
 * Puts a buffer of 64 KB under the stdio file of the base class and flushes it when a write comes
 * late enough after the last flush. Reading and writing both go through TurnTo first, which
 * remembers what was done last. stdio works in buffer_, so the file must be closed before that
 * member goes, as the destructor does.
 */
#include "kit/base/files/CVMBufferFile.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "kit/base/core/ResultCodes.h"

int CVMBufferFile::fopen(const std::string& name, const std::string& mode) {
    if (file_) return assertFailed("!m_fp", RESULT_NOT_INITIALIZED);
    if (const int result = CVMFileSimple::fopen(name, mode)) return result;
    // setvbuf has to come before the first read or write on the file.
    SetBufferSize(largest);
    flushed_ = steadyNow();
    return RESULT_OK;
}

int CVMBufferFile::fseek(int64_t offset, int origin) {
    if (!file_) return assertFailed("m_fp", RESULT_NOT_INITIALIZED);
    if (CVMFileSimple::fseek(offset, origin) == RESULT_OK) return RESULT_OK;
    logInfo("CVMBufferFile::fseek, offset=", offset, ", errrason=", std::strerror(errno),
            " this=", this);
    return RESULT_FAILURE;
}

int CVMBufferFile::fflush() {
    if (!file_) return assertFailed("m_fp", RESULT_NOT_INITIALIZED);
    // Set even when the flush fails, so the next one that write starts is again more than 5
    // seconds off.
    flushed_ = steadyNow();
    return CVMFileSimple::fflush();
}

// After a flush at second 10, writes at 12 and 15 just gather, and one at 16 flushes.
int64_t CVMBufferFile::write(const void* data, size_t size) {
    if (!file_) return assertFailed("m_fp", -1);
    TurnTo(true);
    const int64_t written = CVMFileSimple::write(data, size);
    // What a full disk refuses is lost: stdio doesn't keep it.
    if (steadyNow() - flushed_ > 5s && fflush() != RESULT_OK) return 0;
    return written;
}

int64_t CVMBufferFile::read(void* data, size_t size) {
    if (!file_) return assertFailed("m_fp", -1);
    TurnTo(false);
    const int64_t given = CVMFileSimple::read(data, size);
    // A look ahead has feof() tell the end right behind the last byte.
    if (const int next = std::fgetc(file_.get()); next != EOF) std::ungetc(next, file_.get());
    return given;
}

int64_t CVMBufferFile::ftell() { return file_ ? CVMFileSimple::ftell() : assertFailed("m_fp", -1); }

bool CVMBufferFile::feof() { return file_ ? CVMFileSimple::feof() : assertFailed("m_fp", true); }

void CVMBufferFile::SetBufferSize(int size) {
    // buffer_ has 65536 bytes, and a larger size would let stdio run past it: 100 becomes 1024 and
    // 100000 becomes 65536.
    if (file_) std::setvbuf(file_.get(), buffer_.data(), _IOFBF, std::clamp(size, 1024, largest));
}

// stdio wants a positioning between reading and writing.
void CVMBufferFile::TurnTo(bool writing) {
    // Moving by 0 from the current place satisfies stdio and keeps the position.
    if (std::exchange(writing_, writing) != writing) CVMFileSimple::fseek(0, SEEK_CUR);
}
