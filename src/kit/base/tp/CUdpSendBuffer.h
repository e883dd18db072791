#pragma once

#include <atomic>
#include <deque>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/tp/TPPdu.h"

class CTPUdpBase;

/// Reliable messages that the peer hasn't acknowledged. They are sent again when it asks for them,
/// and when nothing is heard of them for a while.
class CUdpSendBuffer final : CTimerWrapperSink {
public:
    explicit CUdpSendBuffer(CTPUdpBase& tp) : tp_(tp) {}

    void AddData(CDataPackage&& pdu, uint32_t number);

    /// Takes what the peer says of the reliable series.
    void Ack(const CTPPduNACK& nack);
    void Clear();

    uint32_t GetLength() const { return length_; }
    bool IsFull() const { return length_ >= capacity; }

private:
    struct Sent {
        CDataPackage pdu;
        uint32_t number;
        uint32_t length;
        CTimeValueWrapper time;
    };

    static constexpr uint32_t capacity = 262144;

    void OnTimer(CTimerWrapper* timer) override;
    void RemoveBelow(uint32_t number);
    uint32_t SendAsked(Sent& sent); // both answer its length
    uint32_t SendAgain(Sent& sent);

    CTPUdpBase& tp_;
    std::deque<Sent> sent_;           // numbered without gaps
    std::atomic<uint32_t> length_{0}; // bytes
    uint32_t arrived_ = 0;            // the peer has all below this number
    CTimeValueWrapper lastAcknowledgement_ = steadyNow();
    CTimerWrapper timer_;
};
