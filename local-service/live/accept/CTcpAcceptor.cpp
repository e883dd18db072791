/*
 * Listens on a TCP socket and hands each accepted connection to a callback, as a transport that is
 * not open yet. StartListen registers with the reactor of the thread that calls it, which then
 * calls OnInput.
 */
#include "local-service/live/accept/CTcpAcceptor.h"

#include <arpa/inet.h>
#include <sys/socket.h>

#include "kit/base/net/CTcpTransport.h"
#include "kit/base/thread/CACEReactor.h"
#include "kit/base/thread/CThreadManager.h"

bool takeDottedHost(CNetAddress& local) {
    // inet_pton looks up no names, so this does not block.
    return inet_pton(AF_INET, local.GetHostText().c_str(), &local.address.sin_addr) == 1;
}

CTcpAcceptor::~CTcpAcceptor() {
    // thread_ is only set once the socket listens; before that there is nothing to remove.
    if (thread_) thread_->GetReactor()->RemoveHandler(this, ALL_EVENTS_MASK);
}

int CTcpAcceptor::StartListen(CNetAddress& local) {
    if (!takeDottedHost(local)) return RESULT_INVALID_ARGUMENT;
    const auto* address = reinterpret_cast<const sockaddr*>(&local.address);
    // The order matters: GetLocalAddr comes last, to write the port that was really bound back to
    // local.
    if (socket_.Open(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0, true) != 0 ||
        bind(GetHandle(), address, sizeof local.address) != 0 ||
        listen(GetHandle(), SOMAXCONN) != 0 || socket_.GetLocalAddr(local.address) != 0) {
        logError("CTcpAcceptor::StartListen, failed! addr=", local.ToString(0), " err=", errno);
        socket_.Close();
        return RESULT_SOCKET_FAILED;
    }
    thread_ = CThreadManager::GetCurrentThread();
    return thread_->GetReactor()->RegisterHandler(this, ACCEPT_MASK);
}

int CTcpAcceptor::OnInput(int handle) {
    CIPCSap accepted(accept4(handle, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (accepted.GetHandle() < 0) return -2;
    // The only reference here ends with this statement, so a connection that the callback does not
    // keep is gone.
    onAccept_(makeCounted<CTcpTransport>(thread_.get(), std::move(accepted)).get());
    return 0;
}
