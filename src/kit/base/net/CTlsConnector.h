/*
 * Declares a connector that is itself the sink of the TCP connector it uses, and so stands between
 * that one and the user's sink.
 */
#pragma once

#include "kit/base/net/CTlsTransport.h"
#include "kit/base/net/IConnector.h"

/// Makes encrypted connections. It works on the network thread.
class CTlsConnector : public CReferenceControlTimerDeleteT<IConnector>,
                      private IAcceptorConnectorSink {
public:
    /// A connector for any thread of the kits.
    static int Create(CSmartPointerT<IConnector>& connector);

    // The handshake callback holds a bare pointer to this object, so it must be dropped before the
    // members go.
    ~CTlsConnector() override { CancelConnect(); }

    int AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                     CTimeValueWrapper timeout, const std::string& text,
                     const CNetAddress* local) override;
    int CancelConnect() override;

private:
    void OnConnectIndication(int result, ITransport* transport,
                             IAcceptorConnectorId* connector) override;
    void Report(int result);

    IAcceptorConnectorSink* sink_ = nullptr;
    std::string host_;
    CSmartPointerT<IConnector> tcp_;
    CSmartPointerT<CTlsTransport> transport_;
};
