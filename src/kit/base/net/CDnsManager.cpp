/*
 * Resolves host names on one thread of its own and keeps the answers for a short time.
 * AsyncResolve answers at once for numeric addresses and cached names; otherwise it posts Resolve
 * to that thread and notes the observer. Resolve stores the answer and posts NotifyObserver to the
 * thread each waiting observer asked from. The cache, the pending hosts and the observers are
 * shared between these threads under lock_, which the look-up itself doesn't hold.
 */
#include "kit/base/net/CDnsManager.h"

#include <netdb.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "kit/base/core/CSingletonT.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

// Observers are told a result but no addresses. They can fetch them with another AsyncResolve,
// which finds the record while it is no older than this.
constexpr auto recordLife = 3s;

int askSystem(const std::string& host, HostAddresses& addresses, int flags) {
    addrinfo hints{}, *found = nullptr;
    hints.ai_socktype = SOCK_STREAM; // or each address comes once for every kind of socket
    hints.ai_flags = flags;
    // With AI_NUMERICHOST this only parses the text and asks no name server.
    const int result = getaddrinfo(host.c_str(), nullptr, &hints, &found);
    if (result != 0) return result;
    for (const addrinfo* each = found; each; each = each->ai_next)
        if (each->ai_family == AF_INET || each->ai_family == AF_INET6)
            std::memcpy(&addresses.emplace_back(), each->ai_addr, each->ai_addrlen);
    freeaddrinfo(found);
    return 0;
}

int lookUpHost(const std::string& host, HostAddresses& addresses) {
    return askSystem(host, addresses, 0);
}

// Atomic, because setLookUp may change it while the resolver thread reads it.
std::atomic<CDnsManager::LookUp> currentLookUp{lookUpHost};

// The threads are waited for when the kits end: don't begin what may take long.
bool isShuttingDown() { return CThreadManager::Instance()->GetMainThread()->IsStopped(); }

} // namespace

CDnsManager& CDnsManager::Instance() { return CSingletonT<CDnsManager>::Instance(); }

void CDnsManager::setLookUp(LookUp lookUp) { currentLookUp = lookUp ? lookUp : lookUpHost; }

int CDnsManager::AsyncResolve(HostAddresses& addresses, const std::string& host,
                              IObserver* observer, bool bypassCache) {
    addresses.clear();
    if (askSystem(host, addresses, AI_NUMERICHOST) == 0) return RESULT_OK;

    std::scoped_lock lock(lock_);
    const CDnsRecord* record = bypassCache ? nullptr : FindInCache_l(host);
    if (record) return addresses = record->addresses, RESULT_OK;
    // Only who has to wait needs an observer, and a thread whose queue can bring the answer.
    if (!observer) return assertFailed("inObserver", RESULT_INVALID_ARGUMENT);
    if (!CThreadManager::GetCurrentThread()) return assertFailed("inListener", RESULT_NO_MSG_QUEUE);
    // The observer is added after the look-up is posted, so a failed start leaves none behind. No
    // answer can slip in between, since Resolve needs the lock held here.
    if (BeginResolve_l(host) != RESULT_OK) return RESULT_FAILURE;
    TryAddObserver_l(observer, host);
    return RESULT_PENDING;
}

int CDnsManager::AsyncResolve(HostAddresses& addresses, const CNetAddress& remote,
                              IObserver* observer) {
    if (!remote.host.empty()) return AsyncResolve(addresses, remote.host, observer);
    // The system takes the address 0 for its own.
    if (remote.address.sin_addr.s_addr == 0) return RESULT_INVALID_ARGUMENT;
    addresses.assign(1, {});
    std::memcpy(&addresses[0], &remote.address, sizeof remote.address);
    return RESULT_OK;
}

// The caller holds lock_, and the returned pointer is good only until the cache changes or the
// lock is released. Each search also removes the expired records of other hosts.
const CDnsManager::CDnsRecord* CDnsManager::FindInCache_l(const std::string& host) {
    const CTimeValueWrapper now = steadyNow();
    std::erase_if(cache_,
                  [now](const auto& entry) { return now - entry.second.time > recordLife; });
    const auto record = cache_.find(host);
    return record == cache_.end() ? nullptr : &record->second;
}

int CDnsManager::BeginResolve_l(const std::string& host) {
    // The look-up under way serves this request too.
    if (std::ranges::find(pending_, host) != pending_.end()) return RESULT_OK;
    if (!resolver_) {
        const int result = CThreadManager::Instance()->CreateTaskThread(resolver_, false);
        if (result != RESULT_OK) {
            logError("CDnsManager::SpawnDnsThread_l, create DNS thread failed!");
            return result;
        }
    }
    const int result = resolver_->GetMsgQueue()->Post([this, host] { Resolve(host); });
    // Noted only when the post succeeded, or later requests would wait for a look-up that never
    // runs. Resolve can't erase the entry before it is made, because the lock is held.
    if (result == RESULT_OK) pending_.push_back(host);
    return result;
}

void CDnsManager::TryAddObserver_l(IObserver* observer, const std::string& host) {
    CThreadWrapper* listener = CThreadManager::GetCurrentThread();
    if (std::ranges::find(observers_, observer, &CObserverAndListener::observer) !=
        observers_.end()) {
        logWarn("CDnsManager::TryAddObserver_l, observer already exist. Observer=", observer,
                " ThreadListener=", listener);
        return;
    }
    // The id tells this registration from a later one by the same observer.
    observers_.push_back({observer, listener, host, ++lastId_});
}

int CDnsManager::RemoveObserver(IObserver* observer) {
    std::scoped_lock lock(lock_);
    // A notification that is posted but hasn't run yet won't find its id any more and tells
    // nobody.
    return std::erase_if(observers_, [=](const auto& each) { return each.observer == observer; })
               ? RESULT_OK
               : RESULT_NOT_FOUND;
}

void CDnsManager::Resolve(const std::string& host) {
    if (isShuttingDown()) return;
    HostAddresses addresses;
    // Runs without the lock, so that a slow name server doesn't hold up callers who find their
    // host in the cache.
    const int result = currentLookUp.load()(host, addresses);
    if (result != 0)
        logError("CDnsManager::DoGetHostByName_l, getaddrinfo() failed. host=", host,
                 " err=", result);

    // Puts IPv4 addresses first and keeps the system's order within both groups.
    std::ranges::stable_partition(
        addresses, [](auto family) { return family == AF_INET; }, &sockaddr_storage::ss_family);

    std::scoped_lock lock(lock_);
    std::erase(pending_, host);
    // A failure isn't cached, so the next request asks again.
    if (result == 0) cache_[host] = {std::move(addresses), steadyNow()};
    for (const auto& observer : observers_)
        if (observer.host == host)
            observer.listener->GetMsgQueue()->Post(
                [this, id = observer.id, result] { NotifyObserver(id, result); });
}

void CDnsManager::NotifyObserver(uint64_t id, int result) {
    std::unique_lock lock(lock_);
    const auto found = std::ranges::find(observers_, id, &CObserverAndListener::id);
    if (found == observers_.end()) return;
    const CObserverAndListener told = std::move(*found);
    // Erased before the call, so that the observer is told once and may register again from within
    // it.
    observers_.erase(found);
    // The observer may call AsyncResolve or RemoveObserver in OnObserve, and both take this lock.
    lock.unlock();
    told.observer->OnObserve("DnsManager", result, told.host);
}
