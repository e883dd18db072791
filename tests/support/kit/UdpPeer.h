/*
 * Exchanges datagrams over a blocking socket on a loopback port that the system picks. receive()
 * notes who sent the datagram and send() answers that address, so something has to be received
 * before send() has a target; sendTo() names its own.
 */
#pragma once

#include <algorithm>
#include <string>

#include "kit/base/net/CNetAddress.h"
#include "support/kit/TcpPeer.h"

/// Somebody on this machine who gets and sends datagrams, by plain system calls that wait.
class UdpPeer {
public:
    UdpPeer() {
        socklen_t size = sizeof address_;
        bind(socket_, reinterpret_cast<sockaddr*>(&address_), size);
        // Replaces the port 0 of the bind by the chosen one, which address() hands out.
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address_), &size);
        const timeval patience{5, 0};
        setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    }
    ~UdpPeer() { close(socket_); }
    UdpPeer(const UdpPeer&) = delete;

    CNetAddress address() const { return {"127.0.0.1", ntohs(address_.sin_port)}; }
    int handle() const { return socket_; }

    bool hasMore() const {
        pollfd ready{socket_, POLLIN, 0};
        return poll(&ready, 1, 0) > 0;
    }

    /// The next datagram, or nothing when none comes for long.
    std::string receive() {
        // Larger than any UDP datagram over IPv4, so none is cut off.
        char buffer[65536];
        socklen_t size = sizeof sender_;
        const ssize_t got = recvfrom(socket_, buffer, sizeof buffer, 0,
                                     reinterpret_cast<sockaddr*>(&sender_), &size);
        // A timeout gives -1, which becomes an empty string, just like a datagram without content.
        return {buffer, static_cast<size_t>(std::max<ssize_t>(got, 0))};
    }

    /// To whoever was heard last.
    void send(std::string_view datagram) { sendTo(sender_, datagram); }
    void sendTo(const sockaddr_in& address, std::string_view datagram) {
        sendto(socket_, datagram.data(), datagram.size(), 0,
               reinterpret_cast<const sockaddr*>(&address), sizeof address);
    }

private:
    const int socket_ = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address_ = loopback(0);
    sockaddr_in sender_{};
};
