/*
 * Repeats the connection request every 100 ms: SendConnReq arms the handshake timer, whose tick
 * calls it again, until a response or closing cancels it, or 51 requests have gone out and the
 * next tick calls Lose.
 */
#include "kit/base/tp/CUdpTPClient.h"

static constexpr int mostRequests = 51; // about five seconds

int CUdpTPClient::SendConnReq() {
    if (requests_ == mostRequests) return RESULT_CONNECT_FAILED;
    ++requests_;
    handshakeTimer_.Schedule(this, 100ms, 1);
    Send(CTPPduConnReq{.id = multicastId_});
    return RESULT_OK;
}

void CUdpTPClient::OnTimer(CTimerWrapper* timer) {
    if (timer != &handshakeTimer_) return CTPUdpBase::OnTimer(timer);
    if (const int result = SendConnReq(); result != RESULT_OK) Lose(result);
}

void CUdpTPClient::OnRecvConnResp() {
    handshakeTimer_.Cancel();
    if (status_ == Handshaking) SendRTT();
    CTPUdpBase::OnRecvConnResp();
}

void CUdpTPClient::OnClosed() {
    handshakeTimer_.Cancel();
    CTPUdpBase::OnClosed();
}
