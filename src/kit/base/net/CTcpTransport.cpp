/*
 * Moves bytes between a connected socket and the sink on a network thread. OnInput reads into the
 * thread's buffer and passes the bytes on; SendData writes until the system takes no more and sets
 * blocked_, which OnOutput clears before it asks the sink to continue. Watch turns the sink,
 * paused_ and blocked_ into the events that the reactor waits for. Options that touch this state
 * are run on the network thread, while the others work under lock_, which also guards the moment
 * when the socket is taken away.
 */
#include "kit/base/net/CTcpTransport.h"

#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/uio.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "kit/base/thread/CACEReactor.h"
#include "kit/base/thread/CNetworkThreadManager.h"

namespace {

// Counts the living transports for the log; atomic, as threads share it.
std::atomic<int> s_tcp_num{0};

// TCP repeats ever more rarely what the peer hasn't acknowledged: after 20 s of silence the next
// try comes at 25 s, and the connection has to last until then.
constexpr int mostUnacknowledged = 30'000; // ms

// Peeks, so the byte stays for OnInput. Waiting data or EAGAIN means alive; 0 means that the peer
// has ended the stream and everything before that was read.
uint8_t isAlive(int handle) {
    char byte;
    const ssize_t count = recv(handle, &byte, 1, MSG_PEEK | MSG_DONTWAIT);
    return count > 0 || (count < 0 && errno == EAGAIN);
}

} // namespace

CTcpTransport::CTcpTransport(CThreadWrapper* thread, CIPCSap socket)
    : CTransportBase(thread),
      socket_(std::move(socket)),
      receiveBuffer_(CNetworkThreadManager::Instance().GetReceiveBuffer(thread->GetId())) {
    logInfo("CTcpTransport::CTcpTransport new, s_tcp_num=", ++s_tcp_num, " this=", this);
}

CTcpTransport::~CTcpTransport() {
    logInfo("CTcpTransport::~CTcpTransport,s_tcp_num=", --s_tcp_num, " this=", this);
    Close_t(0);
}

// Buffer sizes and timeout are a matter of best effort; a failing TCP_NODELAY or registration
// makes the opening fail.
int CTcpTransport::Open_t() {
    socket_.SetOption(SOL_SOCKET, SO_RCVBUF, 65535);
    socket_.SetOption(SOL_SOCKET, SO_SNDBUF, 65535);
    socket_.SetOption(IPPROTO_TCP, TCP_USER_TIMEOUT, mostUnacknowledged);
    const int result = Checked(socket_.SetOption(IPPROTO_TCP, TCP_NODELAY, 1), LEVEL_ERROR,
                               "CTcpTransport::Open_t, SetOption(TCP_NODELAY)");
    return result == RESULT_OK ? Watch() : result;
}

int CTcpTransport::Close_t(int) {
    // The returned socket is a temporary, whose destructor closes the descriptor at the end of
    // this statement, after the lock was given back.
    TakeSocket();
    return RESULT_OK;
}

// Takes the socket out of the transport, for Close_t to close or SetOption to release. A second
// call finds -1 and does nothing, so the destructor may follow an earlier close.
CIPCSap CTcpTransport::TakeSocket() {
    if (GetHandle() < 0) return {};
    logInfo("CTcpTransport::Close_t, handle=", GetHandle(), ", m_bindthread=", thread_.get(),
            " this=", this);
    // The reactor has to let go while GetHandle() still answers the descriptor.
    Unwatch();
    pollTimer_.Cancel();
    LeaveThread();
    // Held just for the move: an option call on another thread sees either the open socket or -1.
    std::scoped_lock lock(lock_);
    return std::move(socket_);
}

// Call it after a change of what to wait for. While reading and blocked, the mask has both bits;
// paused and blocked, just WRITE_MASK; paused with nothing to send, the handler is removed.
int CTcpTransport::Watch() {
    const uint32_t mask =
        (IsReading() ? READ_MASK : NULL_MASK) | (blocked_ ? WRITE_MASK : NULL_MASK);
    if (mask == NULL_MASK) return Unwatch(), RESULT_OK;
    const int result = thread_->GetReactor()->RegisterHandler(this, mask);
    // Being registered already is no failure, as Watch is called again and again on an open
    // transport.
    return result == RESULT_ALREADY_EXISTS ? RESULT_OK : result;
}

