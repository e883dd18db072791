/*
 * Reaches a remote address through a proxy. Connect asks the proxy manager for one and gives the
 * work to a SOCKS or HTTP leg, whose result arrives in OnConnectResult and goes on to the owner.
 * While the manager has no answer yet, the connector waits as its observer, and OnObserve repeats
 * Connect with the address kept in remote_.
 */
#include "kit/base/CProxyConnectorT.h"

#include "kit/base/CHttpProxyConnectorT.h"
#include "kit/base/CSocksProxyConnectorT.h"

namespace {

std::string hostOf(const CNetAddress& address) {
    return address.host.empty() ? CNetAddress::IpToString(address.address.sin_addr.s_addr)
                                : address.host;
}

} // namespace

int CProxyConnectorT::Connect(const CNetAddress& remote, const CNetAddress*) {
    remote_ = remote;
    auto& manager = CProxyManager::Instance();
    CSmartPointerT<CHttpProxyInfo> tried;
    for (;;) {
        CSmartPointerT<CHttpProxyInfo> proxy;
        const auto answer = manager.GetProxyInfo(hostOf(remote_), remote_.GetPort(), proxy);
        if (answer == ProxyAnswer::Later) return manager.AddObserver(this) == RESULT_OK ? 0 : -1;
        // A leg that fails to start leads to another question. Getting the same proxy twice in a
        // row ends the loop, which could otherwise go on forever.
        if (answer != ProxyAnswer::Given || !proxy || proxy == tried) return -1;
        tried = proxy;
        if (proxy->IsSocks()) leg_ = std::make_unique<CSocksProxyConnectorT>(*this, proxy);
        else leg_ = std::make_unique<CHttpProxyConnectorT>(*this, proxy);
        if (leg_->Connect(remote_, nullptr) == 0) return 0;
        leg_.reset();
    }
}

void CProxyConnectorT::Close() {
    CProxyManager::Instance().RemoveObserver(this);
    leg_.reset();
}

void CProxyConnectorT::OnObserve(const std::string&, int, const std::string&) {
    if (Connect(remote_, nullptr) != 0)
        owner_.OnConnectResult(RESULT_PROXY_CONNECT_FAILED, nullptr);
}

void CProxyConnectorT::OnConnectResult(int result, CSmartPointerT<ITransport> transport) {
    uint8_t alive = 0;
    if (result == RESULT_OK) {
        transport->GetOption(TP_OPT_TRANSPORT_SOCK_ALIVE, &alive);
        if (alive) {
            // From here on it is as if the other end had been reached directly.
            transport->SetOption(TP_OPT_TRANSPORT_PEER_ADDR, &remote_);
            return owner_.OnConnectResult(RESULT_OK, std::move(transport));
        }
        // A transport that opened but whose socket is dead fails too, though the manager isn't
        // told, as it isn't after a refusal.
        result = RESULT_SOCKET_FAILED;
    } else if (result != RESULT_PROXY_REFUSED) {
        CProxyManager::Instance().OnProxyFailed(hostOf(remote_), remote_.GetPort());
    }
    owner_.OnConnectResult(result, nullptr);
}
