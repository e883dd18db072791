#pragma once

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/conference/ping/PingTypes.h"

class CArmPing;

/// Asks the load balancer again and again, until it answers or this is deleted.
class CPingTransport : private CTimerWrapperSink {
public:
    ~CPingTransport() override = default;

    /// The result is that of the first attempt; the next one follows in any case.
    int Start();

protected:
    /// The load balancer's "busy, ask later".
    static constexpr int resultBusy = 81;

    CPingTransport(CArmPing& ping, CTimeValueWrapper retryPause)
        : ping_(ping), retryPause_(retryPause) {}

    virtual int Connect() = 0;
    virtual void Close() = 0;

    void GiveUpAttemptAfter(CTimeValueWrapper time) { timer_.Schedule(this, time, 1); }
    void RetrySoon();
    /// The ping may delete this in the call.
    void HandleAnswer(PingResult answer, const std::string& otherServers);

    CArmPing& ping_;

private:
    void OnTimer(CTimerWrapper* timer) override;

    const CTimeValueWrapper retryPause_;
    CTimeValueWrapper backOff_ = 500ms;
    CTimerWrapper timer_;
};