void CTcpTransport::Unwatch() { thread_->GetReactor()->RemoveHandler(this, ALL_EVENTS_MASK); }

// Answers 0 to go on, -2 when there is nothing to read for now, and -1 when the connection is to
// be closed.
int CTcpTransport::OnInput(int) {
    const ssize_t count = recv(GetHandle(), receiveBuffer_.data(), receiveBuffer_.size(), 0);
    if (count < 0) return errno == EAGAIN || errno == EINTR ? -2 : -1;
    if (count == 0) {
        // Lets the closing tell an orderly end by the peer from a broken connection, for those who
        // asked for it.
        if (tellEnd_) closeReason_ = RESULT_END_OF_DATA;
        return -1;
    }
    // The bytes last until the next transport of this thread receives, so the sink can't count on
    // the buffer after OnReceive.
    CDataPackage package = CDataPackage::View(receiveBuffer_.data(), count);
    if (sink_) sink_->OnReceive(package, this);
    // The sink may have closed the transport during OnReceive.
    return GetHandle() < 0 ? -1 : 0;
}

int CTcpTransport::OnOutput(int) {
    // Cleared before OnSend, or a SendData from within it would be refused with RESULT_NO_ROOM.
    const bool wasBlocked = std::exchange(blocked_, false);
    if (wasBlocked && sink_) sink_->OnSend(this);
    // Most often the sink fills the transport again, and the reactor goes on as it is.
    if (!blocked_ && GetHandle() >= 0) Watch();
    return 0;
}

// After RESULT_NO_ROOM the package holds what is still to be sent, and the same package can be
// given again after OnSend. If 60000 of 100000 bytes were taken, 40000 remain; if the transport
// was blocked before, the package is untouched.
int CTcpTransport::SendData(CDataPackage& package) {
    if (GetHandle() < 0) return RESULT_WRONG_STATE;
    if (blocked_) return RESULT_NO_ROOM;
    const uint32_t length = package.GetPackageLength();
    uint32_t sent = 0;
    while (sent < length) {
        const ssize_t count = SendFrom(package, sent);
        if (count < 0 && errno != EINTR) return OnSendStopped(package, sent);
        // An interrupted call has count -1 and adds 0, so the loop repeats it from the same
        // offset.
        sent += std::max<ssize_t>(count, 0);
    }
    return RESULT_OK;
}

// Sends up to 64 pieces from the offset on. SendData calls again for whatever didn't fit or wasn't
// taken.
ssize_t CTcpTransport::SendFrom(const CDataPackage& package, uint32_t offset) {
    iovec pieces[64];
    msghdr message{};
    message.msg_iov = pieces;
    package.VisitUnread([&](std::string_view piece) {
        // For pieces of 10 and 20 bytes and offset 15, the first is skipped whole, offset falls to
        // 5, and the second goes out without its first 5 bytes.
        const size_t skipped = std::min<size_t>(offset, piece.size());
        offset -= skipped;
        piece.remove_prefix(skipped);
        if (!piece.empty() && message.msg_iovlen < std::size(pieces))
            pieces[message.msg_iovlen++] = {const_cast<char*>(piece.data()), piece.size()};
    });
    // Without MSG_NOSIGNAL, writing to a connection that the peer has closed would raise SIGPIPE;
    // so it is the error EPIPE.
    return sendmsg(GetHandle(), &message, MSG_NOSIGNAL);
}

int CTcpTransport::OnSendStopped(CDataPackage& package, uint32_t sent) {
    // Kept at once, as Watch and the logging may change errno.
    const int error = errno;
    // Set for a broken socket too, so that SendData doesn't write to it again before it is closed.
    blocked_ = true;
    if (error == EAGAIN || error == ENOBUFS) {
        // Adds WRITE_MASK, without which OnOutput wouldn't come to unblock the transport.
        Watch();
        logWarn("CTcpTransport::SendData, sendv() failed but ok! err=", error,
                ", reason=", std::strerror(error), " this=", this);
        package.Skip(sent);
        return RESULT_NO_ROOM;
    }
    logWarn("CTcpTransport::SendData, sendv() failed! err=", error,
            ", reason=", std::strerror(error), " this=", this);
    CloseSoon();
    return RESULT_SOCKET_FAILED;
}

