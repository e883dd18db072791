#pragma once

#include <mutex>
#include <vector>

#include "kit/base/thread/CThreadWrapper.h"

/// The threads of the kits: the application's main thread, one network thread for all sockets, and
/// the task threads that modules create for long work.
class CThreadManager {
public:
    /// Starts the kits on first use, which makes the calling thread the main one. None when the
    /// system refuses.
    static CThreadManager* Instance();

    /// Ends every thread and deletes every singleton. Called on the main thread before the
    /// application ends; the next Instance() starts afresh.
    static void Shutdown();
    static bool IsRunning();

    /// The thread of the kits that runs this, or none.
    static CThreadWrapper* GetCurrentThread();

    CThreadWrapper* GetMainThread() const { return mainThread_.get(); }
    CThreadWrapper* GetDefaultNetworkThread() const { return networkThread_.get(); }
    CThreadWrapper* GetNetworkThread(CThreadId id) const;
    std::vector<CThreadWrapper*> GetAllNetworkThreads() const { return {networkThread_.get()}; }

    /// A thread for messages, and for timers if asked. Its user ends it with Destory.
    [[nodiscard]] int CreateTaskThread(CSmartPointerT<CThreadWrapper>& thread, bool withTimers);
    std::vector<CSmartPointerT<CThreadWrapper>> GetTaskThreads() const;

private:
    friend class CThreadWrapper;

    int Initialize();
    void EndThreads();
    CSmartPointerT<CThreadWrapper> LastTaskThread() const;
    static void UnregisterThread(CThreadWrapper* thread);

    CSmartPointerT<CThreadWrapper> mainThread_;
    CSmartPointerT<CThreadWrapper> networkThread_;
    mutable std::mutex lock_;
    std::vector<CSmartPointerT<CThreadWrapper>> taskThreads_;
};
