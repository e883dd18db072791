// What 1,000 open connections cost while nothing happens: plain ones beside none, and those of the
// TP protocol beside as many keepalives sent by plain system calls.

#include <sys/resource.h>

#include <cstdio>
#include <thread>
#include <vector>

#include "kit/base/thread/CThreadManager.h"
#include "kit/base/tp/CTPMgr.h"
#include "support/Figures.h"
#include "support/kit/Sinks.h"
#include "support/kit/TcpPeer.h"

namespace {

constexpr size_t connections = 1000;
constexpr auto watched = 21s; // two rounds of keepalives
// The length is given because the text contains zeros: without it the view would end after the
// first byte.
constexpr std::string_view letIn("\1\0\0\0\0", 5), keepalive = "\3";

// The time is the whole process's, so it covers both ends of the connections and the kit's
// threads.
void report(const char* what, const auto& work) {
    const double before = processorMilliseconds();
    work();
    std::printf("%-32s %7.2f ms of processor time\n", what, processorMilliseconds() - before);
}

void idle() { std::this_thread::sleep_for(watched); }

/// Answers how many bytes the kits sent meanwhile.
size_t watchConnections(const char* what, int type) {
    TcpServer server(connections);
    // Full size from the start, so that the sinks whose addresses go to AsyncConnect never move.
    std::vector<ConnectSink> users(connections);
    std::vector<TcpPeer> peers;
    for (ConnectSink& user : users) {
        CSmartPointerT<IConnector> connector;
        std::ignore = CTPMgr::Instance().CreateThreadProxyConnector(type, connector);
        std::ignore = connector->AsyncConnect(&user, {"127.0.0.1", server.port()});
        TcpPeer& peer = peers.emplace_back(server.accept());
        // Plays the server's part by hand: reads the two bytes of the client's opening and lets it
        // in, before the loop below waits for the user's result.
        if (type == CONNECTION_TP_TCP && peer.receive(2).size() == 2) peer.send(std::string(letIn));
        while (user.results.empty()) CThreadManager::Instance()->GetMainThread()->OnHeartBeat();
    }
    report(what, idle);

    size_t sent = 0;
    for (const TcpPeer& peer : peers) {
        char bytes[64];
        // Nobody read during the wait, so what was sent is still in the socket. An empty one
        // answers -1, which counts as 0.
        sent += std::max<ssize_t>(recv(peer.handle(), bytes, sizeof bytes, MSG_DONTWAIT), 0);
    }
    return sent;
}

void sendKeepalives(size_t count) {
    TcpServer server(connections);
    std::vector<TcpPeer> senders, peers;
    while (senders.size() < connections) {
        senders.push_back(TcpPeer::connect(server.port()));
        peers.push_back(server.accept());
    }
    report((std::to_string(count) + " keepalives by send()").c_str(), [&] {
        // A keepalive is one byte, so the count of bytes is the count of sends. 2,000 of them go
        // round the 1,000 connections twice.
        for (size_t i = 0; i < count; ++i) senders[i % connections].send(std::string(keepalive));
    });
}

} // namespace

int main() {
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    // Both ends of each connection are open in this process, over 2,000 descriptors, which a usual
    // soft limit does not allow.
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    // Made ahead of the first figure, so that the line without connections already includes the
    // idle kit.
    CThreadManager::Instance();

    std::printf("In %lld s:\n", static_cast<long long>(watched / 1s));
    report("no connection", idle);
    watchConnections("1,000 TCP connections", CONNECTION_TCP);
    sendKeepalives(watchConnections("1,000 TP connections", CONNECTION_TP_TCP));
    CThreadManager::Shutdown();
}