void CTcpTransport::OnTimer(CTimerWrapper* timer) {
    // Other timers belong to the base class.
    if (timer != &pollTimer_) return CTransportBase::OnTimer(timer);
    // The reactor isn't the caller here, so -1 has to be turned into OnClose by hand, unless the
    // sink has closed the transport already.
    if (IsReading() && OnInput(GetHandle()) == -1 && GetHandle() >= 0)
        OnClose(GetHandle(), READ_MASK);
}

template <class Work>
int CTcpTransport::RunOnThread(Work work) {
    // On another thread the result is that of posting, not of the work. The message holds a
    // reference, so the transport outlives it, and the work must own copies of its values, since
    // the caller's argument may be gone by then.
    if (thread_->IsCurrent()) return work(), RESULT_OK;
    return thread_->GetMsgQueue()->Post([self = CSmartPointerT(this), work] { work(); });
}

int CTcpTransport::SetOption(uint32_t option, void* argument) {
    if (!argument) return assertFailed("inArg", RESULT_INVALID_ARGUMENT);
    switch (option) { // what the network thread works with
        case TP_OPT_TRANSPORT_HANDLE:
            // Only -1 is accepted: the transport gives its descriptor up without closing it.
            // Whoever asked for the handle with GetOption before then has to close it.
            if (*static_cast<int32_t*>(argument) != -1)
                return assertFailed("hdNew == OS_INVALID_HANDLE", RESULT_INVALID_ARGUMENT);
            return RunOnThread([this] { TakeSocket().Release(); });
        case TP_OPT_TRANSPORT_FORCE_SEND:
            return RunOnThread([this] {
                // The next SendData tries the socket without waiting for OnOutput. The sink isn't
                // told, and a later OnOutput finds blocked_ false and just renews the watch.
                if (std::exchange(blocked_, false))
                    logInfo("CTcpTransport::SetOption, force send this=", this);
            });
        case TP_OPT_TRANSPORT_PAUSE:
            return RunOnThread([this, pause = *static_cast<uint8_t*>(argument)] {
                paused_ = pause;
                if (GetHandle() >= 0) Watch();
            });
        case TP_OPT_TRANSPORT_RCVLOWAT:
            return RunOnThread(
                [this, bytes = *static_cast<int32_t*>(argument)] { SetLowWaterMark(bytes); });
        case TP_OPT_TRANSPORT_TELL_END:
            // Atomic, so it needs neither the lock nor the network thread.
            tellEnd_ = *static_cast<uint8_t*>(argument);
            return RESULT_OK;
        default:
            return SetSocketOption(option, argument);
    }
}

// Below the mark the reactor isn't woken. With a mark of 1000 and 300 bytes waiting, the timer
// fetches them after 40 ms at most; a mark of 1 or less needs no timer.
void CTcpTransport::SetLowWaterMark(int32_t bytes) {
    if (Checked(socket_.SetOption(SOL_SOCKET, SO_RCVLOWAT, bytes), LEVEL_ERROR,
                "CTcpTransport::SetOption, SetOption(SO_RCVLOWAT)") != RESULT_OK)
        return;
    pollTimer_.Cancel();
    if (bytes > 1) pollTimer_.Schedule(this, 40ms);
}

