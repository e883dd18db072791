#include "kit/base/core/TimeValue.h"

#include <atomic>
#include <ctime>

#include "kit/base/core/CLogWrapper.h"

namespace {

CTimeValueWrapper systemNow() {
    return std::chrono::duration_cast<CTimeValueWrapper>(
        std::chrono::steady_clock::now().time_since_epoch());
}

std::atomic<CTimeValueWrapper (*)()> tickSource{systemNow};
std::atomic<uint32_t> tickBase{0};

uint32_t milliseconds() {
    return static_cast<uint32_t>(steadyNow() / std::chrono::milliseconds(1));
}

} // namespace

CTimeValueWrapper steadyNow() { return tickSource.load()(); }

void setTickSource(CTimeValueWrapper (*now)()) { tickSource = now ? now : systemNow; }

uint32_t GetTickCount() { return milliseconds() - tickBase; }

void ResetTickCountBase() {
    tickBase = milliseconds();
    logInfo("ResetTickCountBase, s_process_tick=", tickBase.load());
}

uint32_t secondsSince1970() { return static_cast<uint32_t>(std::time(nullptr)); }
