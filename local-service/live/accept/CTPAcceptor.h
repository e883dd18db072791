#pragma once

#include <vector>

#include "kit/base/net/CUdpPort.h"
#include "kit/base/tp/CTPBase.h"
#include "local-service/live/accept/CTcpAcceptor.h"

/// The accepting role of TP, over TCP and over UDP at the same port, for as long as it lives. It
/// and its connections belong to the network thread.
class CTPAcceptor final : private IAcceptorConnectorSink {
public:
    /// Gets each connection after its handshake, to open it and take a reference. Option
    /// TP_OPT_MULTICAST_ID gives the ID that the peer named.
    using OnAccept = CTcpAcceptor::OnAccept;

    explicit CTPAcceptor(OnAccept onAccept);
    ~CTPAcceptor() override;

    /// Port 0 is replaced by a free one.
    [[nodiscard]] int StartListen(CNetAddress& local);

private:
    int ListenForDatagrams(const CNetAddress& local);
    void BeginHandshake(CSmartPointerT<CTPBase> connection, ITransport* lower);
    void OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) override;

    const OnAccept onAccept_;
    CTcpAcceptor tcp_;
    CSmartPointerT<CUdpPort> udp_;
    std::vector<CSmartPointerT<CTPBase>> handshakes_;
};
