/*
 * Delivers numbered real-time data and keeps track of its gaps. RecvData delivers at once or, when
 * ordered, stores what is ahead; waiting_ notes the number in both cases, so that repeats are
 * known and gaps can be asked for. TakeReady moves nextNumber_ over what follows on, and gives up
 * gaps that are too old or have too much behind them, while OnTimer gives up those of ordered data
 * by waiting time. SendAck then sends a request or an acknowledgement if one is due.
 */
#include "kit/base/tp/CUdpRecvBufferRTT.h"

#include <algorithm>

#include "kit/base/tp/CTPUdpBase.h"

namespace {

// The receiver keeps one window for all channels, and names this channel when it asks the sender.
constexpr uint8_t requestChannel = 1;
constexpr uint32_t largestGap = 40; // numbers asked for at once, of one gap
constexpr auto oldest = 10s;

// How much may wait behind a gap. The sender keeps only its last 512 messages, so with more the gap
// stays for good.
constexpr size_t mostWaiting = 4096;
constexpr size_t mostWaitingBytes = 8 << 20;

} // namespace

void CUdpRecvBufferRTT::RecvData(uint32_t number, CDataPackage& payload) {
    const CTimeValueWrapper now = steadyNow();
    ++received_;
    delay_.CountReceived();
    if (number < nextNumber_ || waiting_.contains(number)) return OnRepeated(number, now);

    // Read once, as another thread may switch the mode between the uses below.
    const bool ordered = ordered_;
    if (ordered && !timer_.IsScheduled()) timer_.Schedule(this, 300ms);
    if (number == nextNumber_) {
        ++nextNumber_;
        if (!tp_.DeliverNumbered(payload)) return;
    } else if (ordered) {
        waiting_.emplace(number, Waiting{now, now, payload.DuplicatePackage()});
        waitingBytes_ += payload.GetPackageLength();
    } else {
        waiting_.emplace(number, Waiting{now, now, std::nullopt});
        if (!tp_.DeliverNumbered(payload)) return;
    }
    if (!TakeReady(number, now)) return;
    delay_.CheckRepeat(now);
    SendAck(now);
}

void CUdpRecvBufferRTT::OnRepeated(uint32_t number, CTimeValueWrapper now) {
    ++repeated_;
    logWarn("CUdpRecvBufferRTT::RecvData", number < nextNumber_ ? 1 : 2, ", recv less sn=", number,
            ", m_nCallbackSN=", nextNumber_, ",m_dwRepeatNum=", repeated_,
            ",m_dwRecvNum=", received_, ", m_dwMissNum=", missed_);
    delay_.CountRepeated();
    delay_.CheckRepeat(now);
}

/// Moves on over what has come in order, and over gaps that nothing will fill any more. False when
/// the connection has ended.
bool CUdpRecvBufferRTT::TakeReady(uint32_t received, CTimeValueWrapper now) {
    while (!waiting_.empty()) {
        const auto& [number, front] = *waiting_.begin();
        if (number != nextNumber_) {
            const bool isStale = !ordered_ && now >= front.received + oldest;
            const bool isFull = waiting_.size() > mostWaiting || waitingBytes_ > mostWaitingBytes;
            if (!isStale && !isFull) return true;
            logWarn("CUdpRecvBufferRTT::RecvData,too large,dwCur=", now / 1ms,
                    ",recvtime=", front.received / 1ms, ",sdsn=", number, ",sn=", received);
        }
        if (!TakeFront()) return false;
    }
    return true;
}

bool CUdpRecvBufferRTT::TakeFront() {
    auto front = waiting_.extract(waiting_.begin());
    // With nextNumber_ at 5 and 8 in front, 5 to 7 count as missed and 9 is expected next.
    missed_ += front.key() - nextNumber_;
    nextNumber_ = front.key() + 1;
    std::optional<CDataPackage>& payload = front.mapped().payload;
    // Judged by the payload and not by ordered_, as entries of both modes can be mixed after a
    // switch.
    if (!payload) return true;
    waitingBytes_ -= payload->GetPackageLength();
    return tp_.DeliverNumbered(*payload);
}

void CUdpRecvBufferRTT::OnTimer(CTimerWrapper*) {
    if (!ordered_) return;

    const CTimeValueWrapper now = steadyNow();
    const std::chrono::milliseconds longest = maxWait_;
    uint32_t taken = 0;
    while (!waiting_.empty()) {
        const auto& [number, front] = *waiting_.begin();
        const uint32_t gap = number - nextNumber_;
        // With the default of 1000 ms, a single missing number holds back what is behind it for
        // 500 ms, a longer gap for the full time. A message that follows on directly has a gap of
        // 0 and goes out in the same tick.
        if (gap > 0 && now < front.received + (gap > 1 ? longest : longest / 2)) break;
        ++taken;
        if (!TakeFront()) return;
    }
    if (taken > 0)
        logInfo("CUdpRecvBufferRTT::OnTimer,  m_nCallbackSN=", nextNumber_,
                ",m_dwRepeatNum=", repeated_, ",m_dwRecvNum=", received_, ", m_dwMissNum=", missed_,
                ",nCallNum=", taken, ",m_pTP=", &tp_);
    SendAck(now);
}

void CUdpRecvBufferRTT::SendAck(CTimeValueWrapper now) {
    std::vector<uint32_t> missing = FindMissing(now);
    if (!missing.empty()) {
        logInfo("CUdpRecvBufferRTT::SendAck,reqeus size=", missing.size(),
                ", first=", missing.front(), ", last=", missing.back(),
                ", m_nCallbackSN=", nextNumber_, ",m_pTP=", &tp_);
        tp_.Send(CTPPduNACK::missing(requestChannel, std::move(missing)));
    } else if (nextNumber_ != 0 && now - lastAcknowledgement_ > 1s) {
        // The test for 0 above matters here: before the first number has been passed, the
        // subtraction would wrap to 4294967295.
        tp_.Send(CTPPduNACK::acknowledge(requestChannel, nextNumber_ - 1));
    } else {
        return;
    }
    // A request counts as well, so a plain acknowledgement comes only after more than a second
    // without either.
    lastAcknowledgement_ = now;
}

/// The missing numbers before messages that have waited long enough, which then wait anew.
std::vector<uint32_t> CUdpRecvBufferRTT::FindMissing(CTimeValueWrapper now) {
    std::vector<uint32_t> missing;
    uint32_t next = nextNumber_;
    for (auto& [number, waiting] : waiting_) {
        // With nextNumber_ at 5, and 7, 8 and 100 waiting and due, the list is 5, 6 and 9 to 48.
        // An entry that isn't due is passed over, and later gaps are still looked at.
        if (number != next && now >= waiting.requested + delay_.Get()) {
            waiting.requested = now;
            const uint32_t end = next + std::min(number - next, largestGap);
            while (next != end) missing.push_back(next++);
            // Before the last gap there are at most 40 numbers, and it adds up to 40, so a list
            // has no more than 80 and fits the 255 of the message.
            if (missing.size() > largestGap) break;
        }
        next = number + 1;
    }
    return missing;
}

void CUdpRecvBufferRTT::Clear() {
    timer_.Cancel();
    waiting_.clear();
    waitingBytes_ = 0;
}
