#pragma once

#include "kit/base/http/CHttpClient.h"
#include "kit/base/net/IInternalConnector.h"

/// Has an HTTP proxy make a tunnel.
class CHttpProxyConnectorT final : public IInternalConnector, private IHttpClientSink {
public:
    CHttpProxyConnectorT(IInternalConnectorOwner& owner, CSmartPointerT<CHttpProxyInfo> proxy)
        : owner_(owner), proxy_(std::move(proxy)) {}
    ~CHttpProxyConnectorT() override { Close(); }

    int Connect(const CNetAddress& remote, const CNetAddress* local) override;
    void Close() override;

private:
    void OnConnect(int result, IHttpClient* client) override;
    void OnReceive(CDataPackage& data, ITransport* client) override;
    void OnSend(ITransport*) override {}
    void OnDisconnect(int reason, ITransport* client) override;

    IInternalConnectorOwner& owner_;
    const CSmartPointerT<CHttpProxyInfo> proxy_;
    CSmartPointerT<CHttpClient> client_;
};
