#pragma once

#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/ITransport.h"

/// Makes the connection behind a connector, on a network thread.
class IInternalConnector {
public:
    virtual ~IInternalConnector() = default;

    /// 0 when the owner will be told, -1 when it has failed at once and won't.
    [[gnu::warn_unused_result]] virtual int Connect(const CNetAddress& remote,
                                                    const CNetAddress* local) = 0;
    /// The owner is told nothing more.
    virtual void Close() = 0;
};

/// Hears how the connect ended, and may delete the inner connector in that call.
class IInternalConnectorOwner {
public:
    virtual ~IInternalConnectorOwner() = default;
    virtual void OnConnectResult(int result, CSmartPointerT<ITransport> transport) = 0;
};
