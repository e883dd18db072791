#include "kit/base/thread/CTaskWrapper.h"

#include <cassert>

#include "kit/base/thread/CMsgQueueBase.h"
#include "kit/base/thread/COrderedListTimerQueue.h"
#include "kit/base/thread/MainThread.h"

CTaskWrapper::CTaskWrapper(ThreadType type, bool withTimers)
    : CThreadWrapper(type, std::make_unique<CMsgQueueBase>(), withTimers) {}

void CTaskWrapper::OnThreadRun() {
    logInfo("CTaskWrapper::OnThreadRun, Begin.");
    while (!IsStopped()) {
        CTimeValueWrapper untilNext = noTimeLimit;
        if (timers_) timers_->CheckExpire(&untilNext);
        msgs_->ProcessMsgs(msgs_->PopOrWaitPendingMsgs(untilNext));
    }
    logInfo("CTaskWrapper::OnThreadRun, End.");
}

void CTaskWrapper::OnHeartBeat() {
    assert(isMainThread());
    if (beating_) return;
    beating_ = true;
    const CSmartPointerT<CThreadWrapper> self = this; // a timer or message may shut the kits down
    timers_->CheckExpire();
    msgs_->ProcessMsgs(msgs_->PopPendingMsgs(10));
    beating_ = false;
}
