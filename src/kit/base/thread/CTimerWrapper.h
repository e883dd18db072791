#pragma once

#include "kit/base/thread/COrderedListTimerQueue.h"
#include "kit/base/thread/CThreadWrapper.h"

class CTimerWrapper;

class CTimerWrapperSink {
public:
    virtual ~CTimerWrapperSink() = default;
    virtual void OnTimer(CTimerWrapper* timer) = 0;
};

/// A timer of the kits. It belongs to the thread that first schedules it and fires there; it is
/// cancelled with its owner.
class CTimerWrapper final : public ITimerHandler {
public:
    CTimerWrapper() = default;
    CTimerWrapper(const CTimerWrapper&) = delete;
    CTimerWrapper& operator=(const CTimerWrapper&) = delete;
    ~CTimerWrapper() override { Cancel(); }

    /// Count 0 repeats until cancelled, count n fires n times. A running timer starts anew.
    int Schedule(CTimerWrapperSink* sink, CTimeValueWrapper interval, int count = 0);

    /// No call comes any more when this returns. Any thread may cancel; a foreign one also frees
    /// the timer for the next thread that schedules it.
    int Cancel();

    /// Cancels, and lets the next thread that schedules the timer have it.
    void Detach();

    bool IsScheduled() const { return owner_ && owner_->GetTimerQueue()->IsScheduled(this); }

private:
    void OnTimeout(CTimeValueWrapper now) override;

    CTimerWrapperSink* sink_ = nullptr;
    CSmartPointerT<CThreadWrapper> owner_; // one with timers
};
