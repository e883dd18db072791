#pragma once

#include <memory>

#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/IInternalConnector.h"
#include "kit/base/proxy/CProxyManager.h"

/// Connects through the proxy that the proxy manager chooses. It works on the network thread.
class CProxyConnectorT final : public IInternalConnector,
                               public IInternalConnectorOwner,
                               private IObserver {
public:
    explicit CProxyConnectorT(IInternalConnectorOwner& owner) : owner_(owner) {}
    ~CProxyConnectorT() override { Close(); }

    int Connect(const CNetAddress& remote, const CNetAddress* local) override;
    void Close() override;

private:
    void OnConnectResult(int result, CSmartPointerT<ITransport> transport) override;
    void OnObserve(const std::string& topic, int result, const std::string& text) override;

    IInternalConnectorOwner& owner_;
    CNetAddress remote_;
    std::unique_ptr<IInternalConnector> leg_; // to the proxy, and through it
};
