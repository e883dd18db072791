#include "kit/base/proxy/CProxyManager.h"

#include <algorithm>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/proxy/CGetAuthInfoByUpperLayer.h"
#include "kit/base/proxy/CGetProxyInfoFromUpperLayer.h"
#include "kit/base/proxy/IAuthenticator.h"

namespace {

// What the server calls the place that it guards.
std::string_view realmOf(std::string_view challenge) {
    constexpr std::string_view name = "realm=";
    const auto found = challenge.find(name);
    if (found == challenge.npos) return {};
    auto realm = challenge.substr(found + name.size());
    if (realm.starts_with('"')) realm.remove_prefix(1);
    const auto quote = realm.find('"');
    return realm.substr(0, quote != realm.npos ? quote : realm.find(' '));
}

} // namespace

CProxyManager::CProxyManager()
    : getters_{{&CSingletonT<CGetProxyInfoFromUpperLayer>::Instance(), false}} {}

ProxyAnswer CProxyManager::GetProxyInfo(const std::string& host, uint16_t port,
                                        CSmartPointerT<CHttpProxyInfo>& proxy) {
    logInfo("CProxyManager::GetProxyInfo,inHost=", host, ", inPort=", port);
    const std::scoped_lock lock(lock_);
    if (fixed_) {
        logInfo("CProxyManager::GetProxyInfo, ip=", fixed_->GetHost(), ", port=", fixed_->GetPort(),
                " this=", this);
        proxy = fixed_;
        return ProxyAnswer::Given;
    }
    for (auto& [getter, finished] : getters_) {
        if (finished) continue;
        const auto answer = getter->GetProxyInfo(host, port, proxy);
        if (answer != ProxyAnswer::None) return answer;
        finished = true;
    }
    if (!current_) return ProxyAnswer::None;
    proxy = settings_[*current_];
    return ProxyAnswer::Given;
}

int CProxyManager::OnProxyFailed(const std::string& host, uint16_t port) {
    const std::scoped_lock lock(lock_);
    current_.reset();
    for (auto& slot : getters_) {
        CSmartPointerT<CHttpProxyInfo> next;
        if (slot.finished) continue;
        if (GetProxyInfo(host, port, next) != ProxyAnswer::None) return RESULT_ALREADY_EXISTS;
        slot.finished = true;
    }
    for (auto& slot : getters_) slot.finished = !slot.getter->Rewind(host, port);
    return RESULT_OK;
}

bool CProxyManager::HasProxyInfo() const {
    const std::scoped_lock lock(lock_);
    return fixed_ || !getters_.empty();
}

void CProxyManager::SetProxyInfo(CSmartPointerT<CHttpProxyInfo> proxy) {
    const std::scoped_lock lock(lock_);
    fixed_ = std::move(proxy);
}

bool CProxyManager::CreateProxyInfo(const std::string& text, int type,
                                    CSmartPointerT<CHttpProxyInfo>& proxy) {
    const std::scoped_lock lock(lock_);
    proxy = nullptr;
    if (text.empty()) return true;

    const auto made = makeCounted<CHttpProxyInfo>();
    if (made->Set(text, type) != RESULT_OK) {
        logError("CProxyManager::CreateProxyInfo, Init() failed!");
        return false;
    }
    const auto same = std::find_if(settings_.begin() + 1, settings_.end(),
                                   [&](const auto& known) { return *known == *made; });
    current_ = same - settings_.begin();
    if (same == settings_.end()) settings_.push_back(made);
    proxy = settings_[*current_];
    return true;
}

int CProxyManager::AddObserver(IObserver* observer) {
    if (!observer) return assertFailed("inObserver", RESULT_INVALID_ARGUMENT);
    const std::scoped_lock lock(lock_);
    if (std::find(observers_.begin(), observers_.end(), observer) != observers_.end())
        return RESULT_ALREADY_EXISTS;
    observers_.push_back(observer);
    return RESULT_OK;
}

int CProxyManager::RemoveObserver(IObserver* observer) {
    if (!observer) return assertFailed("inObserver", RESULT_INVALID_ARGUMENT);
    const std::scoped_lock lock(lock_);
    return std::erase(observers_, observer) > 0 ? RESULT_OK : RESULT_NOT_FOUND;
}

void CProxyManager::OnObserve(const std::string&, int result, const std::string& text) {
    std::vector<IObserver*> waiting;
    {
        const std::scoped_lock lock(lock_);
        waiting = observers_;
    }
    for (auto* observer : waiting)
        if (RemoveObserver(observer) == RESULT_OK)
            observer->OnObserve("HttpProxyManager", result, text);
}

AuthAnswer CProxyManager::GetAuthInfoFromDialog(std::string_view challenge, CHttpProxyInfo& proxy,
                                                IObserver* observer) {
    const auto scheme = GetChallengeScheme(challenge);
    if (!equalWithoutCase(scheme, "Basic") && !equalWithoutCase(scheme, "Digest"))
        return AuthAnswer::NotPossible;

    const auto prompt = proxy.GetHost() + ":" + std::to_string(proxy.GetPort()) + "\n" +
                        std::string(realmOf(challenge));
    IGetAuthInfo* getter = nullptr;
    {
        const std::scoped_lock lock(lock_);
        if (!authGetter_) authGetter_ = &CSingletonT<CGetAuthInfoByUpperLayer>::Instance();
        getter = authGetter_;
    }
    std::string user, password;
    const auto answer = getter->GetAuthInfo(prompt, user, password, observer);
    if (answer == AuthAnswer::Interrupted)
        logWarn("CProxyManager::GetAuthInfoFromDialog, user interepted the dialog.");
    if (answer == AuthAnswer::Cancelled)
        logWarn("CProxyManager::GetAuthInfoFromDialog, user canneled the dialog.");
    if (answer == AuthAnswer::Given) {
        logInfo("CProxyManager::GetAuthInfoFromDialog, user inputted the name and password.");
        proxy.SetUser(user, password);
    }
    return answer;
}

IGetAuthInfo* CProxyManager::GetAuthInfoGetter() const {
    const std::scoped_lock lock(lock_);
    return authGetter_;
}
