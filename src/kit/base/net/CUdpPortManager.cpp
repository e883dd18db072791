#include "kit/base/net/CUdpPortManager.h"

#include "kit/base/core/CSingletonT.h"
#include "kit/base/thread/CThreadManager.h"

CUdpPortManager& CUdpPortManager::Instance() { return CSingletonT<CUdpPortManager>::Instance(); }

int CUdpPortManager::CreateTransport(const CNetAddress& peer, const CNetAddress* local,
                                     CSmartPointerT<ITransport>& transport) {
    if (local)
        if (const auto port = ports_.find(keyOf(*local)); port != ports_.end())
            return port->second->Connect(peer, transport);

    const auto port = makeCounted<CUdpPort>(CThreadManager::GetCurrentThread());
    if (const int result = port->Open(local, peer)) return result;
    ports_[keyOf(port->GetLocalAddr())] = port.get();
    return port->Connect(peer, transport);
}
