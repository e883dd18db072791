#pragma once

#include <functional>

#include "kit/base/net/CIPCSap.h"
#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/ITransport.h"
#include "kit/base/thread/IEventHandler.h"

/// Resolves an address to listen at. False when its host is a name.
bool takeDottedHost(CNetAddress& local);

/// Takes TCP connections for as long as it lives, on the network thread.
class CTcpAcceptor final : private IEventHandler {
public:
    /// Gets each connection unopened, and takes a reference to keep it.
    using OnAccept = std::function<void(ITransport* transport)>;

    explicit CTcpAcceptor(OnAccept onAccept) : onAccept_(std::move(onAccept)) {}
    ~CTcpAcceptor() override;

    /// Port 0 is replaced by a free one.
    [[nodiscard]] int StartListen(CNetAddress& local);

private:
    int GetHandle() const override { return socket_.GetHandle(); }
    int OnInput(int handle) override;

    const OnAccept onAccept_;
    CSmartPointerT<CThreadWrapper> thread_;
    CIPCSap socket_;
};
