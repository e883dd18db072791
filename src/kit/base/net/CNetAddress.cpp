/*
 * Splits an address text into host and port and puts them together again. Set removes the scheme
 * and the path, finds the port and leaves the rest to SetHostAndPort, which does no look-up.
 */
#include "kit/base/net/CNetAddress.h"

#include <arpa/inet.h>

#include <charconv>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"

int CNetAddress::SetHostAndPort(const std::string& hostText, uint16_t port) {
    address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    host = hostText;
    return RESULT_OK;
}

int CNetAddress::Set(const std::string& text) {
    const size_t scheme = text.find("://");
    std::string name = scheme == std::string::npos ? text : text.substr(scheme + 3);
    // Without a slash, find answers npos, and min keeps the whole name.
    name.resize(std::min(name.find('/'), name.size()));

    uint16_t port = 0;
    if (const size_t colon = name.find(':'); colon != std::string::npos) {
        uint32_t number = 0;
        std::from_chars(&name[colon] + 1, name.data() + name.size(), number);
        port = static_cast<uint16_t>(number);
        name.resize(colon);
    } else if (text.find("http://") != std::string::npos) {
        port = 80;
    } else if (text.find("https://") != std::string::npos) {
        port = 443;
    } else {
        logWarn("CNetAddress::Set, unknow IpAddrAndPort=", name);
    }
    // A host of 255 characters still passes; on failure the object keeps its former address.
    if (name.size() >= 256)
        return assertFailed("(size_t)nAddrLen < sizeof(szBuf)", RESULT_WRONG_STATE);
    return SetHostAndPort(name, port);
}

std::string CNetAddress::ToString(uint16_t defaultPort) const {
    const std::string name = GetHostText();
    return GetPort() == defaultPort ? name : name + ':' + std::to_string(GetPort());
}

std::string CNetAddress::IpToString(in_addr_t address) {
    char text[INET_ADDRSTRLEN];
    return inet_ntop(AF_INET, &address, text, sizeof text);
}
