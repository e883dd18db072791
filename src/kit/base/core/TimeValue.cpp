/*
 * Supplies the steady clock, read from CLOCK_BOOTTIME unless setTickSource has put another
 * function in its place, and 32-bit millisecond ticks counted from a base that can be reset.
 */
#include "kit/base/core/TimeValue.h"

#include <atomic>
#include <ctime>

#include "kit/base/core/CLogWrapper.h"

CTimeValueWrapper systemNow() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return std::chrono::duration_cast<CTimeValueWrapper>(std::chrono::seconds(now.tv_sec) +
                                                         std::chrono::nanoseconds(now.tv_nsec));
}

namespace {

std::atomic<CTimeValueWrapper (*)()> tickSource{systemNow};
std::atomic<uint32_t> tickBase{0};

uint32_t milliseconds() {
    return static_cast<uint32_t>(steadyNow() / std::chrono::milliseconds(1));
}

} // namespace

CTimeValueWrapper steadyNow() { return tickSource.load()(); }

void setTickSource(CTimeValueWrapper (*now)()) { tickSource = now ? now : systemNow; }

// Unsigned subtraction stays right when the milliseconds have wrapped since the base was set: 4 -
// 4294967290 gives 10.
uint32_t GetTickCount() { return milliseconds() - tickBase; }

void ResetTickCountBase() {
    tickBase = milliseconds();
    logInfo("ResetTickCountBase, s_process_tick=", tickBase.load());
}

uint32_t secondsSince1970() { return static_cast<uint32_t>(std::time(nullptr)); }
