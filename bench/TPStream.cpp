// Messages over TP on TCP, from the network thread and from a thread of a user, beside plain send
// and recv of the same bytes. The peer is a process of its own, so that the processor time is ours.

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/tcp.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <thread>
#include <vector>

#include "kit/base/CEventWrapper.h"
#include "kit/base/CTPMgr.h"
#include "kit/base/CThreadManager.h"

namespace {

constexpr char go[] = {0x04, 0x01, 'x'}; // a message of one byte: begin, or done
constexpr int burstsPerSecond = 16;      // when the rate is limited

struct Task {
    char direction; // 's': the measured side sends
    int size;
    int messages; // in one burst

    std::string toText() const {
        return direction + std::to_string(size) + ' ' + std::to_string(messages);
    }
    size_t bytes() const { return size_t(size + 5) * messages; }
    std::vector<char> message() const {
        std::vector<char> bytes(size + 5, 'x');
        bytes[0] = 0x05;
        for (int i = 0; i < 4; ++i) bytes[1 + i] = static_cast<char>(size >> 8 * i);
        return bytes;
    }
};

bool sendAll(int socket, const void* bytes, size_t count) {
    return send(socket, bytes, count, MSG_NOSIGNAL) == ssize_t(count);
}
bool receiveAll(int socket, size_t count) {
    static char buffer[131072];
    while (count > 0) {
        const ssize_t got = recv(socket, buffer, std::min(count, sizeof buffer), 0);
        if (got <= 0) return false;
        count -= got;
    }
    return true;
}

class Peer {
public:
    Peer() {
        const int listener = socket(AF_INET, SOCK_STREAM, 0);
        address_.sin_family = AF_INET;
        address_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address_;
        bind(listener, reinterpret_cast<sockaddr*>(&address_), size);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address_), &size);
        listen(listener, 8);
        process_ = fork();
        if (process_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            for (;;) std::thread(serve, accept(listener, nullptr, nullptr)).detach();
        }
        close(listener);
    }
    ~Peer() { kill(process_, SIGKILL); }

    const sockaddr_in& address() const { return address_; }

private:
    static void serve(int connection) {
        const int on = 1;
        setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        unsigned char head[2];
        char text[256] = {};
        recv(connection, head, 2, MSG_WAITALL);
        recv(connection, text, head[1], MSG_WAITALL);
        Task task{};
        std::sscanf(text, "%c%d %d", &task.direction, &task.size, &task.messages);
        sendAll(connection, "\x01\0\0\0\0", 5);

        const std::vector<char> message = task.message();
        if (task.direction == 's')
            while (receiveAll(connection, task.bytes())) sendAll(connection, go, sizeof go);
        else
            while (receiveAll(connection, sizeof go))
                for (int i = 0; i < task.messages; ++i)
                    sendAll(connection, message.data(), message.size());
        close(connection);
    }

    sockaddr_in address_{};
    pid_t process_;
};

Peer* peer;

/// Runs bursts as fast as they go, or so many a second.
template <class Burst>
void measure(benchmark::State& state, const Task& task, Burst burst) {
    const bool limited = state.range(1) > 0;
    auto next = std::chrono::steady_clock::now();
    for (auto _ : state) {
        burst();
        if (!limited) continue;
        next += std::chrono::microseconds(1'000'000 / burstsPerSecond);
        std::this_thread::sleep_until(next);
    }
    state.SetBytesProcessed(state.iterations() * task.bytes());
}

Task taskOf(const benchmark::State& state, char direction) {
    const int size = state.range(0);
    const int rate = state.range(1); // MB/s
    const int bytes = rate > 0 ? (rate << 20) / burstsPerSecond : 64 << 20;
    return {direction, size, std::max(bytes / size, 1)};
}

void plain(benchmark::State& state, char direction) {
    const Task task = taskOf(state, direction);
    const int connection = socket(AF_INET, SOCK_STREAM, 0);
    connect(connection, reinterpret_cast<const sockaddr*>(&peer->address()), sizeof(sockaddr_in));
    const int on = 1;
    setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const int buffer = 65535; // as the kits' transports have it
    setsockopt(connection, SOL_SOCKET, SO_SNDBUF, &buffer, sizeof buffer);
    setsockopt(connection, SOL_SOCKET, SO_RCVBUF, &buffer, sizeof buffer);
    const std::string text = task.toText();
    const char head[] = {0, static_cast<char>(text.size())};
    sendAll(connection, head, 2);
    sendAll(connection, text.data(), text.size());
    receiveAll(connection, 5);

    const std::vector<char> message = task.message();
    measure(state, task, [&] {
        if (direction == 's') {
            for (int i = 0; i < task.messages; ++i)
                sendAll(connection, message.data(), message.size());
            receiveAll(connection, sizeof go);
        } else {
            sendAll(connection, go, sizeof go);
            receiveAll(connection, task.bytes());
        }
    });
    close(connection);
}

