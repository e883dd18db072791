#pragma once

#include <mutex>

#include "kit/base/core/TimeValue.h"
#include "kit/conference/messages/Ids.h"

/// Keeps one session from flooding the connection. Any thread may ask.
class SendLimits {
public:
    /// Counts the package. RESULT_NO_ROOM: the fourth in 5 ms; RESULT_FAILURE: the bytes for this
    /// second are spent.
    int Admit(SendFlags flags, uint32_t length);
    void SetBytesPerSecond(int64_t bytes); // 0: any number

private:
    std::mutex lock_;
    CTimeValueWrapper burstStart_{};
    uint32_t burstCount_ = 0;
    CTimeValueWrapper budgetStart_ = steadyNow();
    int64_t bytesPerSecond_ = 0;
    int64_t bytesLeft_ = 0;
};
