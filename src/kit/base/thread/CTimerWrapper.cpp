/*
 * Ties a timer to the thread that schedules it and hands each expiry to a sink. Schedule takes the
 * calling thread as owner when there is none or the owner's timer queue has closed, and refuses
 * other threads. The counted reference to the owner keeps its timer queue reachable after the
 * thread has ended.
 */
#include "kit/base/thread/CTimerWrapper.h"

#include "kit/base/core/ResultCodes.h"
#include "kit/base/thread/CThreadManager.h"

int CTimerWrapper::Schedule(CTimerWrapperSink* sink, CTimeValueWrapper interval, int count) {
    if (!owner_ || owner_->GetTimerQueue()->IsClosed()) {
        CThreadWrapper* current = CThreadManager::GetCurrentThread();
        owner_ = current && current->GetTimerQueue() ? current : nullptr;
    }
    if (!owner_) {
        logWarn("CTimerWrapper::Schedule, timerQueue is null! this=", this);
        return RESULT_NULL_OBJECT;
    }
    if (!owner_->IsCurrent()) {
        logError("CTimerWrapper::Schedule, thread not match! open threadid=0x",
                 Hex{owner_->GetId()}, " this=", this);
        return RESULT_FAILURE;
    }
    // Ends a running schedule first. On the owner's thread Cancel keeps owner_, which is needed
    // below.
    Cancel();
    sink_ = sink;
    const int result = owner_->GetTimerQueue()->Schedule(this, interval, count);
    if (result != RESULT_OK)
        logError("CTimerWrapper::Schedule, can't schedule, rv=", result, " this=", this);
    return result;
}

int CTimerWrapper::Cancel() {
    if (!owner_) return RESULT_OK;
    const bool wasScheduled = owner_->GetTimerQueue()->Cancel(this) == RESULT_OK;
    if (owner_->IsCurrent()) return RESULT_OK;
    if (wasScheduled)
        logError("CTimerWrapper::Cancel, thread not match! open threadid=0x", Hex{owner_->GetId()},
                 ", current thread=0x", Hex{pthread_self()}, " this=", this);
    // Only a foreign thread gets here, and its cancelling leaves the timer without an owner.
    owner_.reset();
    return RESULT_OK;
}

void CTimerWrapper::Detach() {
    Cancel();
    owner_.reset();
}

void CTimerWrapper::OnTimeout(CTimeValueWrapper) { sink_->OnTimer(this); }
