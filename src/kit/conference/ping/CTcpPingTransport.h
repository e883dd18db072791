/*
 * Declares the message-based ping transport, which is its own sink for both the connector and the
 * transport.
 */
#pragma once

#include "kit/base/net/IConnector.h"
#include "kit/conference/ping/CPingTransport.h"

/// The ping as a message over TP, to the main address or else the backup address.
class CTcpPingTransport final : public CPingTransport,
                                private IAcceptorConnectorSink,
                                private ITransportSink {
public:
    CTcpPingTransport(CArmPing& ping, PingRequest request, const std::string& address,
                      const std::string& backupAddress);
    // Closed here because the base destructor can no longer reach this override.
    ~CTcpPingTransport() override { Close(); }

private:
    int Connect() override;
    void Close() override;
    int SendRequest();

    void OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) override;
    void OnReceive(CDataPackage& package, ITransport*) override;
    void OnSend(ITransport*) override {}
    // A lost connection waits out the retry pause, 5 s for this class, before the next attempt.
    void OnDisconnect(int, ITransport*) override { RetrySoon(); }

    // Kept whole, since each attempt encodes it afresh.
    const PingRequest request_;
    std::vector<CNetAddress> addresses_;
    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
};
