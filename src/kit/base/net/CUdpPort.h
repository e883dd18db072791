#pragma once

#include <functional>
#include <map>
#include <span>

#include "kit/base/net/CIPCSap.h"
#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/ITransport.h"
#include "kit/base/thread/IEventHandler.h"

class CUdpTransport;

/// A datagram socket on the network thread, for one or more peers. It lives as long as one of its
/// transports.
class CUdpPort final : public CReferenceControlT<>, public IEventHandler {
public:
    explicit CUdpPort(CThreadWrapper* thread);
    ~CUdpPort() override;

    /// Binds to the local address, or to any for that one peer.
    int Open(const CNetAddress* local, const CNetAddress& peer);
    int Connect(const CNetAddress& peer, CSmartPointerT<ITransport>& transport);

    /// Hears of a datagram from somebody without a transport, which is delivered if there is one
    /// afterwards.
    std::function<void(const CNetAddress& peer, std::span<const uint8_t> datagram)> onStranger;

    CIPCSap& GetSocket() { return socket_; }
    const CNetAddress& GetLocalAddr() const { return local_; }

    // For its transports.
    ssize_t SendTo(const CNetAddress& peer, const std::string& datagram);
    void RemoveTransport(const CNetAddress& peer);

private:
    int GetHandle() const override { return socket_.GetHandle(); }
    int OnInput(int handle) override;
    int OnClose(int handle, uint32_t mask) override;

    /// Answers the step that failed, or null.
    const char* OpenSocket(const CNetAddress& local, const CNetAddress* peer);
    int ReleasePeer();

    using Peer = std::pair<in_addr_t, in_port_t>;
    static Peer peerOf(const sockaddr_in& address) {
        return {address.sin_addr.s_addr, address.sin_port};
    }

    const CSmartPointerT<CThreadWrapper> thread_;
    const std::span<uint8_t> receiveBuffer_;
    CUdpSocket socket_;
    CNetAddress local_;
    bool connected_ = false; // to the only peer
    std::map<Peer, CUdpTransport*> transports_;
};
