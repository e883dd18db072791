// Messages over TP on TCP, from the network thread and from a thread of a user, beside plain send
// and recv of the same bytes. The peer is a process of its own, so that the processor time is ours.
// The three take turns, and the middle round of each counts.

#include <sys/prctl.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <thread>
#include <vector>

#include "kit/base/thread/CEventWrapper.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/base/tp/CTPMgr.h"
#include "support/Figures.h"
#include "support/kit/TcpPeer.h"

namespace {

// The peer sends these bytes to confirm a whole burst, and PlainUser sends them to ask for one.
// TPUser lets the transport frame its own "x" instead.
constexpr char go[] = {0x04, 0x01, 'x'}; // a message of one byte: begin, or done
constexpr int burstsPerSecond = 60;      // when the rate is limited

struct Task {
    char direction; // 's': the measured side sends
    int size;
    int messages; // in one burst

    static Task fromText(const std::string& text) {
        Task task{};
        // Reads back what toText() wrote: "s1400 22857" gives direction 's', size 1400 and 22857
        // messages. Fields that do not parse stay 0 from the braces above.
        std::sscanf(text.c_str(), "%c%d %d", &task.direction, &task.size, &task.messages);
        return task;
    }
    std::string toText() const {
        return direction + std::to_string(size) + ' ' + std::to_string(messages);
    }
    // Each message has five bytes in front of its payload. The cast widens before the product:
    // 16384 bytes in 1953 messages make 16389 * 1953 = 32007717.
    size_t bytes() const { return size_t(size + 5) * messages; }
    std::vector<char> message() const {
        std::vector<char> bytes(size + 5, 'x');
        bytes[0] = 0x05;
        // The length goes out lowest byte first: 1400 is 0x578, so the four bytes are 78 05 00 00.
        for (int i = 0; i < 4; ++i) bytes[1 + i] = static_cast<char>(size >> 8 * i);
        return bytes;
    }
};

bool sendAll(int socket, const void* bytes, size_t count) {
    // MSG_NOSIGNAL turns a write to a closed connection into an error here; without it SIGPIPE
    // would end the process.
    return send(socket, bytes, count, MSG_NOSIGNAL) == ssize_t(count);
}
void sendBurst(int socket, const Task& task) {
    const std::vector<char> message = task.message();
    for (int i = 0; i < task.messages; ++i) sendAll(socket, message.data(), message.size());
}
bool receiveAll(int socket, size_t count) {
    // The bytes are counted and thrown away. Each thread has a buffer of its own, since the peer
    // serves its connections in parallel.
    thread_local char buffer[131072];
    while (count > 0) {
        // Never asks for more than is left, so that the start of the next burst stays in the
        // socket.
        const ssize_t got = recv(socket, buffer, std::min(count, sizeof buffer), 0);
        if (got <= 0) return false;
        count -= got;
    }
    return true;
}

/// The server. The ID of a connection tells it the task.
class Peer {
public:
    // server_ is declared before process_, so it exists before the fork: the child accepts on it
    // while the parent reads its port. The child stays in the loop below and never returns to
    // main().
    Peer() : process_(fork()) {
        if (process_ != 0) return;
        // std::_Exit in TPUser::OnDisconnect runs no destructor, so ~Peer would not end the child
        // then; the kernel does.
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        for (;;) std::thread(serve, server_.accept()).detach();
    }
    ~Peer() { kill(process_, SIGKILL); }

    uint16_t port() const { return server_.port(); }

private:
    static void serve(TcpPeer client) {
        const int connection = client.handle();
        // A zero time means no timeout: a connection lies idle while the other two users take
        // their turns.
        const timeval forEver{};
        setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &forEver, sizeof forEver);
        // The second byte received is the length of the task's text, which follows it.
        const Task task = Task::fromText(client.receive(client.receive(2).at(1)));
        // The count is given because the reply contains zeros. PlainUser waits for these five
        // bytes.
        sendAll(connection, "\x01\0\0\0\0", 5);

