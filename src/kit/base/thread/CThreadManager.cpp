#include "kit/base/thread/CThreadManager.h"

#include <atomic>
#include <cstdlib>

#include "kit/base/core/CSingletonT.h"
#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/CMsgQueueBase.h"
#include "kit/base/thread/CReactorThread.h"
#include "kit/base/thread/CTaskWrapper.h"

namespace {

std::mutex instanceLock;
std::atomic<CThreadManager*> instance{nullptr};

} // namespace

CThreadManager* CThreadManager::Instance() {
    if (CThreadManager* existing = instance) return existing;
    std::scoped_lock lock(instanceLock);
    if (instance) return instance;

    auto manager = std::make_unique<CThreadManager>();
    if (manager->Initialize() != RESULT_OK) return nullptr;
    static const int registered = std::atexit([] {
        logInfo("program exit, clear resource");
        Shutdown();
    });
    if (registered != 0) logError("CThreadManager::Instance, atexit() failed. err=", registered);
    return instance = manager.release();
}

bool CThreadManager::IsRunning() { return instance; }

int CThreadManager::Initialize() {
    ResetTickCountBase();
    mainThread_ = new CTaskWrapper(ThreadType::Main);
    networkThread_ = new CReactorThread;
    mainThread_->Create();
    if (const int result = networkThread_->Create()) {
        mainThread_->End();
        return result;
    }
    logInfo("CThreadManager::CreateNetworkThreadPool, default network threadid =0x",
            Hex{networkThread_->GetId()});
    return RESULT_OK;
}

void CThreadManager::Shutdown() {
    CThreadManager* manager = instance;
    if (!manager) return;
    if (!manager->mainThread_->IsCurrent()) {
        // The threads can't be waited for from one of them: they go with the process.
        assertFailed("IsThreadEqual(m_mainThread->GetId(), GetCurrentThreadId())",
                     RESULT_WRONG_STATE);
        return;
    }
    logInfo("begin shut down");
    manager->EndThreads();
    logInfo("begin shut down 1");
    CCleanBase::CleanAll();
    logInfo("begin shut down 2");
    manager->mainThread_->End();
    instance = nullptr;
    delete manager;
    logInfo("begin shut down end");
}

// The main thread is the first that takes no more: nobody may wait for an answer from it while it
// waits for the others.
void CThreadManager::EndThreads() {
    mainThread_->Stop(0);
    mainThread_->msgs_->DestroyPendingMsgs();
    while (const auto thread = LastTaskThread()) thread->Destory(0);
    networkThread_->Destory(0);
}

int CThreadManager::CreateTaskThread(CSmartPointerT<CThreadWrapper>& thread, bool withTimers) {
    std::scoped_lock lock(lock_);
    if (mainThread_->IsStopped()) return RESULT_NOT_AVAILABLE;
    CSmartPointerT<CThreadWrapper> created = new CTaskWrapper(ThreadType::Task, withTimers);
    const int result = created->Create();
    if (result != RESULT_OK) return result;
    taskThreads_.push_back(created);
    thread = created;
    logInfo("CThreadManager::CreateTaskThread, threadid=0x", Hex{thread->GetId()});
    return RESULT_OK;
}

std::vector<CSmartPointerT<CThreadWrapper>> CThreadManager::GetTaskThreads() const {
    std::scoped_lock lock(lock_);
    return taskThreads_;
}

CSmartPointerT<CThreadWrapper> CThreadManager::LastTaskThread() const {
    std::scoped_lock lock(lock_);
    return taskThreads_.empty() ? nullptr : taskThreads_.back();
}

void CThreadManager::UnregisterThread(CThreadWrapper* thread) {
    CThreadManager* manager = instance;
    if (!manager) return;
    logInfo("CThreadManager::UnregisterThread, thread id=0x", Hex{thread->GetId()},
            ", inThread=", thread, ", type=", thread->GetType());
    std::scoped_lock lock(manager->lock_);
    std::erase(manager->taskThreads_, thread);
}

CThreadWrapper* CThreadManager::GetNetworkThread(CThreadId id) const {
    const bool found = pthread_equal(networkThread_->GetId(), id);
    logInfo("CThreadManager::GetNetworkThread, ", found ? "find" : "can't find", " thread=0x",
            Hex{id});
    return found ? networkThread_.get() : nullptr;
}
