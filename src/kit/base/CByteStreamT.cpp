/*
 * Appends to a vector that grows as needed, so a write takes all its bytes.
 */
#include "kit/base/CByteStreamT.h"

int CGrowableBuffer::Write(const void* source, uint32_t count, uint32_t* written) {
    const auto* bytes = static_cast<const uint8_t*>(source);
    data_.insert(data_.end(), bytes, bytes + count);
    if (written) *written = count;
    return RESULT_OK;
}
