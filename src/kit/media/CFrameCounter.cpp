#include "kit/media/CFrameCounter.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TimeValue.h"

void CFrameCounter::Start(std::string name, uint32_t intervalMs) {
    name_ = std::move(name);
    interval_ = intervalMs;
    startTick_ = lastTick_ = GetTickCount();
    count_ = 0;
}

void CFrameCounter::Count() {
    ++count_;
    const uint32_t now = GetTickCount();
    if (now - lastTick_ <= interval_) return;
    logInfo(name_, " use ", now - lastTick_, " ms process ", count_, " frame, total time ",
            now - startTick_);
    lastTick_ = now;
    count_ = 0;
}
