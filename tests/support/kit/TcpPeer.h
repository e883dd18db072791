/*
 * Plain blocking sockets on the loopback address, to stand opposite the code under test. A TcpPeer
 * owns one end of a connection, made by connect() or by TcpServer::accept(). ClosedPort binds a
 * port without listening, and TcpServer inherits that and adds the listen(). A handle of -1 marks
 * one that was closed or moved away, which is why closing twice does no harm.
 */
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <utility>

inline sockaddr_in loopback(uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

/// The other end of a connection, by plain system calls that wait.
class TcpPeer {
public:
    explicit TcpPeer(int handle) : handle_(handle) {
        // A read gives up after ten seconds, so a silent other end fails a test instead of hanging
        // it.
        const timeval patience{10, 0};
        setsockopt(handle_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        const int atOnce = 1;
        // Small writes go out at once instead of waiting to be joined with later ones.
        setsockopt(handle_, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
    }
    TcpPeer(TcpPeer&& other) noexcept : handle_(std::exchange(other.handle_, -1)) {}
    // The argument is taken by value: after the swap it holds the old handle and closes it on
    // return.
    TcpPeer& operator=(TcpPeer other) noexcept {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~TcpPeer() { close(); }

    static TcpPeer connect(uint16_t port) {
        TcpPeer peer(socket(AF_INET, SOCK_STREAM, 0));
        const sockaddr_in address = loopback(port);
        EXPECT_EQ(
            ::connect(peer.handle_, reinterpret_cast<const sockaddr*>(&address), sizeof address),
            0);
        return peer;
    }

    void send(const std::string& bytes) {
        // MSG_NOSIGNAL turns a write to a closed connection into an error; otherwise SIGPIPE would
        // end the test program.
        EXPECT_EQ(::send(handle_, bytes.data(), bytes.size(), MSG_NOSIGNAL), bytes.size());
    }
    /// As much as the connection takes while nobody reads.
    size_t sendUntilFull(const std::string& bytes) {
        size_t sent = 0;
        // 200 ms without room count as full. MSG_DONTWAIT lets each call take just what fits,
        // where a blocking one would wait to place all the rest.
        for (pollfd ready{handle_, POLLOUT, 0}; sent < bytes.size() && poll(&ready, 1, 200) > 0;)
            sent += ::send(handle_, &bytes[sent], bytes.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
        return sent;
    }
    /// What comes until there are as many bytes, or the end.
    std::string receive(size_t count) {
        std::string bytes(count, '\0');
        size_t received = 0;
        while (received < count) {
            const ssize_t part = recv(handle_, &bytes[received], count - received, 0);
            // 0 is the end of the stream, and -1 an error or the timeout. Either way the caller
            // gets the shorter string.
            if (part <= 0) break;
            received += part;
        }
        bytes.resize(received);
        return bytes;
    }
    void close() {
        if (handle_ >= 0) ::close(std::exchange(handle_, -1));
    }
    /// Closes so that the other end sees a failure.
    void reset() {
        // Lingering for zero seconds makes close() drop unsent data and send a reset instead of an
        // orderly end.
        const linger atOnce{1, 0};
        setsockopt(handle_, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
        close();
    }
    int handle() const { return handle_; }

private:
    int handle_;
};

/// A port of the loopback address where nobody listens, and nobody else can begin to.
class ClosedPort {
public:
    ClosedPort() {
        socklen_t length = sizeof address_;
        auto* plain = reinterpret_cast<sockaddr*>(&address_);
        EXPECT_EQ(bind(handle_, plain, length), 0);
        // The bind asked for port 0, which lets the system choose; this reads the choice back for
        // port().
        EXPECT_EQ(getsockname(handle_, plain, &length), 0);
    }
    ClosedPort(const ClosedPort&) = delete;
    ~ClosedPort() { close(); }

    uint16_t port() const { return ntohs(address_.sin_port); }
    void close() {
        if (handle_ >= 0) ::close(std::exchange(handle_, -1));
    }

protected:
    int handle_ = socket(AF_INET, SOCK_STREAM, 0);

private:
    sockaddr_in address_ = loopback(0);
};

/// A server on the loopback address.
class TcpServer : private ClosedPort {
public:
    // The base class has already bound the port. Clients can connect before accept() is called, as
    // the system queues them.
    explicit TcpServer(int backlog = 128) { EXPECT_EQ(listen(handle_, backlog), 0); }

    using ClosedPort::close;
    using ClosedPort::port;
    TcpPeer accept() { return TcpPeer(::accept(handle_, nullptr, nullptr)); }
};
