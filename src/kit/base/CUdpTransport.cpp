/*
 * Sends and receives datagrams for one peer through a port that it reaches by pointer. SendData
 * passes packages to the port, and OnRecvData passes those that arrive to the sink. A hard send
 * error leads through a timer to OnClose. The lock guards port_ between Close_t and the option
 * calls, which may come from other threads.
 */
#include "kit/base/CUdpTransport.h"

#include <sys/ioctl.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

namespace {

// System calls for options answer 0 on success; anything else becomes a socket failure.
int result(int answer) { return answer == 0 ? RESULT_OK : RESULT_SOCKET_FAILED; }

} // namespace

int CUdpTransport::Close_t(int) {
    // Makes a second close harmless.
    if (!port_) return RESULT_OK;
    errorTimer_.Cancel();
    GiveLoadBack();
    CSmartPointerT<CUdpPort> port; // goes after the lock
    std::scoped_lock lock(lock_);
    // From here on, options answer RESULT_UDP_PORT_LOST and sends RESULT_NOT_AVAILABLE.
    std::swap(port, port_);
    port->RemoveTransport(peer_);
    return RESULT_OK;
}

int CUdpTransport::SendData(CDataPackage& package) {
    if (!port_) {
        logWarn("CUdpTransport::SendData, socket is invalid. this=", this);
        return RESULT_NOT_AVAILABLE;
    }
    if (port_->SendTo(peer_, package.FlattenPackage()) >= 0) return RESULT_OK;
    // The socket has no room at the moment. The transport stays open, and the caller may send the
    // package again.
    if (errno == EAGAIN) return RESULT_NO_ROOM;
    logWarn("CUdpTransport::SendData, SendVTo() failed! addr=", peer_.ToString(0), " errno=", errno,
            ",reason=", std::strerror(errno), " this=", this);
    // Closing waits for the timer, so the sink doesn't hear of the end from inside its own send
    // call. Further failures before it fires add nothing.
    if (!errorTimer_.IsScheduled()) errorTimer_.Schedule(this, 0us, 1);
    return RESULT_SOCKET_FAILED;
}

void CUdpTransport::OnTimer(CTimerWrapper*) { OnClose(GetHandle(), CLOSE_MASK); }

void CUdpTransport::OnRecvData(CDataPackage& package) {
    // Data that comes during a pause is dropped here, not kept for later.
    if (sink_ && !paused_) sink_->OnReceive(package, this);
}

int CUdpTransport::SetOption(uint32_t option, void* argument) {
    std::scoped_lock lock(lock_);
    if (!port_) return RESULT_UDP_PORT_LOST;
    if (!argument) return assertFailed("inArg", RESULT_INVALID_ARGUMENT);
    CIPCSap& socket = port_->GetSocket();
    // The option decides what the argument must point to: an int32_t for numbers, one byte for the
    // pause, a CBindThreadArg for the binding.
    const auto number = [argument] { return *static_cast<int32_t*>(argument); };
    switch (option) {
        case TP_OPT_TRANSPORT_RCVBUF:
            return result(socket.SetOption(SOL_SOCKET, SO_RCVBUF, number()));
        case TP_OPT_TRANSPORT_SNDBUF:
            return result(socket.SetOption(SOL_SOCKET, SO_SNDBUF, number()));
        case TP_OPT_TRANSPORT_TOS:
            return SetTos2Socket(socket, number());
        case TP_OPT_TRANSPORT_PAUSE:
            paused_ = *static_cast<uint8_t*>(argument);
            return RESULT_OK;
        case TP_OPT_BIND_THREAD:
            // Refused once a failed send has scheduled the closing.
            if (!errorTimer_.IsScheduled())
                return BindThread(*static_cast<CBindThreadArg*>(argument));
            logWarn("CUdpTransport::SetOption, TP_OPT_BIND_THREAD, invalid fd! this=", this);
            return RESULT_WRONG_STATE;
        default:
            logWarn("CUdpTransport::SetOption, unknow inCommand=", option, " this=", this);
            return RESULT_INVALID_ARGUMENT;
    }
}

int CUdpTransport::GetOption(uint32_t option, void* argument) {
    std::scoped_lock lock(lock_);
    if (!port_) return RESULT_UDP_PORT_LOST;
    if (!argument) return assertFailed("outArg", RESULT_INVALID_ARGUMENT);
    const CIPCSap& socket = port_->GetSocket();
    const auto number = [argument]() -> int32_t& { return *static_cast<int32_t*>(argument); };
    switch (option) {
        case TP_OPT_TRANSPORT_FIO_NREAD:
            // Asks the port's socket, so the answer isn't limited to data from this peer.
            return result(ioctl(socket.GetHandle(), FIONREAD, &number()));
        case TP_OPT_TRANSPORT_HANDLE:
            number() = socket.GetHandle();
            return RESULT_OK;
        case TP_OPT_TRANSPORT_LOCAL_ADDR:
            *static_cast<CNetAddress*>(argument) = port_->GetLocalAddr();
            return RESULT_OK;
        case TP_OPT_TRANSPORT_PEER_ADDR:
            *static_cast<CNetAddress*>(argument) = peer_;
            return RESULT_OK;
        // Having a port is all that counts as alive, and the check at the top has already seen to
        // that.
        case TP_OPT_TRANSPORT_SOCK_ALIVE:
            *static_cast<uint8_t*>(argument) = 1;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_TYPE:
            number() = 2;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_RCVBUF:
            return result(socket.GetOption(SOL_SOCKET, SO_RCVBUF, number()));
        case TP_OPT_TRANSPORT_SNDBUF:
            return result(socket.GetOption(SOL_SOCKET, SO_SNDBUF, number()));
        case TP_OPT_BIND_THREAD:
            *static_cast<CThreadId*>(argument) = thread_->GetId();
            return RESULT_OK;
        default:
            logWarn("CUdpTransport::GetOption,unknow inCommand=", option, " this=", this);
            return RESULT_INVALID_ARGUMENT;
    }
}
