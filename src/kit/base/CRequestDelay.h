#pragma once

#include "kit/base/TimeValue.h"

/// How long a receiver waits for missing data before it asks for it: longer when data arrives
/// twice, because then it had asked too early.
class CRequestDelay {
public:
    CRequestDelay(const char* owner, CTimeValueWrapper longest)
        : owner_(owner), longest_(longest) {}

    CTimeValueWrapper Get() const { return delay_; }
    void CountReceived() { ++m_dwDumpRecvNum; }
    void CountRepeated() { ++m_dwDumpRepeatNum; }

    /// Adjusts the delay every few seconds.
    void CheckRepeat(CTimeValueWrapper now);

private:
    static constexpr CTimeValueWrapper shortest = 300ms;

    const char* const owner_; // in the log
    const CTimeValueWrapper longest_;
    CTimeValueWrapper delay_ = shortest;
    CTimeValueWrapper lastCheck_ = steadyNow();
    uint32_t m_dwDumpRecvNum = 0; // both since the last check
    uint32_t m_dwDumpRepeatNum = 0;
};
