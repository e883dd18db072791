/*
 * Appends bytes to a vector and turns a failed allocation into a result code, with the count of
 * written bytes at 0.
 */
#include "kit/base/core/CByteStreamT.h"

#include <new>

int CGrowableBuffer::Write(const void* source, uint32_t count, uint32_t* written) {
    const auto* bytes = static_cast<const uint8_t*>(source);
    if (written) *written = 0;
    try {
        data_.insert(data_.end(), bytes, bytes + count);
    } catch (const std::bad_alloc&) {
        return RESULT_OUT_OF_MEMORY;
    }
    if (written) *written = count;
    return RESULT_OK;
}
