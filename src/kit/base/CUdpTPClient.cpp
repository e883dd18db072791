/*
 * Repeats the connection request every 100 ms until a response or the closing cancels the timer,
 * or the attempts run out.
 */
#include "kit/base/CUdpTPClient.h"

int CUdpTPClient::SendConnReq() {
    // With 51 requests counted from 0, the next call gives up, about 5.1 seconds after the first.
    if (requests_ == 51) return RESULT_CONNECT_FAILED;
    ++requests_;
    // Set before sending, so a lost request is repeated.
    handshakeTimer_.Schedule(this, 100ms, 1);
    const int result = Send(CTPPduConnReq{.id = m_multicastId});
    return result == RESULT_UNEXPECTED ? result : RESULT_OK; // anything but a bad ID may pass
}

void CUdpTPClient::OnTimer(CTimerWrapper* timer) {
    if (timer != &handshakeTimer_) return CTPUdpBase::OnTimer(timer);
    if (const int result = SendConnReq(); result != RESULT_OK) Lose(result);
}

void CUdpTPClient::OnRecvConnResp() {
    handshakeTimer_.Cancel();
    if (m_status == Handshaking) Send(CTPPduRTT{.timestamp = GetTickCount()});
    CTPUdpBase::OnRecvConnResp();
}

void CUdpTPClient::OnClosed() {
    handshakeTimer_.Cancel();
    CTPUdpBase::OnClosed();
}
