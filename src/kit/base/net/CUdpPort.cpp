#include "kit/base/net/CUdpPort.h"

#include <sys/socket.h>

#include <cerrno>
#include <cstring>

#include "kit/base/net/CUdpPortManager.h"
#include "kit/base/net/CUdpTransport.h"
#include "kit/base/thread/CACEReactor.h"
#include "kit/base/thread/CNetworkThreadManager.h"

namespace {

const sockaddr* plain(const sockaddr_in& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}

} // namespace

CUdpPort::CUdpPort(CThreadWrapper* thread)
    : thread_(thread),
      receiveBuffer_(CNetworkThreadManager::Instance().GetReceiveBuffer(thread->GetId())) {
    logInfo("CUdpPort::CUdpPort this=", this);
}

CUdpPort::~CUdpPort() {
    logInfo("CUdpPort::~CUdpPort this=", this);
    if (GetHandle() < 0) return;
    thread_->GetReactor()->RemoveHandler(this, ALL_EVENTS_MASK);
    CUdpPortManager::Instance().RemovePort(local_);
}

int CUdpPort::Open(const CNetAddress* local, const CNetAddress& peer) {
    // Connected to its peer, a port hears when nobody is there.
    connected_ = !local;
    const CNetAddress wanted = local ? *local : CNetAddress();
    if (const char* failed = OpenSocket(wanted, connected_ ? &peer : nullptr)) {
        logError("CUdpPort::Open, ", failed, " failed! addr=", wanted.ToString(0), " err=", errno,
                 " this=", this);
        socket_.Close();
        return RESULT_SOCKET_FAILED;
    }
    socket_.SetOption(SOL_SOCKET, SO_SNDBUF, 262144);
    socket_.SetOption(SOL_SOCKET, SO_RCVBUF, 262144);
    logInfo("CUdpPort::Open, fd=", GetHandle(), " ip=", local_.ToString(0), " this=", this);
    return thread_->GetReactor()->RegisterHandler(this, READ_MASK);
}

const char* CUdpPort::OpenSocket(const CNetAddress& local, const CNetAddress* peer) {
    if (socket_.Open(local.address) != 0 || socket_.EnableNonBlocking() != 0) return "socket Open";
    if (peer && connect(GetHandle(), plain(peer->address), sizeof peer->address) != 0)
        return "socket connect";
    return socket_.GetLocalAddr(local_.address) != 0 ? "GetLocalAddr" : nullptr;
}

int CUdpPort::Connect(const CNetAddress& peer, CSmartPointerT<ITransport>& transport) {
    if (transports_.contains(peerOf(peer.address))) {
        logWarn("CUdpPort::Connect, transport found! this=", this);
        return RESULT_ALREADY_EXISTS;
    }
    if (!transports_.empty() && ReleasePeer() != 0) return RESULT_SOCKET_FAILED;
    const auto created = makeCounted<CUdpTransport>(thread_.get(), this, peer);
    transports_[peerOf(peer.address)] = created.get();
    transport = created;
    logInfo("CUdpPort::Connect, connect() successful. localip=", local_.ToString(0),
            " peerip=", peer.ToString(0), " fd=", GetHandle(), " this=", this);
    return RESULT_OK;
}

// The system gives the port number away with the peer, so it is taken again.
int CUdpPort::ReleasePeer() {
    if (!connected_) return 0;
    const sockaddr nobody{AF_UNSPEC, {}};
    if (connect(GetHandle(), &nobody, sizeof nobody) != 0) return -1;
    connected_ = false;
    return bind(GetHandle(), plain(local_.address), sizeof local_.address);
}

ssize_t CUdpPort::SendTo(const CNetAddress& peer, const std::string& datagram) {
    if (connected_) return send(GetHandle(), datagram.data(), datagram.size(), MSG_NOSIGNAL);
    return sendto(GetHandle(), datagram.data(), datagram.size(), MSG_NOSIGNAL, plain(peer.address),
                  sizeof peer.address);
}

void CUdpPort::RemoveTransport(const CNetAddress& peer) { transports_.erase(peerOf(peer.address)); }

int CUdpPort::OnInput(int handle) {
    const CSmartPointerT<CUdpPort> self(this); // its last transport may close meanwhile
    sockaddr_in source{};
    // Other sockets wait too: the rest comes with the next call.
    for (int left = 256; left > 0 && (onStranger || !transports_.empty()); --left) {
        socklen_t length = sizeof source;
        const ssize_t count = recvfrom(handle, receiveBuffer_.data(), receiveBuffer_.size(), 0,
                                       reinterpret_cast<sockaddr*>(&source), &length);
        const int error = errno;
        if (count > 0 && onStranger && !transports_.contains(peerOf(source))) {
            CNetAddress peer;
            peer.address = source;
            onStranger(peer, receiveBuffer_.first(count));
        }
        const auto found = transports_.find(peerOf(source));
        CUdpTransport* transport = found == transports_.end() ? nullptr : found->second;
        if (count < 0) {
            if (error == EAGAIN) break;
            logWarn("CUdpPort::OnInput, RecvFrom() failed! err=", error,
                    ", reason=", std::strerror(error), " this=", this);
            if (transport) transport->OnClose(handle, READ_MASK);
            break;
        }
        CDataPackage package = CDataPackage::View(receiveBuffer_.data(), count);
        if (transport) transport->OnRecvData(package);
    }
    return 0;
}

int CUdpPort::OnClose(int handle, uint32_t mask) {
    logInfo("CUdpPort::OnClose, fd=", handle, " inMask=", mask, " this=", this);
    const CSmartPointerT<CUdpPort> self(this);
    while (!transports_.empty()) transports_.begin()->second->OnClose(handle, mask);
    return 0;
}