class User : public IAcceptorConnectorSink, public ITransportSink {
public:
    User(CThreadWrapper* thread, const Task& task) : thread_(thread), task_(task) {
        CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TP_TCP, connector_);
        thread_->GetMsgQueue()->Post([this] {
            const CNetAddress address("127.0.0.1", ntohs(peer->address().sin_port));
            connector_->AsyncConnect(this, address, {}, task_.toText(), nullptr);
        });
        done_.Wait();
    }
    ~User() override {
        thread_->GetMsgQueue()->Send([this] {
            transport_->Disconnect(RESULT_OK);
            transport_.reset();
            connector_.reset();
        });
    }

    void burst() {
        thread_->GetMsgQueue()->Post([this] {
            left_ = task_.messages;
            if (task_.direction == 's') return OnSend(nullptr);
            CDataPackage begin = CDataPackage::View("x", 1);
            transport_->SendData(begin);
        });
        done_.Wait();
    }

private:
    void OnConnectIndication(int, ITransport* transport, IAcceptorConnectorId*) override {
        transport_ = transport;
        transport_->Open(this);
        done_.Signal();
    }
    void OnSend(ITransport*) override {
        for (; left_ > 0 && task_.direction == 's'; --left_) {
            CDataPackage package = CDataPackage::View(payload_.data(), payload_.size());
            if (transport_->SendData(package) != RESULT_OK) return;
        }
    }
    void OnReceive(CDataPackage&, ITransport*) override {
        if (task_.direction == 's' || --left_ == 0) done_.Signal();
    }
    void OnDisconnect(int reason, ITransport*) override {
        std::fprintf(stderr, "connection lost: %d\n", reason);
        std::_Exit(1);
    }

    CThreadWrapper* const thread_;
    const Task task_;
    const std::string payload_ = std::string(task_.size, 'x');
    CSmartPointerT<IConnector> connector_;
    CSmartPointerT<ITransport> transport_;
    int left_ = 0;
    CEventWrapper done_;
};

void onNetworkThread(benchmark::State& state, char direction) {
    const Task task = taskOf(state, direction);
    User user(CThreadManager::Instance()->GetDefaultNetworkThread(), task);
    measure(state, task, [&] { user.burst(); });
}

void onOwnThread(benchmark::State& state, char direction) {
    const Task task = taskOf(state, direction);
    CSmartPointerT<CThreadWrapper> thread;
    CThreadManager::Instance()->CreateTaskThread(thread, true);
    {
        User user(thread.get(), task);
        measure(state, task, [&] { user.burst(); });
    }
    thread->Destory(0);
}

/// Message sizes at full speed, then 16 KB at 1, 10 and 100 MB/s.
void sizesAndRates(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgNames({"size", "MB/s"})->UseRealTime()->MeasureProcessCPUTime();
    benchmark->Unit(benchmark::kMillisecond);
    for (int size : {512, 1400, 16384}) benchmark->Args({size, 0});
    for (int rate : {1, 10, 100}) benchmark->Args({16384, rate});
}

BENCHMARK_CAPTURE(plain, send, 's')->Apply(sizesAndRates);
BENCHMARK_CAPTURE(onNetworkThread, send, 's')->Apply(sizesAndRates);
BENCHMARK_CAPTURE(onOwnThread, send, 's')->Apply(sizesAndRates);
BENCHMARK_CAPTURE(plain, receive, 'r')->Apply(sizesAndRates);
BENCHMARK_CAPTURE(onNetworkThread, receive, 'r')->Apply(sizesAndRates);
BENCHMARK_CAPTURE(onOwnThread, receive, 'r')->Apply(sizesAndRates);

} // namespace

int main(int argc, char** argv) {
    Peer process;
    peer = &process;
    CLogWrapper::Instance().SetLevel(LEVEL_ERROR);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    CThreadManager::Shutdown();
}
