/*
 * Judges each package by a burst count and a byte budget, both under one lock.
 */
#include "kit/conference/room/SendLimits.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"

int SendLimits::Admit(SendFlags flags, uint32_t length) {
    std::scoped_lock lock(lock_);
    const auto now = steadyNow();
    const bool exempt = kindOf(flags) == SendFlags::Command || hasAny(flags, SendFlags::Exempt);

    // Packages at 0, 1 and 2 ms pass, one at 4 ms is refused, one at 5 ms starts anew.
    if (!exempt && kindOf(flags) != SendFlags::Voice) {
        if (burstCount_ == 0 || now - burstStart_ >= 5ms) {
            burstStart_ = now;
            burstCount_ = 0;
        } else if (burstCount_ >= 3) {
            logWarn("CArmSession::SendData, SEND TOO MANY PACKAGE IN A LOOP1 this=", this);
            return RESULT_NO_ROOM;
        }
    }
    ++burstCount_;

    if (exempt || bytesPerSecond_ == 0) return RESULT_OK;
    if (now - budgetStart_ > 1s) {
        budgetStart_ = now;
        bytesLeft_ = bytesPerSecond_;
    }
    if (bytesLeft_ < 1) return RESULT_FAILURE;
    // May go below zero: with 1 byte left, 5000 still pass, and the next refill forgives the debt.
    bytesLeft_ -= length;
    return RESULT_OK;
}

void SendLimits::SetBytesPerSecond(int64_t bytes) {
    std::scoped_lock lock(lock_);
    bytesPerSecond_ = bytesLeft_ = bytes;
}
