#pragma once

#include "kit/base/core/TimeValue.h"

/// How long a receiver waits for missing data before it asks for it: longer when data arrives
/// twice, because then it had asked too early.
class CRequestDelay {
public:
    /// The log names the delay as the member `name` of the class `owner`, for the connection `tp`.
    CRequestDelay(const char* owner, const char* name, const void* tp, CTimeValueWrapper longest)
        : owner_(owner), name_(name), tp_(tp), longest_(longest) {}

    CTimeValueWrapper Get() const { return delay_; }
    void CountReceived() { ++received_; }
    void CountRepeated() { ++repeated_; }

    /// Adjusts the delay every few seconds.
    void CheckRepeat(CTimeValueWrapper now);

private:
    static constexpr CTimeValueWrapper shortest = 300ms;

    const char* const owner_;
    const char* const name_;
    const void* const tp_;
    const CTimeValueWrapper longest_;
    CTimeValueWrapper delay_ = shortest;
    CTimeValueWrapper lastCheck_ = steadyNow();
    uint32_t received_ = 0; // both since the last check
    uint32_t repeated_ = 0;
};
