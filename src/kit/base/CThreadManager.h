#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "kit/base/CThreadWrapper.h"

/// The threads of the kits: the application's main thread, one network thread for all sockets, and
/// the task threads that modules create for long work.
class CThreadManager {
public:
    /// Starts the kits on first use. That call comes from the main thread.
    static CThreadManager* Instance();

    /// Ends every thread and deletes every singleton. Called on the main thread before the
    /// application ends; the next Instance() starts afresh.
    static void Shutdown();

    /// The thread of the kits that runs this, or none.
    static CThreadWrapper* GetCurrentThread();

    CThreadWrapper* GetMainThread() const { return mainThread_.get(); }
    CThreadWrapper* GetDefaultNetworkThread() const { return networkThread_.get(); }
    CSmartPointerT<CThreadWrapper> GetNetworkThread(CThreadId id) const;
    std::vector<CSmartPointerT<CThreadWrapper>> GetAllNetworkThreads() const;

    /// A thread with a message queue, and with timers if asked. Its user ends it with Destory.
    int CreateTaskThread(CSmartPointerT<CThreadWrapper>& thread, bool withTimers);

private:
    friend class CThreadWrapper;
    CThreadManager() = default;
    ~CThreadManager();
    int Initialize();
    int RegisterThread(CThreadWrapper* thread);
    int UnregisterThread(CThreadWrapper* thread);

    mutable std::mutex lock_;
    std::map<CThreadId, CSmartPointerT<CThreadWrapper>> threads_; // all but the main thread
    CSmartPointerT<CThreadWrapper> mainThread_;
    CSmartPointerT<CThreadWrapper> networkThread_;
};
