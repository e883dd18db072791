#include "kit/base/net/CUdpTransport.h"

#include <sys/ioctl.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

int CUdpTransport::Close_t(int) {
    if (!port_) return RESULT_OK;
    LeaveThread();
    CSmartPointerT<CUdpPort> port; // goes after the lock
    std::scoped_lock lock(lock_);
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
    if (errno == EAGAIN) return RESULT_NO_ROOM;
    logWarn("CUdpTransport::SendData, SendVTo() failed! addr=", peer_.ToString(0), " errno=", errno,
            ",reason=", std::strerror(errno), " this=", this);
    CloseSoon();
    return RESULT_SOCKET_FAILED;
}

void CUdpTransport::OnRecvData(CDataPackage& package) {
    if (sink_ && !paused_) sink_->OnReceive(package, this);
}

int CUdpTransport::SetOption(uint32_t option, void* argument) {
    std::scoped_lock lock(lock_);
    if (!port_) return RESULT_UDP_PORT_LOST;
    if (!argument) return assertFailed("inArg", RESULT_INVALID_ARGUMENT);
    CIPCSap& socket = port_->GetSocket();
    const auto number = [argument] { return *static_cast<int32_t*>(argument); };
    switch (option) {
        case TP_OPT_TRANSPORT_RCVBUF:
            return Checked(socket.SetOption(SOL_SOCKET, SO_RCVBUF, number()), LEVEL_ERROR,
                           "CUdpTransport::SetOption, SetOption(SO_RCVBUF)");
        case TP_OPT_TRANSPORT_SNDBUF:
            return Checked(socket.SetOption(SOL_SOCKET, SO_SNDBUF, number()), LEVEL_ERROR,
                           "CUdpTransport::SetOption, SetOption(SO_SNDBUF)");
        case TP_OPT_TRANSPORT_TOS:
            return SetTos2Socket(socket, number());
        case TP_OPT_TRANSPORT_PAUSE:
            paused_ = *static_cast<uint8_t*>(argument);
            return RESULT_OK;
        case TP_OPT_BIND_THREAD:
            return BindThread(*static_cast<CBindThreadArg*>(argument), "CUdpTransport");
        default:
            logWarn("CUdpTransport::SetOption, unknow inCommand=", option, " inArg=", argument,
                    " this=", this);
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
            return Checked(ioctl(socket.GetHandle(), FIONREAD, &number()), LEVEL_WARN,
                           "CUdpTransport::GetOption, (TP_OPT_TRANSPORT_FIO_NREAD)");
        case TP_OPT_TRANSPORT_HANDLE:
            number() = socket.GetHandle();
            return RESULT_OK;
        case TP_OPT_TRANSPORT_LOCAL_ADDR:
            *static_cast<CNetAddress*>(argument) = port_->GetLocalAddr();
            return RESULT_OK;
        case TP_OPT_TRANSPORT_PEER_ADDR:
            *static_cast<CNetAddress*>(argument) = peer_;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_SOCK_ALIVE:
            *static_cast<uint8_t*>(argument) = 1;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_TYPE:
            number() = 2;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_RCVBUF:
            return Checked(socket.GetOption(SOL_SOCKET, SO_RCVBUF, number()), LEVEL_ERROR,
                           "CUdpTransport::GetOption, GetOption(SO_RCVBUF)");
        case TP_OPT_TRANSPORT_SNDBUF:
            return Checked(socket.GetOption(SOL_SOCKET, SO_SNDBUF, number()), LEVEL_ERROR,
                           "CUdpTransport::GetOption, GetOption(SO_SNDBUF)");
        case TP_OPT_BIND_THREAD:
            *static_cast<CThreadId*>(argument) = thread_->GetId();
            return RESULT_OK;
        default:
            logWarn("CUdpTransport::GetOption,unknow inCommand=", option, " outArg=", argument,
                    " this=", this);
            return RESULT_INVALID_ARGUMENT;
    }
}
