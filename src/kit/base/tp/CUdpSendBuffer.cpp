/*
 * Holds sent messages until the peer has them. AddData appends, Ack removes what has arrived and
 * sends again what is asked for, and OnTimer sends the oldest again when progress stops. The
 * numbers in sent_ must follow on without gaps, because Ack finds a message by its distance from
 * the front.
 */
#include "kit/base/tp/CUdpSendBuffer.h"

#include "kit/base/tp/CTPUdpBase.h"

namespace {

constexpr auto resendInterval = 1500ms;
constexpr size_t mostUnasked = 6;        // messages sent again in one tick
constexpr uint32_t largestBurst = 32768; // bytes sent again for one request

} // namespace

void CUdpSendBuffer::AddData(CDataPackage&& pdu, uint32_t number) {
    if (!timer_.IsScheduled()) timer_.Schedule(this, 1s);
    // Read before the move and kept, so that RemoveBelow subtracts exactly what was added.
    const uint32_t length = pdu.GetPackageLength();
    sent_.push_back({std::move(pdu), number, length, steadyNow()});
    length_ += length;
    if (IsFull())
        logInfo("CUdpSendBuffer::AddData, buffer full,m_dwResendInterval=", resendInterval / 1ms,
                ",m_dwCurrentBuffer=", length_.load(), ", current sn=", number,
                ",ack sn=", arrived_, ",m_pTP=", &tp_);
}

void CUdpSendBuffer::Ack(const CTPPduNACK& nack) {
    uint32_t sentAgain = 0;
    if (nack.type == TPPduType::NACK) {
        RemoveBelow(nack.number);
        if (nack.flag != 0) return;
        // The message that reaches the limit still goes out: of messages with 1200 bytes, 28 are
        // sent, 33600 bytes in all.
        for (Sent& sent : sent_)
            if ((sentAgain += SendAsked(sent)) >= largestBurst) return;
        return;
    }

    if (nack.numbers.empty()) return;
    // The first missing number means that all before it have arrived.
    RemoveBelow(nack.numbers.front());
    for (const uint32_t number : nack.numbers) {
        if (sent_.empty() || sentAgain >= largestBurst) return;
        // A number below the front wraps to a huge distance, 5 - 7 to 4294967294, and so fails the
        // size test like one beyond the end.
        const uint32_t position = number - sent_.front().number;
        if (position < sent_.size()) sentAgain += SendAsked(sent_[position]);
        else
            logInfo("CUdpSendBuffer::Ack,get wrong sn=", number,
                    ", current sn=", sent_.front().number, ",m_pTP=", &tp_);
    }
}

void CUdpSendBuffer::RemoveBelow(uint32_t number) {
    // An acknowledgement without progress leaves the time alone, so repeating it doesn't hold off
    // OnTimer.
    if (number > arrived_) {
        arrived_ = number;
        lastAcknowledgement_ = steadyNow();
    }
    while (!sent_.empty() && sent_.front().number < number) {
        length_ -= sent_.front().length;
        sent_.pop_front();
    }
}

uint32_t CUdpSendBuffer::SendAsked(Sent& sent) {
    logInfo("CUdpSendBuffer::Ack,send again, sn=", sent.number, ", len =", sent.length,
            ",m_pTP=", &tp_);
    return SendAgain(sent);
}

uint32_t CUdpSendBuffer::SendAgain(Sent& sent) {
    sent.time = steadyNow();
    tp_.SendRaw(sent.pdu);
    return sent.length;
}

void CUdpSendBuffer::OnTimer(CTimerWrapper*) {
    const CTimeValueWrapper now = steadyNow();
    if (now - lastAcknowledgement_ < resendInterval) return;

    for (size_t i = 0; i < sent_.size() && i < mostUnasked; ++i) {
        Sent& sent = sent_[i];
        // Sending on request sets this time too, so a message just asked for isn't sent twice;
        // those behind it wait for a later tick.
        if (now - sent.time < resendInterval) return;
        logInfo("CUdpSendBuffer::OnTimer, send again, sn=", sent.number,
                ", last send time=", sent.time / 1ms, ", dwCurrent=", now / 1ms,
                ", m_dwResendInterval=", resendInterval / 1ms,
                ", add=", (sent.time + resendInterval) / 1ms, ", m_pTP=", &tp_,
                ", datalen=", sent.length);
        SendAgain(sent);
    }
}

void CUdpSendBuffer::Clear() {
    timer_.Cancel();
    sent_.clear();
    length_ = 0;
}
