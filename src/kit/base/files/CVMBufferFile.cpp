#include "kit/base/files/CVMBufferFile.h"

#include <algorithm>
#include <utility>

#include "kit/base/core/ResultCodes.h"

int CVMBufferFile::fopen(const std::string& name, const std::string& mode) {
    if (file_) return assertFailed("!m_fp", RESULT_NOT_INITIALIZED);
    if (const int result = CVMFileSimple::fopen(name, mode)) return result;
    SetBufferSize(largest);
    flushed_ = steadyNow();
    return RESULT_OK;
}

int CVMBufferFile::fflush() {
    flushed_ = steadyNow();
    return CVMFileSimple::fflush();
}

int64_t CVMBufferFile::write(const void* data, size_t size) {
    if (!file_) return assertFailed("m_fp", -1);
    TurnTo(true);
    const int64_t written = CVMFileSimple::write(data, size);
    if (steadyNow() - flushed_ > 5s) fflush();
    return written;
}

int64_t CVMBufferFile::read(void* data, size_t size) {
    if (!file_) return assertFailed("m_fp", -1);
    TurnTo(false);
    return CVMFileSimple::read(data, size);
}

void CVMBufferFile::SetBufferSize(int size) {
    if (file_) std::setvbuf(file_.get(), buffer_.data(), _IOFBF, std::clamp(size, 1024, largest));
}

// stdio wants a positioning between reading and writing.
void CVMBufferFile::TurnTo(bool writing) {
    if (std::exchange(writing_, writing) != writing) CVMFileSimple::fseek(0, SEEK_CUR);
}
