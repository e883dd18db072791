#pragma once

#include <netinet/in.h>

#include <cstdint>
#include <string>

/// An IPv4 socket address with the host text that it was made from.
class CNetAddress {
public:
    CNetAddress() { SetHostAndPort({}, 0); }
    CNetAddress(const std::string& host, uint16_t port) { SetHostAndPort(host, port); }

    /// Takes "scheme://host:port/path", of which only the host is needed.
    int Set(const std::string& text);
    /// The IPv4 address is 0 until the host was resolved.
    int SetHostAndPort(const std::string& host, uint16_t port);

    /// The dotted address when there is no text.
    std::string GetHostText() const {
        return host.empty() ? IpToString(address.sin_addr.s_addr) : host;
    }
    uint16_t GetPort() const { return ntohs(address.sin_port); }

    /// The host text, or the dotted address without one, with the port unless it is the default.
    std::string ToString(uint16_t defaultPort = 80) const;
    static std::string IpToString(in_addr_t address);

    sockaddr_in address; // as the system's calls take it
    std::string host;
};
