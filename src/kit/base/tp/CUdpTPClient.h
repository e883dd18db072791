#pragma once

#include "kit/base/tp/CTPUdpBase.h"

/// TP over UDP. The connecting end's request may get lost, so it repeats it for a while.
class CUdpTPClient final : public CTPUdpBase {
public:
    CUdpTPClient(IAcceptorConnectorSink* connectorSink, IAcceptorConnectorId* connector,
                 std::string connectionId)
        : CTPUdpBase("CUdpTPClient", connectorSink, connector, std::move(connectionId)) {}

private:
    int SendConnReq() override;
    void OnRecvConnResp() override;
    void OnTimer(CTimerWrapper* timer) override;
    void OnClosed() override;

    CTimerWrapper handshakeTimer_;
    int requests_ = 0;
};
