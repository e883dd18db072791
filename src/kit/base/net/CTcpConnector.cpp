/*
 * Connects to a host by trying its addresses in turn, and hands the first socket that connects to
 * the owner as a CTcpTransport. Connect gets the addresses at once or through OnObserve, then
 * ConnectNext starts an attempt. A failure or 300 ms of silence starts the next one, while silent
 * attempts stay open beside it.
 */
#include "kit/base/net/CTcpConnector.h"

#include <cerrno>
#include <cstring>

#include "kit/base/net/CTcpTransport.h"
#include "kit/base/thread/CACEReactor.h"
#include "kit/base/thread/CThreadManager.h"

int CTcpConnector::Connect(const CNetAddress& remote, const CNetAddress*) {
    // One connect at a time: Close, or the end of the former one, makes room for the next.
    if (!attempts_.empty() || waitingForDns_) return assertFailed("NULL==m_transport", -1);
    logInfo("CTcpConnector::Connect_i,host=", remote.host, ",port=", remote.GetPort());
    thread_ = CThreadManager::GetCurrentThread();
    remote_ = remote;
    const int result = CDnsManager::Instance().AsyncResolve(addresses_, remote, this);
    // Set while the look-up runs, so that Close knows to withdraw the observer.
    waitingForDns_ = result == RESULT_PENDING;
    if (waitingForDns_) return 0;
    return result == RESULT_OK ? ConnectNext() : -1;
}

void CTcpConnector::OnObserve(const std::string&, int result, const std::string&) {
    // Cleared first, as Connect refuses to start while it is set.
    waitingForDns_ = false;
    // The answer may have grown old on its way: then this waits again.
    if (result != 0 || Connect(remote_, nullptr) != 0)
        owner_.OnConnectResult(RESULT_CONNECT_FAILED, nullptr);
}

/// -1 when there is no address left that may still answer.
int CTcpConnector::ConnectNext() {
    while (!addresses_.empty()) {
        const sockaddr_storage address = addresses_.front();
        // Taken off the list before the try, so a failing address isn't tried twice.
        addresses_.erase(addresses_.begin());
        auto attempt = std::make_unique<CAttempt>(*this);
        if (attempt->Connect(address) == 0) {
            attempts_.push_back(std::move(attempt));
            // With three silent addresses, the first starts at 0 ms, the second at 300 ms and the
            // third at 600 ms, which needs no timer any more.
            if (!addresses_.empty()) silenceTimer_.Schedule(this, 300ms, 1);
            return 0;
        }
        logError("CTcpConnector::Connect_i, error=", errno, ", reason=", std::strerror(errno),
                 " this=", this);
    }
    // Attempts still open may succeed, so with two of them the first failure reports nothing to
    // the owner.
    return attempts_.empty() ? -1 : 0;
}

void CTcpConnector::OnConnected(CIPCSap socket) {
    // This destroys the attempt that is calling, which is why the socket comes by value. The owner
    // is told last, when the connector is idle and could connect again.
    Close();
    owner_.OnConnectResult(RESULT_OK, makeCounted<CTcpTransport>(thread_.get(), std::move(socket)));
}

void CTcpConnector::OnFailed(const CAttempt& attempt) {
    // The attempt is gone after this line; its address serves just for the comparison.
    std::erase_if(attempts_, [&](const auto& each) { return each.get() == &attempt; });
    if (ConnectNext() != 0) owner_.OnConnectResult(RESULT_SOCKET_FAILED, nullptr);
}

void CTcpConnector::Close() {
    silenceTimer_.Cancel();
    attempts_.clear();
    addresses_.clear();
    if (std::exchange(waitingForDns_, false)) CDnsManager::Instance().RemoveObserver(this);
}

CTcpConnector::CAttempt::~CAttempt() {
    // The body runs before socket_ is destroyed, so the reactor lets go of a descriptor that is
    // still open.
    connector_.thread_->GetReactor()->RemoveHandler(this, ALL_EVENTS_MASK);
}

int CTcpConnector::CAttempt::Connect(sockaddr_storage address) {
    const bool v6 = address.ss_family == AF_INET6;
    auto* plain = reinterpret_cast<sockaddr*>(&address);
    // The port has the same place in both kinds.
    reinterpret_cast<sockaddr_in*>(plain)->sin_port = connector_.remote_.address.sin_port;

    if (socket_.Open(address.ss_family, SOCK_STREAM, 0) != 0) return -1;
    if (socket_.EnableNonBlocking() != 0) return -1;
    const socklen_t length = v6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
    // A socket that doesn't block normally answers EINPROGRESS; the outcome then arrives in
    // OnOutput.
    if (connect(GetHandle(), plain, length) != 0 && errno != EINPROGRESS) return -1;
    CACEReactor* reactor = connector_.thread_->GetReactor();
    return reactor->RegisterHandler(this, CONNECT_MASK) == RESULT_OK ? 0 : -1;
}

// The connector deletes this in either case.
int CTcpConnector::CAttempt::OnOutput(int) {
    if (const int error = GetConnectError()) {
        logWarn("CTcpConnector::OnOutput, connect() failed! ip=", connector_.remote_.ToString(),
                " err=", error, ", reason=", std::strerror(error), " this=", this);
        connector_.OnFailed(*this);
        return 0;
    }
    // Has to come before the move, after which GetHandle() answers -1.
    connector_.thread_->GetReactor()->RemoveHandler(this, ALL_EVENTS_MASK);
    connector_.OnConnected(std::move(socket_));
    return 0;
}

// A socket that couldn't connect is ready too.
int CTcpConnector::CAttempt::GetConnectError() const {
    int error = 0;
    // SO_ERROR holds the result of the connect. Even when it is 0, getpeername must succeed, as it
    // fails with ENOTCONN on a socket without a peer.
    if (socket_.GetOption(SOL_SOCKET, SO_ERROR, error) != 0) return errno;
    sockaddr_in peer;
    return error == 0 && socket_.GetRemoteAddr(peer) != 0 ? errno : error;
}
