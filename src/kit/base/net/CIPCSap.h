#pragma once

#include <netinet/in.h>

#include <utility>

/// Owns a socket. Failures answer -1 and leave the system's error number.
class CIPCSap {
public:
    CIPCSap() = default;
    explicit CIPCSap(int handle) : handle_(handle) {}
    CIPCSap(CIPCSap&& other) noexcept : handle_(other.Release()) {}
    ~CIPCSap() { Close(); }

    [[nodiscard]] int Open(int family, int type, int protocol, bool reuseAddress = false);
    int EnableNonBlocking();
    int Close();
    /// Forgets the socket without closing it.
    int Release() { return std::exchange(handle_, -1); }

    int GetHandle() const { return handle_; }
    int SetOption(int level, int name, int value);
    int GetOption(int level, int name, int& value) const;
    int GetRemoteAddr(sockaddr_in& address) const;
    int GetLocalAddr(sockaddr_in& address) const;

protected:
    int handle_ = -1;
};

class CUdpSocket : public CIPCSap {
public:
    /// An IPv4 socket for datagrams, bound to the address.
    [[nodiscard]] int Open(const sockaddr_in& local);
};
