/*
 * Counts frames and logs their number at the first one that comes later than the interval after
 * the last report; a path that stands still logs nothing, since only Count() looks at the clock.
 */
#include "kit/media/CFrameCounter.h"

#include "kit/base/core/CLogWrapper.h"

void CFrameCounter::Start(std::string name, CTimeValueWrapper interval) {
    name_ = std::move(name);
    interval_ = interval;
    start_ = last_ = steadyNow();
    count_ = 0;
}

void CFrameCounter::Count() {
    ++count_;
    const auto now = steadyNow();
    if (now - last_ <= interval_) return;
    logInfo(name_, " use ", (now - last_) / 1ms, " ms process ", count_, " frame, total time ",
            (now - start_) / 1ms);
    last_ = now;
    count_ = 0;
}
