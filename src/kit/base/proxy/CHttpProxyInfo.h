#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

#include "kit/base/core/CReferenceControlT.h"

/// A proxy, and who we are there. The address is fixed once the object is shared; the credentials
/// may be read and set from any thread.
class CHttpProxyInfo : public CReferenceControlT<> {
public:
    struct Credentials {
        std::string user;
        std::string password;
        std::string scheme; // the last that was answered, when it may be answered unasked
    };

    int Set(std::string_view host, uint16_t port, int type);
    int Set(std::string_view hostAndPort, int type);

    const std::string& GetHost() const { return host_; }
    uint16_t GetPort() const { return port_; }
    int GetType() const { return type_; } // 1 and 2: HTTP, 3: SOCKS 4, above: SOCKS 5
    bool IsSocks() const { return type_ >= 3; }

    Credentials GetCredentials() const;
    void SetUser(std::string_view user, std::string_view password);
    void SetScheme(std::string_view scheme);

    bool operator==(const CHttpProxyInfo& other) const {
        return host_ == other.host_ && port_ == other.port_;
    }

private:
    std::string host_;
    uint16_t port_ = 0;
    int type_ = 1;

    mutable std::mutex lock_;
    Credentials credentials_;
};
