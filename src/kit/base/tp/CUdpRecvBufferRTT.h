#pragma once

#include <atomic>
#include <map>
#include <optional>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/tp/CRequestDelay.h"
#include "kit/base/tp/TPPdu.h"

class CTPUdpBase;

/// Receives real-time data. Lost numbers are asked for, but not waited for longer than they are
/// worth: unordered data is delivered as it comes, ordered data skips a gap after a while.
class CUdpRecvBufferRTT final : CTimerWrapperSink {
public:
    explicit CUdpRecvBufferRTT(CTPUdpBase& tp) : tp_(tp) {}

    void SetOrdered(bool ordered) { ordered_ = ordered; }                // from any thread
    void SetMaxWait(std::chrono::milliseconds wait) { maxWait_ = wait; } // from any thread

    void RecvData(uint32_t number, CDataPackage& payload);
    void Clear();

private:
    struct Waiting {
        CTimeValueWrapper received;
        CTimeValueWrapper requested;         // when the numbers before it were asked for
        std::optional<CDataPackage> payload; // none when it was delivered at once
    };

    void OnTimer(CTimerWrapper* timer) override;
    void OnRepeated(uint32_t number, CTimeValueWrapper now);
    bool TakeReady(uint32_t received, CTimeValueWrapper now);
    bool TakeFront();
    void SendAck(CTimeValueWrapper now);
    std::vector<uint32_t> FindMissing(CTimeValueWrapper now);

    CTPUdpBase& tp_;
    std::atomic<bool> ordered_{false};
    std::atomic<std::chrono::milliseconds> maxWait_{1000ms};
    uint32_t nextNumber_ = 0; // the next number expected
    std::map<uint32_t, Waiting> waiting_;
    size_t waitingBytes_ = 0;
    CRequestDelay delay_{"CUdpRecvBufferRTT", "m_dwDelay", &tp_, 800ms};
    CTimeValueWrapper lastAcknowledgement_{};
    CTimerWrapper timer_;
    uint32_t received_ = 0;
    uint32_t missed_ = 0;
    uint32_t repeated_ = 0;
};
