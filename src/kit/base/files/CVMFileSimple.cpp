/*
 * Wraps a stdio stream and makes the object for each kind of file. file_ owns the stream from
 * fopen to fclose, and the calls test it first, so an object without a file answers by itself and
 * no null gets to stdio.
 */
#include "kit/base/files/CVMFileSimple.h"

#include <fcntl.h>

#include <cerrno>
#include <cstring>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/files/CVMBufferFile.h"
#include "kit/base/files/CVMFileMemory.h"

CSmartPointerT<IVMFile> CVMFileSimple::Create(int kind) {
    switch (kind) {
        case Simple:
            return new CVMFileSimple;
        case Buffered:
            return new CVMBufferFile;
        case Memory:
            return new CVMFileMemory;
        default:
            return nullptr;
    }
}

int CVMFileSimple::fopen(const std::string& name, const std::string& mode) {
    if (file_) return assertFailed("!m_fp", RESULT_ALREADY_INITIALIZED);
    file_.reset(std::fopen(name.c_str(), mode.c_str()));
    if (!file_) {
        logWarn("CVMFileSimple::fopen,file=", name, ",flag=", mode, ",err=", std::strerror(errno));
        return RESULT_OPEN_FAILED;
    }
    name_ = name;
    return RESULT_OK;
}

int CVMFileSimple::fclose() {
    if (!file_) return RESULT_OK;
    // release() comes first because the stream is gone after std::fclose even if that fails, and
    // file_ must not close it again. Buffered bytes that can't be written show up as a failure
    // here.
    return std::fclose(file_.release()) == 0 ? RESULT_OK : RESULT_FAILURE;
}

int CVMFileSimple::fseek(int64_t offset, int origin) {
    if (!file_) return RESULT_NOT_INITIALIZED;
    return ::fseeko(file_.get(), offset, origin) == 0 ? RESULT_OK : RESULT_FAILURE;
}

int CVMFileSimple::fflush() {
    if (!file_) return RESULT_NOT_INITIALIZED;
    return std::fflush(file_.get()) == 0 ? RESULT_OK : RESULT_FAILURE;
}

int64_t CVMFileSimple::write(const void* data, size_t size) {
    return file_ ? static_cast<int64_t>(std::fwrite(data, 1, size, file_.get())) : 0;
}

int64_t CVMFileSimple::read(void* data, size_t size) {
    return file_ ? static_cast<int64_t>(std::fread(data, 1, size, file_.get())) : 0;
}

int64_t CVMFileSimple::ftell() { return file_ ? ::ftello(file_.get()) : -1; }

bool CVMFileSimple::feof() { return !file_ || std::feof(file_.get()); }

int CVMFileSimple::LockFile(bool lock, bool retry) {
    if (!file_) return assertFailed("m_fp", RESULT_INVALID_ARGUMENT);
    // The zeroed start and length stand for the whole file, however far it grows.
    struct flock whole {};
    whole.l_type = lock ? F_WRLCK : F_UNLCK;
    whole.l_whence = SEEK_SET;
    int result;
    do {
        // F_SETLKW waits for the lock; a signal can cut that short with EINTR, and retry then
        // waits again. The lock belongs to the process, so two objects within it don't keep each
        // other out.
        result = ::fcntl(::fileno(file_.get()), F_SETLKW, &whole);
    } while (result != 0 && retry && (errno == EINTR || errno == EAGAIN));
    return result == 0 ? RESULT_OK : RESULT_FAILURE;
}
