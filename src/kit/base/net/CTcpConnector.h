#pragma once

#include "kit/base/net/CDnsManager.h"
#include "kit/base/net/CIPCSap.h"
#include "kit/base/net/IInternalConnector.h"
#include "kit/base/thread/IEventHandler.h"

/// Connects to the first address of the host that answers.
class CTcpConnector final : public IInternalConnector, public IEventHandler, public IObserver {
public:
    explicit CTcpConnector(IInternalConnectorOwner& owner) : owner_(owner) {}
    ~CTcpConnector() override { Close(); }

    int Connect(const CNetAddress& remote, const CNetAddress* local) override;
    void Close() override;

private:
    int GetHandle() const override { return socket_.GetHandle(); }
    int OnOutput(int handle) override;
    int OnClose(int handle, uint32_t mask) override;
    void OnObserve(const std::string& topic, int result, const std::string& text) override;

    int ConnectNext();
    int Connect_i(sockaddr_storage& address);
    int GetConnectError() const;

    IInternalConnectorOwner& owner_;
    CSmartPointerT<CThreadWrapper> thread_;
    CNetAddress remote_;
    HostAddresses addresses_; // not tried yet
    CIPCSap socket_;
    bool waitingForDns_ = false;
};
