#pragma once

#include <deque>
#include <functional>
#include <set>

#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/ITransport.h"
#include "kit/base/thread/CTimerWrapper.h"

// Everything in this namespace lives on the kits' network thread.
namespace local::live {

/// The server's end of a connection. It takes whatever is sent, and ends the connection of a peer
/// that falls too far behind.
class Connection final : public CReferenceControlTimerDeleteT<>,
                         private ITransportSink,
                         private CTimerWrapperSink {
public:
    using Registry = std::set<Connection*>;

    /// Lives, and stands in the registry, until it has ended.
    Connection(ITransport* transport, Registry& registry);

    std::function<void(CDataPackage&)> onReceive;
    std::function<void()> onRoom; // all that had to wait is sent
    std::function<void()> onEnd;  // never from inside a send

    void send(const CDataPackage& package);
    template <class Family, class Message>
    void send(const Message& message) {
        CDataPackage package;
        if (Family::Encode(message, package) == RESULT_OK) send(package);
    }
    /// Whoever has much to send waits for this, or for onRoom.
    bool hasRoom() const { return transport_ && waiting_.empty(); }
    void close();
    bool isUdp() const { return udp_; }

private:
    void OnReceive(CDataPackage& package, ITransport*) override { onReceive(package); }
    void OnSend(ITransport*) override;
    void OnDisconnect(int, ITransport*) override { close(); }
    void OnTimer(CTimerWrapper*) override { close(); }

    bool offer(CDataPackage& package); // false when it has to wait

    CSmartPointerT<ITransport> transport_;
    Registry& registry_;
    bool udp_ = false;
    std::deque<std::pair<CDataPackage, uint32_t>> waiting_; // with its length at first
    size_t waitingBytes_ = 0;
    CTimerWrapper ending_;
};

/// One port with its connections, which end with it.
template <class Acceptor>
class Listener {
public:
    /// `serve` gives each new connection its handlers.
    explicit Listener(std::function<void(Connection&)> serve)
        : acceptor_([this, serve](ITransport* transport) {
              ++accepted_;
              serve(*new Connection(transport, connections_));
          }) {
        listening_ = acceptor_.StartListen(address_) == RESULT_OK;
    }
    ~Listener() { closeAll(); }

    bool isListening() const { return listening_; }
    std::string url(const std::string& scheme) const {
        return scheme + "://" + address_.ToString(0);
    }
    int accepted() const { return accepted_; }

    void closeAll() {
        while (!connections_.empty()) (*connections_.begin())->close();
    }

private:
    // The kit answers 127.0.0.1 itself, without a socket.
    CNetAddress address_{"127.0.0.2", 0};
    Connection::Registry connections_;
    Acceptor acceptor_;
    bool listening_ = false;
    int accepted_ = 0;
};

} // namespace local::live
