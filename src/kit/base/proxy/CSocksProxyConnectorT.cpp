#include "kit/base/proxy/CSocksProxyConnectorT.h"

#include <algorithm>

int CSocksProxyConnectorT::Connect(const CNetAddress& remote, const CNetAddress*) {
    if (transport_) return assertFailed("m_transport==NULL", -1);
    remote_ = remote;
    const int result = FindAddress();
    if (result == RESULT_PENDING) return 0;
    return result == RESULT_OK ? ConnectToProxy() : -1;
}

int CSocksProxyConnectorT::FindAddress() {
    if (remote_.address.sin_addr.s_addr != 0) return RESULT_OK;
    HostAddresses addresses;
    const int result = CDnsManager::Instance().AsyncResolve(addresses, remote_.host, this);
    if (result != RESULT_OK) return result;
    const auto found = std::find_if(addresses.begin(), addresses.end(), [](const auto& address) {
        return address.ss_family == AF_INET;
    });
    if (found == addresses.end()) return RESULT_HOST_NOT_FOUND;
    remote_.address.sin_addr = reinterpret_cast<const sockaddr_in&>(*found).sin_addr;
    return RESULT_OK;
}

void CSocksProxyConnectorT::OnObserve(const std::string&, int result, const std::string&) {
    if (result == 0) result = FindAddress();
    if (result == RESULT_PENDING || (result == RESULT_OK && ConnectToProxy() == 0)) return;
    Finish(RESULT_HOST_NOT_FOUND);
}

int CSocksProxyConnectorT::ConnectToProxy() {
    return tcp_.Connect(CNetAddress(proxy_->GetHost(), proxy_->GetPort()), nullptr);
}

void CSocksProxyConnectorT::OnConnectResult(int result, CSmartPointerT<ITransport> transport) {
    transport_ = std::move(transport);
    if (result == RESULT_OK) result = transport_->Open(this);
    if (result == RESULT_OK) result = StartNewRequest();
    if (result != RESULT_OK) Finish(result);
}

int CSocksProxyConnectorT::StartNewRequest() {
    const auto& address = remote_.address;
    const std::string ip(reinterpret_cast<const char*>(&address.sin_addr), 4);
    const std::string port(reinterpret_cast<const char*>(&address.sin_port), 2);
    using namespace std::string_literals;

    const bool greets = state_ == State::Nothing && !IsSocks4();
    const auto bytes = greets       ? "\x05\x01\x00"s
                       : IsSocks4() ? "\x04\x01"s + port + ip + "usr\0"s
                                    : "\x05\x01\x00\x01"s + ip + port;
    state_ = greets ? State::Greeted : State::Asked;
    auto package = CDataPackage::Copy(bytes);
    const int result = transport_->SendData(package);
    if (result != RESULT_OK)
        logError("CSocksProxyConnectorT::StartNewRequest, SendData() failed! len=", bytes.size(),
                 " rv=", result, " this=", this);
    return result;
}

void CSocksProxyConnectorT::OnReceive(CDataPackage& package, ITransport*) {
    answer_ += package.FlattenPackage();
    const size_t expected = state_ == State::Greeted ? 2 : IsSocks4() ? 8 : 10;
    if (answer_.size() < 2) return;
    const bool accepted =
        IsSocks4() ? answer_[0] == 0 && answer_[1] == 90 : answer_[0] == 5 && answer_[1] == 0;
    if (!accepted) {
        logError("CSocksProxyConnectorT::OnReceive, fail",
                 state_ == State::Greeted ? 1
                 : IsSocks4()             ? 2
                                          : 3,
                 ", len=", answer_.size(), " buf[0]=", static_cast<uint8_t>(answer_[0]),
                 " buf[1]=", static_cast<uint8_t>(answer_[1]), " this=", this);
        return Finish(RESULT_SOCKET_FAILED);
    }
    if (answer_.size() < expected) return;
    answer_.clear();
    if (state_ == State::Asked)
        return owner_.OnConnectResult(RESULT_OK, std::exchange(transport_, nullptr));
    const int result = StartNewRequest();
    if (result != RESULT_OK) Finish(result);
}

void CSocksProxyConnectorT::OnDisconnect(int reason, ITransport*) {
    Finish(reason == RESULT_OK ? RESULT_SOCKET_FAILED : reason);
}

void CSocksProxyConnectorT::Finish(int result) {
    Close();
    owner_.OnConnectResult(result, nullptr);
}

void CSocksProxyConnectorT::Close() {
    CDnsManager::Instance().RemoveObserver(this);
    tcp_.Close();
    if (const auto transport = std::exchange(transport_, nullptr)) transport->Disconnect(RESULT_OK);
    state_ = State::Nothing;
    answer_.clear();
}
