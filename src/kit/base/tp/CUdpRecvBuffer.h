#pragma once

#include <map>
#include <optional>
#include <string>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/tp/CRequestDelay.h"
#include "kit/base/tp/TPPdu.h"

class CTPUdpBase;

/// Puts the reliable messages in order, joins those that were split, and asks for what is missing.
class CUdpRecvBuffer final : CTimerWrapperSink {
public:
    explicit CUdpRecvBuffer(CTPUdpBase& tp) : tp_(tp) {}

    /// The total is that of the whole message, which the first piece of a split one tells.
    void RecvData(uint32_t number, CDataPackage& payload, std::optional<uint32_t> total);
    void Clear();

private:
    struct Waiting {
        CDataPackage payload;
        std::optional<uint32_t> total;
        CTimeValueWrapper time; // of its arrival, or of the last request for what is before it
    };

    void OnTimer(CTimerWrapper* timer) override;
    void KeepWaiting(uint32_t number, const CDataPackage& payload, std::optional<uint32_t> total);
    bool DeliverNext(CDataPackage& payload, std::optional<uint32_t> total);
    void CheckRequest(bool onTimer);
    std::vector<uint32_t> FindMissing(CTimeValueWrapper now);
    bool IsGivenUp(const std::vector<uint32_t>& missing, CTimeValueWrapper now);

    CTPUdpBase& tp_;
    uint32_t nextNumber_ = 0; // the next number to deliver
    std::map<uint32_t, Waiting> waiting_;
    uint32_t waitingBytes_ = 0;
    std::string joined_;                  // the pieces of a split message so far
    std::optional<uint32_t> joinedTotal_; // while one is being joined
    uint32_t delivered_ = 0;              // bytes since the last acknowledgement by volume
    CRequestDelay requestInterval_{"CUdpRecvBuffer", "m_dwReqeustInterval", &tp_, 1500ms};
    std::optional<uint32_t> firstMissing_; // of the present request
    CTimeValueWrapper giveUpTime_{};       // for that number
    CTimerWrapper timer_;
};