        if (task.direction == 's')
            while (receiveAll(connection, task.bytes())) sendAll(connection, go, sizeof go);
        else
            while (receiveAll(connection, sizeof go)) sendBurst(connection, task);
    }

    TcpServer server_;
    const pid_t process_;
};

class PlainUser {
public:
    PlainUser(uint16_t port, const Task& task) : peer_(TcpPeer::connect(port)), task_(task) {
        const int buffer = 65535; // as the kits' transports have it
        setsockopt(peer_.handle(), SOL_SOCKET, SO_SNDBUF, &buffer, sizeof buffer);
        setsockopt(peer_.handle(), SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
        const std::string text = task.toText();
        // The braces make a string of two characters, a zero and the length; parentheses would
        // mean a repeated character. For "r512 62500" the length is 10.
        peer_.send(std::string{0, static_cast<char>(text.size())} + text);
        peer_.receive(5);
    }

    // Either way one burst is a full round trip, so the time covers the delivery and not just the
    // copy into the socket's buffer.
    void burst() {
        if (task_.direction == 's') sendBurst(peer_.handle(), task_);
        else sendAll(peer_.handle(), go, sizeof go);
        receiveAll(peer_.handle(), task_.direction == 's' ? sizeof go : task_.bytes());
    }

private:
    TcpPeer peer_;
    const Task task_;
};

// Connector and transport are used in tasks queued on thread_, while the caller sleeps on done_.
// One signal ends the connecting, and one ends each burst.
class TPUser : public IAcceptorConnectorSink, public ITransportSink {
public:
    TPUser(CThreadWrapper* thread, uint16_t port, const Task& task) : thread_(thread), task_(task) {
        std::ignore = CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TP_TCP, connector_);
        thread_->GetMsgQueue()->Post([this, port] {
            std::ignore = connector_->AsyncConnect(this, {"127.0.0.1", port}, {}, task_.toText());
        });
        done_.Wait();
    }
    ~TPUser() override {
        // The transport is disconnected before its reference goes, and the connector is released
        // last, all on thread_.
        thread_->GetMsgQueue()->Send([this] {
            transport_->Disconnect(RESULT_OK);
            transport_.reset();
            connector_.reset();
        });
    }

    void burst() {
        thread_->GetMsgQueue()->Post([this] {
            left_ = task_.messages;
            // Starts the loop by hand; OnSend ignores its argument. In the other direction one
            // byte asks the peer for its burst, which OnReceive counts.
            if (task_.direction == 's') return OnSend(nullptr);
            CDataPackage begin = CDataPackage::View("x", 1);
            std::ignore = transport_->SendData(begin);
        });
        done_.Wait();
    }

private:
    void OnConnectIndication(int, ITransport* transport, IAcceptorConnectorId*) override {
        transport_ = transport;
        std::ignore = transport_->Open(this);
        done_.Signal();
    }
    void OnSend(ITransport*) override {
        for (; left_ > 0 && task_.direction == 's'; --left_) {
            CDataPackage package = CDataPackage::View(payload_.data(), payload_.size());
            // Leaving here skips --left_, so the refused message is still counted and goes out
            // first when OnSend is called again.
            if (transport_->SendData(package) != RESULT_OK) return;
        }
    }
    void OnReceive(CDataPackage&, ITransport*) override {
        // When sending, the peer's single reply ends the burst and left_ is not touched. When
        // receiving, left_ falls by one per message, and the last one signals.
        if (task_.direction == 's' || --left_ == 0) done_.Signal();
    }
    void OnDisconnect(int reason, ITransport*) override {
        std::fprintf(stderr, "connection lost: %d\n", reason);
        std::_Exit(1);
    }

    CThreadWrapper* const thread_;
    const Task task_;
    // Must stay below task_, whose size it needs: members are initialised in the order of
    // declaration.
    const std::string payload_ = std::string(task_.size, 'x');
    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
    int left_ = 0;
    CEventWrapper done_;
};

