#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/base/core/CSingletonT.h"
#include "kit/base/core/IObserver.h"
#include "kit/base/proxy/CHttpProxyInfo.h"

enum class ProxyAnswer {
    Given = 0,
    None = 1,
    Later = 2, // the observers of the proxy manager are told
};

enum class AuthAnswer {
    Given = 1,
    Cancelled = 2,
    Interrupted = 3,
    NotPossible = 4,
    Later = 5, // the observer is told
};

/// Knows proxies and offers one after the other.
class IGetProxyInfo {
public:
    virtual ~IGetProxyInfo() = default;
    virtual ProxyAnswer GetProxyInfo(const std::string& host, uint16_t port,
                                     CSmartPointerT<CHttpProxyInfo>& proxy) = 0;
    /// Starts over; false when it has nothing to offer any more.
    virtual bool Rewind(const std::string& host, uint16_t port) = 0;
};

/// Asks the user who he is.
class IGetAuthInfo {
public:
    virtual ~IGetAuthInfo() = default;
    virtual AuthAnswer GetAuthInfo(const std::string& prompt, std::string& user,
                                   std::string& password, IObserver* observer) = 0;
    /// The question isn't to be answered any more.
    virtual void Interrupt(IObserver* observer) = 0;
};

/// Chooses the proxy that a connection goes through. Any thread may ask.
class CProxyManager : public IObserver {
public:
    static CProxyManager& Instance() { return CSingletonT<CProxyManager>::Instance(); }

    CProxyManager();

    /// Given without a proxy means a direct connection.
    ProxyAnswer GetProxyInfo(const std::string& host, uint16_t port,
                             CSmartPointerT<CHttpProxyInfo>& proxy);
    /// RESULT_ALREADY_EXISTS when another try may get a proxy.
    int OnProxyFailed(const std::string& host, uint16_t port);
    bool HasProxyInfo() const;

    /// Every further connection uses this proxy; null lets the getters choose again.
    void SetProxyInfo(CSmartPointerT<CHttpProxyInfo> proxy);

    /// For getters: the shared setting for this text, which is in use from now on.
    bool CreateProxyInfo(const std::string& text, int type, CSmartPointerT<CHttpProxyInfo>& proxy);

    int AddObserver(IObserver* observer);
    int RemoveObserver(IObserver* observer);
    /// A getter has the answer that it had promised.
    void OnObserve(const std::string& topic, int result, const std::string& text) override;

    /// Stores what the user says in the proxy's record.
    AuthAnswer GetAuthInfoFromDialog(std::string_view challenge, CHttpProxyInfo& proxy,
                                     IObserver* observer);
    IGetAuthInfo* GetAuthInfoGetter() const;

private:
    struct Getter {
        IGetProxyInfo* getter = nullptr;
        bool finished = true;
    };

    mutable std::recursive_mutex lock_;
    std::vector<Getter> getters_;
    std::vector<CSmartPointerT<CHttpProxyInfo>> settings_{nullptr}; // the first: no proxy
    std::optional<size_t> current_;
    CSmartPointerT<CHttpProxyInfo> fixed_;
    std::vector<IObserver*> observers_;
    IGetAuthInfo* authGetter_ = nullptr;
};
