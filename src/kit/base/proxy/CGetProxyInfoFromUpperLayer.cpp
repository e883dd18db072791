#include "kit/base/proxy/CGetProxyInfoFromUpperLayer.h"

void CGetProxyInfoFromUpperLayer::SetProxies(const std::string& first, const std::string& second) {
    const std::scoped_lock lock(lock_);
    proxies_ = {first, second};
    next_ = 0;
}

ProxyAnswer CGetProxyInfoFromUpperLayer::GetProxyInfo(const std::string&, uint16_t,
                                                      CSmartPointerT<CHttpProxyInfo>& proxy) {
    const std::scoped_lock lock(lock_);
    // One proxy is offered again and again until it fails.
    for (; next_ < proxies_.size(); ++next_)
        if (!proxies_[next_].empty() && CProxyManager::Instance().CreateProxyInfo(
                                            proxies_[next_], static_cast<int>(next_) + 1, proxy))
            return ProxyAnswer::Given;
    return ProxyAnswer::None;
}

bool CGetProxyInfoFromUpperLayer::Rewind(const std::string&, uint16_t) {
    SetProxies({}, {});
    return true;
}
