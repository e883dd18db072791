#include "kit/base/thread/COrderedListTimerQueue.h"

#include <algorithm>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/thread/CThreadManager.h"

int deleteOnNextTimerPass(IReferenceControl* object) {
    const CThreadWrapper* thread = CThreadManager::GetCurrentThread();
    if (!thread && !CThreadManager::IsRunning()) { // nothing of the kits is on the stack
        delete object;
        return RESULT_OK;
    }
    COrderedListTimerQueue* timers = thread ? thread->GetTimerQueue() : nullptr;
    const int result = timers ? timers->DeleteLater(object) : RESULT_NULL_OBJECT;
    if (result != RESULT_OK) logWarn("CTimerDeleteT::Launch, Schedule() failed! rv=", result);
    return result;
}

int COrderedListTimerQueue::Schedule(ITimerHandler* handler, CTimeValueWrapper interval,
                                     int count) {
    if (!handler) return assertFailed("inTh", RESULT_INVALID_ARGUMENT);
    if (interval <= 0us && count != 1)
        return assertFailed("inInterval > CTimeValueWrapper::s_zero || inCount == 1",
                            RESULT_INVALID_ARGUMENT);
    const CTimeValueWrapper now = steadyNow();
    std::scoped_lock lock(lock_);
    if (closed_) return RESULT_WRONG_STATE;
    const bool moved = Erase(handler);
    // What is scheduled during a pass waits for the next one, so that every pass ends.
    const auto due = std::max(now + std::min(interval, noTimeLimit - now), passTime_ + 1us);
    Insert(due, {handler, interval, count});
    return moved ? RESULT_ALREADY_EXISTS : RESULT_OK;
}

int COrderedListTimerQueue::Cancel(ITimerHandler* handler) {
    if (!handler) return assertFailed("inTh", RESULT_INVALID_ARGUMENT);
    std::unique_lock lock(lock_);
    bool found = Erase(handler);
    if (firing_ == handler && firingThread_ != std::this_thread::get_id()) {
        fired_.wait(lock, [&] { return firing_ != handler; });
        found |= Erase(handler); // it may have scheduled itself anew
    }
    return found ? RESULT_OK : RESULT_NOT_FOUND;
}

bool COrderedListTimerQueue::IsScheduled(const ITimerHandler* handler) const {
    std::scoped_lock lock(lock_);
    return dues_.contains(handler);
}

int COrderedListTimerQueue::CheckExpire(CTimeValueWrapper* untilNext) {
    int fired = 0;
    std::unique_lock lock(lock_);
    const CTimeValueWrapper now = passTime_ = steadyNow();
    firingThread_ = std::this_thread::get_id();
    while (!timers_.empty() && timers_.begin()->first.time <= now) {
        const auto [due, timer] = *timers_.begin();
        Erase(timer.handler);
        if (timer.left != 1) {
            // Periods that were missed are skipped.
            const auto next = due.time + ((now - due.time) / timer.interval + 1) * timer.interval;
            Insert(next, {timer.handler, timer.interval, std::max(timer.left - 1, 0)});
        }
        firing_ = timer.handler;
        lock.unlock();
        timer.handler->OnTimeout(now);
        lock.lock();
        firing_ = nullptr;
        fired_.notify_all();
        ++fired;
    }
    passTime_ = {};
    DeleteWaiting(lock);
    if (untilNext)
        *untilNext = timers_.empty() ? noTimeLimit
                                     : std::max(timers_.begin()->first.time - steadyNow(), 0us);
    return fired;
}

int COrderedListTimerQueue::DeleteLater(IReferenceControl* object) {
    std::scoped_lock lock(lock_);
    if (closed_) return RESULT_WRONG_STATE;
    deletions_.push_back(object);
    return RESULT_OK;
}

// Deleting one object may release the last reference to the next.
void COrderedListTimerQueue::DeleteWaiting(std::unique_lock<std::mutex>& lock) {
    while (!deletions_.empty()) {
        const auto objects = std::exchange(deletions_, {});
        lock.unlock();
        for (const IReferenceControl* object : objects) delete object;
        lock.lock();
    }
}

void COrderedListTimerQueue::Close() {
    std::unique_lock lock(lock_);
    DeleteWaiting(lock);
    timers_.clear();
    dues_.clear();
    closed_ = true;
}

bool COrderedListTimerQueue::IsClosed() const {
    std::scoped_lock lock(lock_);
    return closed_;
}

void COrderedListTimerQueue::Insert(CTimeValueWrapper time, const Timer& timer) {
    const Due due{time, --age_};
    timers_.emplace(due, timer);
    dues_.emplace(timer.handler, due);
}

bool COrderedListTimerQueue::Erase(const ITimerHandler* handler) {
    const auto due = dues_.find(handler);
    if (due == dues_.end()) return false;
    timers_.erase(due->second);
    dues_.erase(due);
    return true;
}
