#include "kit/base/proxy/CProxyConnectorT.h"

#include "kit/base/net/CTcpTransport.h"
#include "kit/base/proxy/CHttpProxyConnectorT.h"
#include "kit/base/proxy/CSocksProxyConnectorT.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

// The connection as if the other end had been reached directly: not opened yet, and with nothing
// left of who spoke to the proxy. Null when it has ended meanwhile.
CSmartPointerT<ITransport> takeOver(ITransport& toProxy, CNetAddress remote) {
    uint8_t alive = 0;
    toProxy.GetOption(TP_OPT_TRANSPORT_SOCK_ALIVE, &alive);
    if (!alive) return nullptr;

    int32_t handle = -1, none = -1;
    toProxy.GetOption(TP_OPT_TRANSPORT_HANDLE, &handle);
    toProxy.SetOption(TP_OPT_TRANSPORT_HANDLE, &none);
    const auto tunnel =
        makeCounted<CTcpTransport>(CThreadManager::GetCurrentThread(), CIPCSap(handle));
    tunnel->SetOption(TP_OPT_TRANSPORT_PEER_ADDR, &remote);
    return tunnel;
}

} // namespace

int CProxyConnectorT::Connect(const CNetAddress& remote, const CNetAddress*) {
    remote_ = remote;
    auto& manager = CProxyManager::Instance();
    CSmartPointerT<CHttpProxyInfo> tried;
    for (;;) {
        CSmartPointerT<CHttpProxyInfo> proxy;
        const auto answer = manager.GetProxyInfo(remote_.GetHostText(), remote_.GetPort(), proxy);
        if (answer == ProxyAnswer::Later) return manager.AddObserver(this) == RESULT_OK ? 0 : -1;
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
    if (result == RESULT_OK) {
        const auto tunnel = takeOver(*transport, remote_);
        return owner_.OnConnectResult(tunnel ? RESULT_OK : RESULT_SOCKET_FAILED, tunnel);
    }
    if (result != RESULT_PROXY_REFUSED)
        CProxyManager::Instance().OnProxyFailed(remote_.GetHostText(), remote_.GetPort());
    owner_.OnConnectResult(result, nullptr);
}
