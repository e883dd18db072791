#pragma once

#include "kit/base/net/CTcpConnector.h"
#include "kit/base/proxy/CHttpProxyInfo.h"

/// Has a SOCKS 4 or 5 proxy make a connection. It never says who we are.
class CSocksProxyConnectorT final : public IInternalConnector,
                                    private IInternalConnectorOwner,
                                    private ITransportSink,
                                    private IObserver {
public:
    CSocksProxyConnectorT(IInternalConnectorOwner& owner, CSmartPointerT<CHttpProxyInfo> proxy)
        : owner_(owner), proxy_(std::move(proxy)) {}
    ~CSocksProxyConnectorT() override { Close(); }

    int Connect(const CNetAddress& remote, const CNetAddress* local) override;
    void Close() override;

private:
    enum class State { Nothing, Greeted, Asked };

    int FindAddress();
    int ConnectToProxy();
    int StartNewRequest();
    void Finish(int result);

    void OnObserve(const std::string& topic, int result, const std::string& text) override;
    void OnConnectResult(int result, CSmartPointerT<ITransport> transport) override;
    void OnReceive(CDataPackage& package, ITransport* transport) override;
    void OnSend(ITransport*) override {}
    void OnDisconnect(int reason, ITransport* transport) override;

    bool IsSocks4() const { return proxy_->GetType() == 3; }

    IInternalConnectorOwner& owner_;
    const CSmartPointerT<CHttpProxyInfo> proxy_;
    CTcpConnector tcp_{*this};
    CSmartPointerT<ITransport> transport_;
    CNetAddress remote_; // proxies are given its IPv4 address
    State state_ = State::Nothing;
    std::string answer_;
};
