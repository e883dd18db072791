#include "kit/base/net/CUdpConnector.h"

#include <algorithm>

#include "kit/base/net/CUdpPortManager.h"

int CUdpConnector::Connect(const CNetAddress& remote, const CNetAddress* local) {
    remote_ = remote;
    local_ = local ? std::optional(*local) : std::nullopt;
    HostAddresses addresses;
    const int result = CDnsManager::Instance().AsyncResolve(addresses, remote, this);
    waitingForDns_ = result == RESULT_PENDING;
    if (waitingForDns_) return 0;

    const auto found = std::ranges::find(addresses, AF_INET, &sockaddr_storage::ss_family);
    if (result != RESULT_OK || found == addresses.end()) return -1;
    CNetAddress peer({}, remote.GetPort());
    peer.address.sin_addr = reinterpret_cast<const sockaddr_in&>(*found).sin_addr;
    if (CUdpPortManager::Instance().CreateTransport(peer, local_ ? &*local_ : nullptr,
                                                    transport_) != RESULT_OK)
        return -1;
    successTimer_.Schedule(this, 0us, 1);
    return 0;
}

void CUdpConnector::OnObserve(const std::string&, int result, const std::string&) {
    waitingForDns_ = false;
    if (result != 0 || Connect(remote_, local_ ? &*local_ : nullptr) != 0)
        owner_.OnConnectResult(RESULT_HOST_NOT_FOUND, nullptr);
}

void CUdpConnector::OnTimer(CTimerWrapper*) {
    owner_.OnConnectResult(RESULT_OK, std::exchange(transport_, nullptr));
}

void CUdpConnector::Close() {
    successTimer_.Cancel();
    transport_.reset();
    if (std::exchange(waitingForDns_, false)) CDnsManager::Instance().RemoveObserver(this);
}
