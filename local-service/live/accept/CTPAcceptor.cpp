/*
 * Accepts TP connections over TCP and UDP at one port. Both ways lead to BeginHandshake, which
 * keeps the connection in handshakes_ until OnConnectIndication reports how it went and hands on
 * the successful ones.
 */
#include "local-service/live/accept/CTPAcceptor.h"

#include "kit/base/thread/CThreadManager.h"
#include "kit/base/tp/CTcpTPClient.h"
#include "kit/base/tp/CUdpTPClient.h"

CTPAcceptor::CTPAcceptor(OnAccept onAccept)
    : onAccept_(std::move(onAccept)), tcp_([this](ITransport* lower) {
          BeginHandshake(new CTcpTPClient(this, nullptr, {}), lower);
      }) {}

CTPAcceptor::~CTPAcceptor() {
    // The handler holds this acceptor, so it must not outlive it.
    if (udp_) udp_->onStranger = nullptr; // its connections keep it open
    for (const auto& connection : handshakes_) connection->CancelHandShake();
}

int CTPAcceptor::StartListen(CNetAddress& local) {
    if (!takeDottedHost(local)) return RESULT_INVALID_ARGUMENT;
    // A port that is free for UDP may be taken for TCP.
    for (int triesLeft = local.GetPort() == 0 ? 10 : 1; triesLeft > 0; --triesLeft) {
        CNetAddress chosen = local;
        if (ListenForDatagrams(chosen) != RESULT_OK) break;
        // With port 0, UDP has now been given a port, say 40000, and TCP must get the same. If it
        // is taken there, the next round starts over with a new UDP port. A port that the caller
        // chose is tried once.
        chosen.address = udp_->GetLocalAddr().address;
        if (tcp_.StartListen(chosen) != RESULT_OK) continue;
        local = chosen;
        return RESULT_OK;
    }
    udp_.reset();
    return RESULT_SOCKET_FAILED;
}

int CTPAcceptor::ListenForDatagrams(const CNetAddress& local) {
    udp_ = new CUdpPort(CThreadManager::GetCurrentThread());
    udp_->onStranger = [this](const CNetAddress& peer, std::span<const uint8_t> datagram) {
        CSmartPointerT<ITransport> lower;
        // Only a connection request from an unknown peer starts anything; other first datagrams
        // are ignored.
        if (TPPduType{datagram[0]} == TPPduType::ConnReq && udp_->Connect(peer, lower) == RESULT_OK)
            BeginHandshake(new CUdpTPClient(this, nullptr, {}), lower.get());
    };
    return udp_->Open(&local, {});
}

void CTPAcceptor::BeginHandshake(CSmartPointerT<CTPBase> connection, ITransport* lower) {
    handshakes_.push_back(connection);
    connection->Accept(lower);
}

void CTPAcceptor::OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) {
    // This reference keeps the transport alive, as the erase below may drop the last other one
    // before onAccept_ can take its own.
    const CSmartPointerT<ITransport> made = transport;
    std::erase_if(handshakes_, [](const auto& each) { return !each->IsHandshaking(); });
    if (result == RESULT_OK) onAccept_(transport);
}
