/*
 * Turns numbered pieces that arrive in any order into whole messages in the sender's order.
 * RecvData hands the expected number to DeliverNext and then drains waiting_ as far as it follows
 * on; later numbers go to KeepWaiting. Each piece that isn't a repeat, and each timer tick, then
 * runs CheckRequest, which asks for gaps or acknowledges. By then waiting_ holds only numbers
 * above nextNumber_, so the first missing number is nextNumber_ itself.
 */
#include "kit/base/tp/CUdpRecvBuffer.h"

#include "kit/base/tp/CTPUdpBase.h"

namespace {

constexpr uint32_t acknowledgeAfter = 8192; // bytes
constexpr size_t largestRequest = 17;       // numbers
constexpr auto giveUpAfter = 120s;

// A sender may have a whole message of the largest size under way behind a gap.
constexpr size_t largestWaiting = size_t{2} * CTPBase::messageLimit;
constexpr size_t costOfWaiting = 128; // of each piece, besides its bytes

} // namespace

void CUdpRecvBuffer::RecvData(uint32_t number, CDataPackage& payload,
                              std::optional<uint32_t> total) {
    if (!timer_.IsScheduled()) timer_.Schedule(this, 400ms);
    requestInterval_.CountReceived();

    if (number < nextNumber_ || waiting_.contains(number)) {
        logInfo("CUdpRecvBuffer::RecvData, re-receive data", number < nextNumber_ ? "" : "2",
                ", sn=", number, ", m_pTP=", &tp_);
        requestInterval_.CountRepeated();
        requestInterval_.CheckRepeat(steadyNow());
        return;
    }
    if (number > nextNumber_) {
        KeepWaiting(number, payload, total);
    } else {
        if (!DeliverNext(payload, total)) return;
        while (!waiting_.empty() && waiting_.begin()->first == nextNumber_) {
            auto next = waiting_.extract(waiting_.begin());
            // Taken off before DeliverNext gets the payload, which it may change: the sum must
            // match what KeepWaiting added.
            waitingBytes_ -= next.mapped().payload.GetPackageLength() + costOfWaiting;
            if (!DeliverNext(next.mapped().payload, next.mapped().total)) return;
        }
    }
    requestInterval_.CheckRepeat(steadyNow());
    CheckRequest(false);
}

void CUdpRecvBuffer::KeepWaiting(uint32_t number, const CDataPackage& payload,
                                 std::optional<uint32_t> total) {
    const size_t cost = payload.GetPackageLength() + costOfWaiting;
    if (waitingBytes_ + cost > largestWaiting) return; // as if lost: it is asked for again
    waitingBytes_ += cost;
    waiting_.emplace(number, Waiting{payload.DuplicatePackage(), total, steadyNow()});
}

/// False when the connection has ended.
bool CUdpRecvBuffer::DeliverNext(CDataPackage& payload, std::optional<uint32_t> total) {
    ++nextNumber_;
    delivered_ += payload.GetPackageLength();
    if (total) {
        joined_.clear();
        joinedTotal_ = total;
    }
    if (!joinedTotal_) return tp_.DeliverNumbered(payload);

    joined_ += payload.FlattenPackage();
    const uint32_t announced = *joinedTotal_;
    // With 3000 announced, pieces of 1200, 1200 and 600 complete the message at the third; a third
    // piece of 700 makes 3100 and is a protocol error.
    if (joined_.size() > announced || announced > CTPBase::messageLimit) {
        logError("CUdpRecvBuffer::RecvData, wrong length, total=", announced,
                 ",len=", joined_.size(), ",m_pTP=", &tp_);
        tp_.OnProtocolError();
        return false;
    }
    if (joined_.size() < announced) return true;
    // Reset before the delivery, so that the next piece without a total counts as a message of its
    // own.
    joinedTotal_.reset();
    const std::string message = std::exchange(joined_, {});
    CDataPackage whole = CDataPackage::View(message.data(), message.size());
    return tp_.DeliverNumbered(whole);
}

void CUdpRecvBuffer::OnTimer(CTimerWrapper*) { CheckRequest(true); }

void CUdpRecvBuffer::CheckRequest(bool onTimer) {
    const CTimeValueWrapper now = steadyNow();
    // While something waits, delivered_ keeps growing, and the acknowledgement comes with the
    // first check after the gap has closed.
    const bool muchArrived = delivered_ >= acknowledgeAfter && waiting_.empty();
    if (muchArrived) delivered_ = 0;

    std::vector<uint32_t> missing = FindMissing(now);
    if (missing.empty()) {
        if (onTimer || muchArrived) tp_.Send(CTPPduNACK::acknowledge(0, nextNumber_));
        return;
    }
    if (IsGivenUp(missing, now)) {
        logInfo("CUdpRecvBuffer::CheckRequest,too long to wait the re-send,disconect it,m_pTP=",
                &tp_);
        tp_.OnDisconnect(RESULT_DATA_LOST, nullptr);
        return;
    }
    logInfo("CUdpRecvBuffer::CheckRequest, nRequestNum=", missing.size(),
            ", first=", missing.front(), ", last=", missing.back(), ", m_nCallbackSN=", nextNumber_,
            ",m_pTP=", &tp_);
    // The sender takes the first number of the list as an acknowledgement of all below it, so no
    // separate one is needed.
    tp_.Send(CTPPduNACK::missing(0, std::move(missing)));
}

/// The missing numbers before messages that have waited long enough, which then wait anew.
std::vector<uint32_t> CUdpRecvBuffer::FindMissing(CTimeValueWrapper now) {
    std::vector<uint32_t> missing;
    uint32_t next = nextNumber_;
    // With nextNumber_ at 5, and 7 and 10 waiting long enough, the list is 5, 6, 8, 9. When it is
    // cut at 17 numbers, the rest of that gap waits for another interval, as waiting.time is set
    // already.
    for (auto& [number, waiting] : waiting_) {
        if (now < waiting.time + requestInterval_.Get()) break;
        waiting.time = now;
        for (; next != number; ++next) {
            if (missing.size() == largestRequest) return missing;
            missing.push_back(next);
        }
        ++next;
    }
    return missing;
}

/// Whether the first missing number was asked for long ago, and others are missing, too.
bool CUdpRecvBuffer::IsGivenUp(const std::vector<uint32_t>& missing, CTimeValueWrapper now) {
    // Filling the front gap changes the first number, which starts the 120 seconds afresh.
    if (firstMissing_ != missing.front()) {
        firstMissing_ = missing.front();
        giveUpTime_ = now + giveUpAfter;
    }
    return now >= giveUpTime_ && missing.size() >= 2;
}

// nextNumber_ stays as it is, so numbers already delivered still count as repeats.
void CUdpRecvBuffer::Clear() {
    timer_.Cancel();
    waiting_.clear();
    waitingBytes_ = 0;
    joined_ = std::string();
    joinedTotal_.reset();
}
