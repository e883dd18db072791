#pragma once

#include "kit/base/net/IConnector.h"

/// Runs another connector on the network thread for a user on any thread of the kits, who is told
/// there and gets a transport for use there. The last release cancels.
class CThreadProxyConnector final : public CReferenceControlT<IConnector> {
public:
    /// With direct delivery the user is told on the network thread.
    CThreadProxyConnector(int type, bool directDelivery, CSmartPointerT<IConnector> connector);
    ~CThreadProxyConnector() override;

    int AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                     CTimeValueWrapper timeout, const std::string& text,
                     const CNetAddress* local) override;
    int CancelConnect() override;

private:
    class CAttempt;

    const int type_;
    const bool directDelivery_;
    const CSmartPointerT<CThreadWrapper> networkThread_;
    CSmartPointerT<IConnector> connector_; // used and released on the network thread
    CSmartPointerT<CAttempt> attempt_;
};
