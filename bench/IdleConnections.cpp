// What 1,000 open connections cost while nothing happens, beside none.

#include <sys/resource.h>

#include <cstdio>
#include <thread>
#include <vector>

#include "kit/base/CTPMgr.h"
#include "kit/base/CThreadManager.h"
#include "kit/base/Sinks.h"
#include "kit/base/TcpPeer.h"

namespace {

constexpr size_t connections = 1000;
constexpr auto watched = 10s;

double processorMilliseconds() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    const auto milliseconds = [](const timeval& time) {
        return time.tv_sec * 1000.0 + time.tv_usec / 1000.0;
    };
    return milliseconds(usage.ru_utime) + milliseconds(usage.ru_stime);
}

void report(const char* what) {
    const double before = processorMilliseconds();
    std::this_thread::sleep_for(watched);
    std::printf("%-20s %.2f ms of processor time in %lld s\n", what,
                processorMilliseconds() - before, static_cast<long long>(watched / 1s));
}

} // namespace

int main() {
    rlimit files;
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    CLogWrapper::Instance().SetLevel(LEVEL_ERROR);
    CThreadWrapper* main = CThreadManager::Instance()->GetMainThread();

    report("no connection");

    TcpServer server(connections);
    std::vector<ConnectSink> users(connections);
    std::vector<TcpPeer> peers;
    for (ConnectSink& user : users) {
        CSmartPointerT<IConnector> connector;
        CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TCP, connector);
        connector->AsyncConnect(&user, {"127.0.0.1", server.port()});
        peers.push_back(server.accept());
        while (user.results.empty()) main->OnHeartBeat();
    }
    report("1,000 connections");

    users.clear();
    CThreadManager::Shutdown();
}
