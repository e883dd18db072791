/*
 * Wraps the system's socket calls around one owned descriptor, with -1 for none. Opening first
 * closes what was held before, and a step that fails after socket() closes the new descriptor
 * again, so a failed Open leaves none behind.
 */
#include "kit/base/net/CIPCSap.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

int CIPCSap::Open(int family, int type, int protocol, bool reuseAddress) {
    Close();
    handle_ = socket(family, type | SOCK_CLOEXEC, protocol);
    const int on = 1;
    if (handle_ >= 0 && reuseAddress && family != AF_UNIX &&
        setsockopt(handle_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) != 0)
        Close();
    return handle_ >= 0 ? 0 : -1;
}

int CIPCSap::EnableNonBlocking() {
    const int flags = fcntl(handle_, F_GETFL);
    return flags < 0 ? -1 : fcntl(handle_, F_SETFL, flags | O_NONBLOCK);
}

int CIPCSap::Close() {
    if (handle_ < 0) return 0;
    // Both kinds of Open come here after a failed setsockopt or bind, and their callers read errno
    // afterwards.
    const int error = errno;
    // Release sets handle_ to -1 before close() runs, so a failed close isn't repeated on a number
    // that may belong to another socket by then.
    const int result = close(Release());
    if (result == 0) errno = error; // what made the caller close
    return result;
}

int CIPCSap::SetOption(int level, int name, int value) {
    return setsockopt(handle_, level, name, &value, sizeof value);
}

int CIPCSap::GetOption(int level, int name, int& value) const {
    socklen_t length = sizeof value;
    return getsockopt(handle_, level, name, &value, &length);
}

// The system cuts an IPv6 address to this size; its family and port still fit.
int CIPCSap::GetRemoteAddr(sockaddr_in& address) const {
    socklen_t length = sizeof address;
    return getpeername(handle_, reinterpret_cast<sockaddr*>(&address), &length);
}

int CIPCSap::GetLocalAddr(sockaddr_in& address) const {
    socklen_t length = sizeof address;
    return getsockname(handle_, reinterpret_cast<sockaddr*>(&address), &length);
}

int CUdpSocket::Open(const sockaddr_in& local) {
    if (CIPCSap::Open(AF_INET, SOCK_DGRAM, 0) != 0) return -1;
    if (bind(handle_, reinterpret_cast<const sockaddr*>(&local), sizeof local) == 0) return 0;
    Close();
    return -1;
}
