#include "kit/base/thread/CNetworkThreadManager.h"

#include "kit/base/core/CSingletonT.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

constexpr int multicastLoad = 2;

int threadNotFound(const char* operation, CThreadId thread) {
    logWarn("CNetworkThreadManager::", operation, ", network thread not found! threadid=0x",
            Hex{thread});
    return RESULT_NOT_FOUND;
}

} // namespace

CNetworkThreadManager& CNetworkThreadManager::Instance() {
    return CSingletonT<CNetworkThreadManager>::Instance();
}

CNetworkThreadManager::CNetworkThreadManager() {
    for (const auto& thread : CThreadManager::Instance()->GetAllNetworkThreads())
        threads_[thread->GetId()];
    logInfo("CNetworkThreadManager::CNetworkThreadManager, num=", threads_.size(), " this=", this);
}

CNetworkThreadManager::~CNetworkThreadManager() {
    logInfo("CNetworkThreadManager::~CNetworkThreadManager this=", this);
}

int CNetworkThreadManager::GetThreadLoad(CThreadId thread, int& count) const {
    const auto info = threads_.find(thread);
    if (info == threads_.end()) return threadNotFound("GetThreadLoad", thread);
    std::scoped_lock lock(lock_);
    count = info->second.load;
    return RESULT_OK;
}

int CNetworkThreadManager::IncreaseThreadLoad(CThreadId thread, int loadType,
                                              const std::string& multicastId) {
    const auto info = threads_.find(thread);
    if (info == threads_.end()) return threadNotFound("IncreaseThreadLoad", thread);
    std::scoped_lock lock(lock_);
    ++info->second.load;
    if (loadType != multicastLoad) return RESULT_OK;
    if (multicastId.empty()) return assertFailed("inMulticastId.length()", RESULT_FAILURE);
    ++multicasts_.try_emplace(multicastId, CThreadLoad{thread}).first->second.load;
    return RESULT_OK;
}

int CNetworkThreadManager::DecreaseThreadLoad(CThreadId thread, int loadType,
                                              const std::string& multicastId) {
    const auto info = threads_.find(thread);
    if (info == threads_.end()) return threadNotFound("DecreaseThreadLoad", thread);
    std::scoped_lock lock(lock_);
    --info->second.load;
    if (loadType != multicastLoad) return RESULT_OK;
    if (multicastId.empty()) return assertFailed("inMulticastId.length()", RESULT_FAILURE);

    const auto multicast = multicasts_.find(multicastId);
    if (multicast == multicasts_.end() || !pthread_equal(multicast->second.thread, thread)) {
        logError("CNetworkThreadManager::DecreaseThreadLoad, multicastid not found! multicastid=",
                 multicastId, " threadid=0x", Hex{thread});
        return RESULT_NOT_FOUND;
    }
    if (--multicast->second.load == 0) {
        logInfo("CNetworkThreadManager::DecreaseThreadLoad, now load is 0! multicastid=",
                multicastId, " threadid=0x", Hex{thread});
        multicasts_.erase(multicast);
    }
    return RESULT_OK;
}

std::span<uint8_t> CNetworkThreadManager::GetReceiveBuffer(CThreadId thread) {
    const auto info = threads_.find(thread);
    return info == threads_.end() ? std::span<uint8_t>() : info->second.buffer;
}
