#pragma once

#include <optional>

#include "kit/base/net/CDnsManager.h"
#include "kit/base/net/IInternalConnector.h"
#include "kit/base/thread/CTimerWrapper.h"

/// Makes a transport for datagrams to the host's first IPv4 address.
class CUdpConnector final : public IInternalConnector, public CTimerWrapperSink, public IObserver {
public:
    explicit CUdpConnector(IInternalConnectorOwner& owner) : owner_(owner) {}
    ~CUdpConnector() override { Close(); }

    int Connect(const CNetAddress& remote, const CNetAddress* local) override;
    void Close() override;

private:
    void OnObserve(const std::string& topic, int result, const std::string& text) override;
    void OnTimer(CTimerWrapper* timer) override;

    IInternalConnectorOwner& owner_;
    CNetAddress remote_;
    std::optional<CNetAddress> local_;
    CSmartPointerT<ITransport> transport_; // until the timer tells the owner
    CTimerWrapper successTimer_;
    bool waitingForDns_ = false;
};
