#pragma once

#include <map>

#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/CUdpPort.h"

/// Makes the transports for datagrams. All that name the same local address share its port. For use
/// on the network thread.
class CUdpPortManager {
public:
    static CUdpPortManager& Instance();

    [[nodiscard]] int CreateTransport(const CNetAddress& peer, const CNetAddress* local,
                                      CSmartPointerT<ITransport>& transport);
    void RemovePort(const CNetAddress& local) { ports_.erase(keyOf(local)); }

private:
    using Key = std::pair<in_addr_t, in_port_t>;
    static Key keyOf(const CNetAddress& local) {
        return {local.address.sin_addr.s_addr, local.address.sin_port};
    }

    std::map<Key, CUdpPort*> ports_;
};