struct Round {
    double speed;     // MB/s
    double processor; // ms/MB
};

/// Bursts for a quarter of a second: as fast as they go, or evenly spread.
Round measureRound(auto& user, const Task& task, bool limited) {
    using Clock = std::chrono::steady_clock;
    const double processorBefore = processorMilliseconds();
    const auto start = Clock::now();
    int bursts = 0;
    while (Clock::now() - start < 250ms) {
        user.burst();
        ++bursts;
        // Counts from the start and not from the last burst, so that a late one does not shift the
        // rest. Burst 15 ends at 15 * 1000000 / 60 = 250000 µs, which also ends the round.
        if (limited) std::this_thread::sleep_until(start + bursts * 1'000'000us / burstsPerSecond);
    }
    const std::chrono::duration<double> time = Clock::now() - start;
    // Payload only, without the five bytes in front of each message.
    const double megabytes = 1e-6 * bursts * task.messages * task.size;
    const double processor = processorMilliseconds() - processorBefore;
    return {megabytes / time.count(), processor / megabytes};
}

double middle(std::vector<Round> rounds, double Round::*figure) {
    // Sorts its own copy. Speed and processor time are ranked apart, so the two figures printed
    // may come from different rounds.
    std::ranges::sort(rounds, {}, figure);
    return rounds[rounds.size() / 2].*figure;
}

/// The rate is in MB/s; 0 sets no limit.
void measure(uint16_t port, CThreadWrapper* ownThread, char direction, int size, int rate) {
    // At 10 MB/s a burst is 10000000 / 60 = 166666 bytes, or 10 messages of 16384. The least of 1
    // below keeps a burst from being empty when the size exceeds it.
    const int burst = rate > 0 ? rate * 1'000'000 / burstsPerSecond : 32'000'000;
    const Task task{direction, size, std::max(burst / size, 1)};
    PlainUser plain(port, task);
    TPUser onNetworkThread(CThreadManager::Instance()->GetDefaultNetworkThread(), port, task);
    TPUser onOwnThread(ownThread, port, task);

    std::vector<Round> rounds[3];
    for (int i = 0; i < 5; ++i) {
        rounds[0].push_back(measureRound(plain, task, rate > 0));
        rounds[1].push_back(measureRound(onNetworkThread, task, rate > 0));
        rounds[2].push_back(measureRound(onOwnThread, task, rate > 0));
    }
    std::printf("%-8s %6d", direction == 's' ? "send" : "receive", size);
    for (const std::vector<Round>& way : rounds)
        std::printf(" | %7.1f %7.2f %6.2f", middle(way, &Round::speed),
                    middle(way, &Round::processor),
                    middle(way, &Round::speed) / middle(rounds[0], &Round::speed));
    std::puts("");
    std::fflush(stdout);
}

} // namespace

int main() {
    // Forks before the thread below is created: a forked child keeps only the calling thread, and
    // locks held by others would stay locked in it.
    const Peer peer;
    CSmartPointerT<CThreadWrapper> thread;
    std::ignore = CThreadManager::Instance()->CreateTaskThread(thread, true);

    std::printf("%15s | %-22s | %-22s | %s\n%15s", "", "plain", "TP, network thread",
                "TP, own thread", "bytes");
    for (int i = 0; i < 3; ++i) std::printf(" | %7s %7s %6s", "MB/s", "ms/MB", "ratio");
    std::puts("");
    for (char direction : {'s', 'r'}) {
        for (int rate : {1, 10, 100}) measure(peer.port(), thread.get(), direction, 16384, rate);
        for (int size : {16384, 1400, 512}) measure(peer.port(), thread.get(), direction, size, 0);
    }
    // The users of this thread are local to measure() and gone by now. The thread ends before the
    // manager shuts down.
    thread->Destory(0);
    thread.reset();
    CThreadManager::Shutdown();
}
