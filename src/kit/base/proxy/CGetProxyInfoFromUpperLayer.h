#pragma once

#include <array>

#include "kit/base/proxy/CProxyManager.h"

/// The two proxies that the application may name. It names none.
class CGetProxyInfoFromUpperLayer : public IGetProxyInfo {
public:
    /// "host" or "host:port".
    void SetProxies(const std::string& first, const std::string& second);

    ProxyAnswer GetProxyInfo(const std::string& host, uint16_t port,
                             CSmartPointerT<CHttpProxyInfo>& proxy) override;
    bool Rewind(const std::string& host, uint16_t port) override;

private:
    std::mutex lock_;
    std::array<std::string, 2> proxies_; // of type 1 and 2
    size_t next_ = 0;
};
