// Reliable messages of TP over UDP from one client to another, beside the same messages over plain
// TCP. Both take the same path: packets of 1500 bytes on a loopback device of our own, some of
// which are lost on arrival. The device counts the bytes, with all headers and both directions.
// Both ends of TP share the one network thread; those of TCP have a thread each.

#include <linux/ethtool.h>
#include <linux/filter.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>

#include <cstdio>
#include <cstring>
#include <fstream>
#include <thread>

#include "kit/base/thread/CEventWrapper.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/base/tp/CTPMgr.h"
#include "support/Figures.h"
#include "support/kit/UdpPeer.h"

namespace {

constexpr int messageSize = 4000;
constexpr std::string_view welcome("\x01\0\0\0\0", 5);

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

double bytesOnPath() {
    std::ifstream devices("/proc/self/net/dev");
    for (std::string word; devices >> word && word != "lo:";) {
    }
    double bytes = 0;
    devices >> bytes;
    return bytes;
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

/// Answers whether everything came, in order.
bool overTcp(uint32_t messages, int lossPercent) {
    TcpServer server;
    TcpPeer sender = TcpPeer::connect(server.port());
    TcpPeer receiver = server.accept();
    losePackets(sender.handle(), lossPercent);
    losePackets(receiver.handle(), lossPercent);

    const std::jthread sending([&] {
        for (uint32_t i = 0; i < messages; ++i) sender.send(message(i));
    });
    bool inOrder = true;
    for (uint32_t i = 0; i < messages; ++i) inOrder &= receiver.receive(messageSize) == message(i);
    return inOrder;
}

/// One client, on the network thread. Sends or receives all messages.
class Client : public IAcceptorConnectorSink, public ITransportSink {
public:
    Client(uint32_t messages, const CNetAddress& remote, const CNetAddress* local)
        : messages_(messages) {
        thread()->Send([&] {
            std::ignore =
                CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TP_UDP, connector_);
            std::ignore = connector_->AsyncConnect(this, remote, {}, {}, local);
        });
    }
    ~Client() override {
        thread()->Send([this] {
            transport_->Disconnect(RESULT_OK);
            transport_.reset();
            connector_.reset();
        });
    }

    bool isConnected() const { return connected_; }

    template <class T>
    T option(uint32_t number) {
        T value{};
        transport_->GetOption(number, &value);
        return value;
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
        std::ignore = transport_->Open(this);
        connected_ = true;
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
    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
    std::atomic<bool> connected_{false};
    uint32_t next_ = 0;
    bool inOrder_ = true;
    CEventWrapper done_;
};

/// No client lets another in, so we do it for them, each time from the other's port.
bool overUdp(uint32_t messages, int lossPercent) {
    std::optional<UdpPeer> doorman(std::in_place);
    const CNetAddress door = doorman->address();
    Client sender(messages, door, nullptr);
    doorman->receive();
    doorman->send(welcome);
    while (!sender.isConnected()) std::this_thread::sleep_for(1ms);
    doorman.reset();

    const int socket = sender.option<int32_t>(TP_OPT_TRANSPORT_HANDLE);
    const uint16_t port = sender.option<CNetAddress>(TP_OPT_TRANSPORT_LOCAL_ADDR).GetPort();
    losePackets(socket, 100); // the other's request would end it
    Client receiver(messages, {"127.0.0.1", port}, &door);
    for (; !receiver.isConnected(); std::this_thread::sleep_for(1ms))
        send(socket, welcome.data(), welcome.size(), 0);

    losePackets(socket, lossPercent);
    losePackets(receiver.option<int32_t>(TP_OPT_TRANSPORT_HANDLE), lossPercent);
    sender.send();
    return receiver.receiveAll();
}

/// Answers the bytes on the wire.
double measure(const char* name, bool (*carry)(uint32_t, int), int megabytes, int lossPercent) {
    const double bytesBefore = bytesOnPath();
    const double processorBefore = processorMilliseconds();
    const auto start = std::chrono::steady_clock::now();
    const bool inOrder = carry(megabytes * 1'000'000 / messageSize, lossPercent);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    const double processor = processorMilliseconds() - processorBefore;
    const double bytes = bytesOnPath() - bytesBefore;
    std::printf("%-12s %3d %% lost %9.2f MB/s %9.2f ms/MB %8.3f bytes on the wire a byte  %s\n",
                name, lossPercent, megabytes / time.count(), processor / megabytes,
                bytes / (megabytes * 1e6), inOrder ? "all in order" : "NOT IN ORDER");
    return bytes;
}

void compare(int megabytes, int lossPercent) {
    const double tcp = measure("TCP", overTcp, megabytes, lossPercent);
    const double tp = measure("TP over UDP", overUdp, megabytes, lossPercent);
    std::printf("%.3f times the bytes of TCP\n", tp / tcp);
}

} // namespace

int main() {
    if (!makePath())
        std::puts("No device of our own: packets are larger, and others' bytes count as well.");
    CThreadManager::Instance();
    compare(128, 0);
    compare(8, 5);
    CThreadManager::Shutdown();
}
