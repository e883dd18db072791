/*
 * Keeps the conference time as an offset to GetTickCount, so that reading it is one addition and
 * nothing has to run. Instance sets the offset on the first use and on the first after Release;
 * SetRootTimestamp replaces it.
 */
#include "kit/base/core/CRelativeTimeStamp.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TimeValue.h"

namespace {
// Never deleted: the threads of the media engine may outlive the conference.
constinit CRelativeTimeStamp conferenceClock;
} // namespace

CRelativeTimeStamp& CRelativeTimeStamp::Instance() {
    if (!conferenceClock.running_.exchange(true)) {
        const uint32_t tick = GetTickCount();
        // Unsigned numbers wrap around: at tick 5000 the offset is 2^32 - 5000, so at tick 5020
        // the sum is 20.
        conferenceClock.aheadOfTick_ = 0 - tick;
        logInfo("CRelativeTimeStamp::CRelativeTimeStamp, m_nRootTimeStamp=0, m_dwSetTimeStamp =",
                tick, " this=", &conferenceClock);
    }
    return conferenceClock;
}

void CRelativeTimeStamp::Release() {
    if (conferenceClock.running_.exchange(false))
        logInfo("CRelativeTimeStamp::~CRelativeTimeStamp, current=", GetTickCount());
}

void CRelativeTimeStamp::SetRootTimestamp(uint32_t root) {
    const uint32_t tick = GetTickCount();
    aheadOfTick_ = root - tick;
    logInfo("CRelativeTimeStamp::SetRootTimestamp, m_nRootTimeStamp=", root,
            ", m_dwSetTimeStamp =", tick);
}

uint32_t CRelativeTimeStamp::GetTimeStamp() const { return GetTickCount() + aheadOfTick_; }
