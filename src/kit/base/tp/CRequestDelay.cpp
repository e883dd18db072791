/*
 * Adapts a delay to the share of data that came twice, at most once in 5 s.
 */
#include "kit/base/tp/CRequestDelay.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"

void CRequestDelay::CheckRepeat(CTimeValueWrapper now) {
    const CTimeValueWrapper passed = now - lastCheck_;
    if (passed < 5s) return;

    const uint32_t percent = uint64_t{repeated_} * 100 / received_;
    // 3 repeats in 100 add 30 ms; less than 1 percent takes 20 ms off.
    delay_ += percent > 0 ? percent * 10ms : -20ms;
    delay_ = std::clamp(delay_, shortest, longest_);
    if (percent >= 3)
        logInfo(owner_, "::CheckRepeat,m_dwDumpRepeatNum=", repeated_,
                ", m_dwDumpRecvNum=", received_, ", nNum=", percent, ", DIFF=", passed / 1ms, ", ",
                name_, "=", delay_ / 1ms, ",m_pTP=", tp_);
    lastCheck_ = now;
    received_ = repeated_ = 0;
}
