// Reliable messages of TP over UDP from one client to another, beside the same messages over plain
// TCP. Both take the same path: packets of 1500 bytes on a loopback device of our own, some of
// which are lost on arrival.

#include <arpa/inet.h>
#include <linux/ethtool.h>
#include <linux/filter.h>
#include <linux/sockios.h>
#include <linux/tcp.h>
#include <net/if.h>
#include <poll.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstring>
#include <thread>

#include "kit/base/CEventWrapper.h"
#include "kit/base/CTPMgr.h"
#include "kit/base/CThreadManager.h"

namespace {

constexpr int messageSize = 4000;

struct Outcome {
    uint64_t bytesOnWire = 0;
    bool inOrder = true;
};

/// A loopback device without the shortcuts that pass 64 KB as one packet. Needs no privileges.
bool makePath() {
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
    const int control = socket(AF_INET, SOCK_DGRAM, 0);
    ifreq device{};
    std::strcpy(device.ifr_name, "lo");
    device.ifr_mtu = 1500;
    bool made = ioctl(control, SIOCSIFMTU, &device) == 0;
    for (uint32_t command : {ETHTOOL_STSO, ETHTOOL_SGSO}) {
        ethtool_value off{command, 0};
        device.ifr_data = reinterpret_cast<char*>(&off);
        made &= ioctl(control, SIOCETHTOOL, &device) == 0;
    }
    device.ifr_flags = IFF_UP | IFF_LOOPBACK | IFF_RUNNING;
    made &= ioctl(control, SIOCSIFFLAGS, &device) == 0;
    close(control);
    return made;
}

/// The socket loses so many of the packets that it gets.
void losePackets(int socket, int percent) {
    sock_filter program[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, uint32_t(SKF_AD_OFF + SKF_AD_RANDOM)),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, uint32_t(percent * (0x100000000 / 100)), 1, 0),
        BPF_STMT(BPF_RET | BPF_K, 0),
        BPF_STMT(BPF_RET | BPF_K, 0xffffffff),
    };
    const sock_fprog filter{std::size(program), program};
    setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter);
}

std::string message(uint32_t number) {
    std::string bytes(messageSize, static_cast<char>(number));
    std::memcpy(bytes.data(), &number, sizeof number);
    return bytes;
}

sockaddr_in listenOn(int socket) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(socket, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    return address;
}

