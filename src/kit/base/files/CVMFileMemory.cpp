/*
 * Serves reads from a copy of the string given to fopen. fopen and fseek keep position_ between 0
 * and the size, and read relies on that, since copy throws for a start behind the end.
 */
#include "kit/base/files/CVMFileMemory.h"

#include <algorithm>
#include <cstdio>

int CVMFileMemory::fopen(const std::string& content, const std::string& mode) {
    if (mode.empty()) return assertFailed("!flag.empty()", RESULT_INVALID_ARGUMENT);
    if (mode[0] == 'a' || mode[0] == 'w') return RESULT_NOT_SUPPORTED;
    content_ = content;
    position_ = 0;
    return RESULT_OK;
}

int CVMFileMemory::fseek(int64_t offset, int origin) {
    const int64_t size = std::ssize(content_);
    int64_t from;
    switch (origin) {
        case SEEK_SET:
            from = 0;
            break;
        case SEEK_CUR:
            from = position_;
            break;
        case SEEK_END:
            from = size;
            break;
        default:
            return RESULT_INVALID_ARGUMENT;
    }
    // With size 10 and position 4, SEEK_CUR by 8 exceeds the 6 left and gives 10, and by -7 gives
    // 0. Comparing before adding keeps a huge offset from overflowing.
    position_ = offset > size - from ? size : std::max<int64_t>(from + offset, 0);
    return RESULT_OK;
}

int64_t CVMFileMemory::read(void* data, size_t size) {
    const auto part =
        static_cast<int64_t>(content_.copy(static_cast<char*>(data), size, position_));
    position_ += part;
    return part;
}
