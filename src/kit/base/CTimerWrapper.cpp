/*
 * Ties a timer to the queue of the thread that schedules it. Schedule adopts and keeps that queue,
 * and OnTimeout passes each expiry to the sink, which must therefore outlive the schedule.
 */
#include "kit/base/CTimerWrapper.h"

#include "kit/base/CThreadManager.h"
#include "kit/base/ResultCodes.h"

namespace {

std::shared_ptr<COrderedListTimerQueue> currentQueue() {
    const CThreadWrapper* thread = CThreadManager::GetCurrentThread();
    return thread ? thread->GetTimerQueue() : nullptr;
}

} // namespace

int CTimerWrapper::Schedule(CTimerWrapperSink* sink, CTimeValueWrapper interval, int count) {
    const auto current = currentQueue();
    // Only a missing or closed queue is replaced. One still open stays, so a call from another
    // thread fails the comparison below.
    if (!queue_ || queue_->IsClosed()) queue_ = current;
    if (!queue_) {
        logWarn("CTimerWrapper::Schedule, timerQueue is null! this=", this);
        return RESULT_NULL_OBJECT;
    }
    if (queue_ != current) {
        logError("CTimerWrapper::Schedule, thread not match! this=", this);
        return RESULT_FAILURE;
    }
    sink_ = sink;
    const int result = queue_->Schedule(this, interval, count);
    return result == RESULT_ALREADY_EXISTS ? RESULT_OK : result;
}

int CTimerWrapper::Cancel() {
    if (queue_) queue_->Cancel(this);
    // Cancelled from another thread, the timer forgets its queue and can be scheduled on a new
    // one.
    if (queue_ != currentQueue()) queue_.reset();
    return RESULT_OK;
}

void CTimerWrapper::Detach() {
    Cancel();
    queue_.reset();
}

void CTimerWrapper::OnTimeout(CTimeValueWrapper) { sink_->OnTimer(this); }
