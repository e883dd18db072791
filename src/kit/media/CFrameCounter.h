#pragma once

#include <cstdint>
#include <string>

#include "kit/base/core/TimeValue.h"

/// Writes the rate of a media path to the log now and then. One thread at a time uses it.
class CFrameCounter {
public:
    void Start(std::string name, CTimeValueWrapper interval);
    void Count();

private:
    std::string name_;
    CTimeValueWrapper interval_{};
    CTimeValueWrapper start_{};
    CTimeValueWrapper last_{};
    uint32_t count_ = 0;
};