Outcome overTcp(uint32_t messages, int lossPercent) {
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in address = listenOn(listener);
    listen(listener, 1);
    const int sender = socket(AF_INET, SOCK_STREAM, 0);
    connect(sender, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    const int receiver = accept(listener, nullptr, nullptr);
    losePackets(sender, lossPercent);
    losePackets(receiver, lossPercent);

    std::thread sending([&] {
        for (uint32_t i = 0; i < messages; ++i) send(sender, message(i).data(), messageSize, 0);
    });
    Outcome outcome;
    std::string received(messageSize, '\0');
    for (uint32_t i = 0; i < messages; ++i) {
        recv(receiver, received.data(), messageSize, MSG_WAITALL);
        outcome.inOrder &= received == message(i);
    }
    sending.join();

    tcp_info ends[2]{};
    socklen_t size = sizeof(tcp_info);
    getsockopt(sender, IPPROTO_TCP, TCP_INFO, &ends[0], &size);
    outcome.bytesOnWire = ends[0].tcpi_bytes_sent;
    for (int socket : {listener, sender, receiver}) close(socket);
    return outcome;
}

/// Lets two clients in and hands on what they send to each other.
class Relay {
public:
    Relay() {
        for (End& end : ends_) {
            end.socket = socket(AF_INET, SOCK_DGRAM, 0);
            const int buffer = 4 << 20; // it isn't what is measured
            setsockopt(end.socket, SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
            end.address = listenOn(end.socket);
        }
        thread_ = std::thread([this] { run(); });
    }
    ~Relay() {
        stopped_ = true;
        thread_.join();
        for (End& end : ends_) close(end.socket);
    }

    CNetAddress address(int end) const { return {"127.0.0.1", ntohs(ends_[end].address.sin_port)}; }
    uint64_t bytes() const { return bytes_; }

private:
    struct End {
        int socket;
        sockaddr_in address;
        sockaddr_in client{};
    };

    void run() {
        while (!stopped_) {
            pollfd sockets[] = {{ends_[0].socket, POLLIN, 0}, {ends_[1].socket, POLLIN, 0}};
            poll(sockets, 2, 10);
            for (int i : {0, 1})
                if (sockets[i].revents) pass(ends_[i], ends_[1 - i]);
        }
    }

    void pass(End& from, End& to) {
        char datagram[65536];
        socklen_t size = sizeof from.client;
        auto* client = reinterpret_cast<sockaddr*>(&from.client);
        const ssize_t count = recvfrom(from.socket, datagram, sizeof datagram, 0, client, &size);
        if (count > 0 && datagram[0] == 0) {
            sendto(from.socket, "\x01\0\0\0\0", 5, 0, client, size);
        } else if (count > 0) {
            bytes_ += count;
            sendto(to.socket, datagram, count, 0, reinterpret_cast<sockaddr*>(&to.client), size);
        }
    }

    End ends_[2];
    std::atomic<uint64_t> bytes_{0};
    std::atomic<bool> stopped_{false};
    std::thread thread_;
};

/// One client, on the network thread. Sends or receives all messages.
class Client : public IAcceptorConnectorSink, public ITransportSink {
public:
    Client(const CNetAddress& address, uint32_t messages, int lossPercent)
        : messages_(messages), lossPercent_(lossPercent) {
        thread()->Send([&] {
            CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TP_UDP, connector_);
            connector_->AsyncConnect(this, address);
        });
        done_.Wait();
    }
    ~Client() override {
        thread()->Send([this] {
            transport_->Disconnect(RESULT_OK);
            transport_.reset();
            connector_.reset();
        });
    }

    void send() {
        thread()->Send([this] { OnSend(nullptr); });
    }
    bool receiveAll() {
        done_.Wait();
        return inOrder_;
    }

private:
    static IMsgQueue* thread() {
        return CThreadManager::Instance()->GetDefaultNetworkThread()->GetMsgQueue();
    }
    void OnConnectIndication(int, ITransport* transport, IAcceptorConnectorId*) override {
        transport_ = transport;
        transport_->Open(this);
        int32_t socket = -1;
        transport_->GetOption(TP_OPT_TRANSPORT_HANDLE, &socket);
        losePackets(socket, lossPercent_);
        done_.Signal();
    }
    void OnSend(ITransport*) override {
        for (; next_ < messages_; ++next_) {
            const std::string bytes = message(next_);
            CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
            if (transport_->SendDataByUDP(package, 3, 0xffffffff, 0) != RESULT_OK) return;
        }
    }
    void OnReceive(CDataPackage& package, ITransport*) override {
        inOrder_ &= package.FlattenPackage() == message(next_);
        if (++next_ == messages_) done_.Signal();
    }
    void OnDisconnect(int reason, ITransport*) override {
        if (reason == RESULT_OK) return; // the other client has gone
        std::fprintf(stderr, "connection lost: %d\n", reason);
        std::_Exit(1);
    }

    const uint32_t messages_;
    const int lossPercent_;
    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
    uint32_t next_ = 0;
    bool inOrder_ = true;
    CEventWrapper done_;
};

Outcome overUdp(uint32_t messages, int lossPercent) {
    Relay relay;
    Client sender(relay.address(0), messages, lossPercent);
    Client receiver(relay.address(1), messages, lossPercent);
    sender.send();
    const bool inOrder = receiver.receiveAll();
    return {relay.bytes(), inOrder};
}

double processorSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return time.tv_sec + time.tv_usec / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

void measure(const char* name, Outcome (*carry)(uint32_t, int), int megabytes, int lossPercent) {
    const uint32_t messages = megabytes * 1000000 / messageSize;
    const auto start = std::chrono::steady_clock::now();
    const double processor = processorSeconds();
    const Outcome outcome = carry(messages, lossPercent);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%-12s %3d %% lost %9.2f MB/s %9.2f ms/MB %8.3f bytes on the wire a byte  %s\n",
                name, lossPercent, megabytes / time.count(),
                (processorSeconds() - processor) * 1000 / megabytes,
                double(outcome.bytesOnWire) / (megabytes * 1e6),
                outcome.inOrder ? "in order" : "OUT OF ORDER");
}

} // namespace

int main() {
    if (!makePath()) std::puts("No device of our own: packets may be larger than on a network.");
    CLogWrapper::Instance().SetLevel(LEVEL_ERROR);
    CThreadManager::Instance();
    measure("TCP", overTcp, 64, 0);
    measure("TP over UDP", overUdp, 64, 0);
    measure("TCP", overTcp, 8, 5);
    measure("TP over UDP", overUdp, 8, 5);
    CThreadManager::Shutdown();
}
