#pragma once

#include <map>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "kit/base/thread/CThreadWrapper.h"

/// Counts the transports of each network thread and owns the memory that they receive into.
class CNetworkThreadManager {
public:
    static CNetworkThreadManager& Instance();

    CNetworkThreadManager();
    ~CNetworkThreadManager();

    int GetThreadLoad(CThreadId thread, int& count) const;

    /// Load type 2 counts the multicast id as well, which belongs to the first thread that has it.
    int IncreaseThreadLoad(CThreadId thread, int loadType, const std::string& multicastId);
    int DecreaseThreadLoad(CThreadId thread, int loadType, const std::string& multicastId);

    /// For one received piece at a time, on that thread.
    std::span<uint8_t> GetReceiveBuffer(CThreadId thread);

private:
    struct CThreadInfo {
        int load = 0;
        std::vector<uint8_t> buffer = std::vector<uint8_t>(131072);
    };
    struct CThreadLoad {
        CThreadId thread;
        int load = 0;
    };

    mutable std::mutex lock_; // guards the counts: the threads stay the same
    std::map<CThreadId, CThreadInfo> threads_;
    std::map<std::string, CThreadLoad> multicasts_;
};