int CTcpTransport::SetSocketOption(uint32_t option, void* argument) {
    // A function, as the argument points to an int32_t in just some of the cases.
    const auto number = [argument] { return *static_cast<int32_t*>(argument); };
    std::scoped_lock lock(lock_);
    switch (option) {
        case TP_OPT_TRANSPORT_PEER_ADDR:
            peer_ = *static_cast<CNetAddress*>(argument);
            return RESULT_OK;
        case TP_OPT_TRANSPORT_KEEPALIVE:
            return Checked(socket_.SetOption(SOL_SOCKET, SO_KEEPALIVE, number() != 0));
        case TP_OPT_TRANSPORT_RCVBUF:
            return Checked(socket_.SetOption(SOL_SOCKET, SO_RCVBUF, number()));
        case TP_OPT_TRANSPORT_SNDBUF:
            return Checked(socket_.SetOption(SOL_SOCKET, SO_SNDBUF, number()));
        case TP_OPT_TRANSPORT_TOS:
            return SetTos2Socket(socket_, number());
        case TP_OPT_TRANSPORT_TCP_NODELAY:
            // A failure is logged, but the caller gets RESULT_OK, unlike in Open_t.
            Checked(socket_.SetOption(IPPROTO_TCP, TCP_NODELAY, number()), LEVEL_ERROR,
                    "CTcpTransport::SetOption, SetOption(TCP_NODELAY)");
            return RESULT_OK;
        case TP_OPT_BIND_THREAD:
            return BindThread(*static_cast<CBindThreadArg*>(argument), "CTcpTransport");
        case 1021:
            return RESULT_NOT_SUPPORTED;
        default:
            logWarn("CTcpTransport::SetOption, unknown command=", option, " arg=", argument,
                    " this=", this);
            return RESULT_INVALID_ARGUMENT;
    }
}

int CTcpTransport::GetOption(uint32_t option, void* argument) {
    if (!argument) return assertFailed("outArg", RESULT_INVALID_ARGUMENT);
    const auto number = [argument]() -> int32_t& { return *static_cast<int32_t*>(argument); };
    // Keeps TakeSocket from moving the socket away while the handle is in use below.
    std::scoped_lock lock(lock_);
    const int handle = GetHandle();
    switch (option) {
        case TP_OPT_TRANSPORT_FIO_NREAD:
            return Checked(ioctl(handle, FIONREAD, &number()), LEVEL_WARN,
                           "CTcpTransport::GetOption, (TP_OPT_TRANSPORT_FIO_NREAD)");
        case TP_OPT_TRANSPORT_HANDLE:
            number() = handle;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_LOCAL_ADDR:
        case TP_OPT_TRANSPORT_PEER_ADDR:
            return GetAddress(option, *static_cast<CNetAddress*>(argument));
        // A closed transport writes 0 and also answers RESULT_WRONG_STATE.
        case TP_OPT_TRANSPORT_SOCK_ALIVE:
            *static_cast<uint8_t*>(argument) = handle >= 0 && isAlive(handle);
            return handle >= 0 ? RESULT_OK : RESULT_WRONG_STATE;
        case TP_OPT_TRANSPORT_TYPE:
            number() = 1;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_RCVBUF:
            return Checked(socket_.GetOption(SOL_SOCKET, SO_RCVBUF, number()));
        case TP_OPT_TRANSPORT_SNDBUF:
            return Checked(socket_.GetOption(SOL_SOCKET, SO_SNDBUF, number()));
        case TP_OPT_BIND_THREAD:
            *static_cast<CThreadId*>(argument) = handle >= 0 ? thread_->GetId() : CThreadId{};
            return RESULT_OK;
        case 1016:
            number() = 0;
            return RESULT_OK;
        default:
            logWarn("CTcpTransport::GetOption, unknown command=", option, " arg=", argument,
                    " this=", this);
            return RESULT_INVALID_ARGUMENT;
    }
}

int CTcpTransport::GetAddress(uint32_t option, CNetAddress& address) const {
    const bool ofPeer = option == TP_OPT_TRANSPORT_PEER_ADDR;
    // Port 0 means that no peer was set by option. One that was set hides the socket's own answer.
    if (ofPeer && peer_.GetPort() != 0) return address = peer_, RESULT_OK;

    sockaddr_in found{};
    const int answer = ofPeer ? socket_.GetRemoteAddr(found) : socket_.GetLocalAddr(found);
    const char* name = ofPeer ? "TP_OPT_TRANSPORT_PEER_ADDR" : "TP_OPT_TRANSPORT_LOCAL_ADDR";
    if (const int result = Checked(answer, LEVEL_WARN, "CTcpTransport::GetOption, (", name, ")"))
        return result;
    // An IPv6 address has no place in a CNetAddress; its port has.
    address.address = {};
    address.address.sin_family = AF_INET;
    // Both sides are in network byte order, so no htons.
    address.address.sin_port = found.sin_port;
    if (found.sin_family == AF_INET) address.address.sin_addr = found.sin_addr;
    return RESULT_OK;
}
