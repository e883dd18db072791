#include "kit/base/proxy/CHttpProxyInfo.h"

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"

int CHttpProxyInfo::Set(std::string_view host, uint16_t port, int type) {
    host = trimBlanks(host);
    if (host.empty()) return RESULT_INVALID_ARGUMENT;
    host_ = host;
    type_ = type;
    port_ = port != 0 ? port : IsSocks() ? 1080 : 80;
    SetScheme({});
    return RESULT_OK;
}

int CHttpProxyInfo::Set(std::string_view hostAndPort, int type) {
    const auto colon = hostAndPort.find(':');
    if (colon == hostAndPort.npos) return Set(hostAndPort, 0, type);
    const std::string port(hostAndPort.substr(colon + 1));
    return Set(hostAndPort.substr(0, colon), static_cast<uint16_t>(leadingUnsigned(port)), type);
}

CHttpProxyInfo::Credentials CHttpProxyInfo::GetCredentials() const {
    const std::scoped_lock lock(lock_);
    return credentials_;
}

void CHttpProxyInfo::SetUser(std::string_view user, std::string_view password) {
    const std::scoped_lock lock(lock_);
    credentials_.user = user;
    credentials_.password = password;
}

void CHttpProxyInfo::SetScheme(std::string_view scheme) {
    const std::scoped_lock lock(lock_);
    credentials_.scheme = scheme;
}
