#pragma once

#include <sys/socket.h>

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "kit/base/core/IObserver.h"
#include "kit/base/core/TimeValue.h"
#include "kit/base/net/CNetAddress.h"
#include "kit/base/thread/CThreadWrapper.h"

/// The addresses of a host, in the order in which to try them: IPv4 first, as networks may swallow
/// IPv6 in silence. Their ports are 0.
using HostAddresses = std::vector<sockaddr_storage>;

/// Looks hosts up on a thread of its own, one after the other, and knows each answer for a few
/// seconds, so that a burst of connections asks once.
class CDnsManager {
public:
    static CDnsManager& Instance();

    /// RESULT_OK with the addresses, or RESULT_PENDING: the observer is then told once, on the
    /// calling thread of the kits, with the topic "DnsManager" and 0 or an error, and asks again.
    [[nodiscard]] int AsyncResolve(HostAddresses& addresses, const std::string& host,
                                   IObserver* observer, bool bypassCache = false);
    /// Resolves the host text or, without one, takes the IPv4 address. Fails when both are missing.
    [[nodiscard]] int AsyncResolve(HostAddresses& addresses, const CNetAddress& remote,
                                   IObserver* observer);

    /// An observer that gives up isn't told.
    int RemoveObserver(IObserver* observer);

    /// Tests answer in the system's place; null gives it back. Answers 0 or an error.
    using LookUp = int (*)(const std::string& host, HostAddresses& addresses);
    static void setLookUp(LookUp lookUp);

private:
    struct CDnsRecord {
        HostAddresses addresses;
        CTimeValueWrapper time;
    };
    struct CObserverAndListener {
        IObserver* observer;
        CSmartPointerT<CThreadWrapper> listener;
        std::string host;
        uint64_t id; // tells it from a later registration of the same observer
    };

    const CDnsRecord* FindInCache_l(const std::string& host);
    int BeginResolve_l(const std::string& host);
    void TryAddObserver_l(IObserver* observer, const std::string& host);
    void Resolve(const std::string& host);
    void NotifyObserver(uint64_t id, int result);

    std::mutex lock_;
    std::map<std::string, CDnsRecord> cache_;
    std::vector<std::string> pending_;
    std::vector<CObserverAndListener> observers_;
    uint64_t lastId_ = 0;
    CSmartPointerT<CThreadWrapper> resolver_; // from the first look-up on
};
