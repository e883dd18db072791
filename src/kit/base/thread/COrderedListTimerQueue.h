#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <vector>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/base/core/TimeValue.h"

class ITimerHandler {
public:
    virtual ~ITimerHandler() = default;
    virtual void OnTimeout(CTimeValueWrapper now) = 0;
};

/// The timers of one thread, which fires them between its other work. Classes have CTimerWrapper
/// members rather than use the queue.
class COrderedListTimerQueue {
public:
    /// Count 0 repeats without end. Only a timer that fires once may have no interval.
    /// RESULT_ALREADY_EXISTS when the handler was scheduled before and has been moved.
    int Schedule(ITimerHandler* handler, CTimeValueWrapper interval, int count);

    /// Callable from any thread: the handler isn't called any more when this returns, unless it
    /// is the handler itself that calls.
    int Cancel(ITimerHandler* handler);

    bool IsScheduled(const ITimerHandler* handler) const;

    /// Deletes the object at the end of the next pass.
    int DeleteLater(IReferenceControl* object);

    /// Fires what is due and answers how many; untilNext is noTimeLimit without a further timer.
    int CheckExpire(CTimeValueWrapper* untilNext = nullptr);

    /// The thread ends: forgets all timers and deletes what waits for it.
    void Close();
    bool IsClosed() const;

private:
    // The newest of those due at the same time goes first.
    struct Due {
        CTimeValueWrapper time;
        int64_t age;
        auto operator<=>(const Due&) const = default;
    };
    struct Timer {
        ITimerHandler* handler;
        CTimeValueWrapper interval;
        int left; // 0 for ever
    };

    void Insert(CTimeValueWrapper time, const Timer& timer);
    bool Erase(const ITimerHandler* handler);
    void DeleteWaiting(std::unique_lock<std::mutex>& lock);

    mutable std::mutex lock_;
    std::condition_variable fired_;
    std::map<Due, Timer> timers_;
    std::unordered_map<const ITimerHandler*, Due> dues_;
    std::vector<IReferenceControl*> deletions_;
    int64_t age_ = 0;
    CTimeValueWrapper passTime_{}; // while a pass runs
    ITimerHandler* firing_ = nullptr;
    std::thread::id firingThread_;
    bool closed_ = false;
};
