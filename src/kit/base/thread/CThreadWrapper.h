#pragma once

#include <pthread.h>

#include <atomic>
#include <future>
#include <memory>
#include <mutex>
#include <thread>

#include "kit/base/core/CReferenceControlT.h"
#include "kit/base/thread/IMsg.h"

class CACEReactor;
class CMsgQueueBase;
class COrderedListTimerQueue;

using CThreadId = pthread_t;

enum class ThreadType { Main, Network, Task };

/// One thread of the kits. Whoever calls back to it later holds it in a CSmartPointerT: its queue
/// then refuses, rather than is gone, once the thread has ended.
class CThreadWrapper : public CReferenceControlT<> {
public:
    ~CThreadWrapper() override;

    /// Starts the thread and returns once it takes messages and timers. The main thread is the
    /// calling one.
    int Create();

    /// Ends the thread after the messages that wait now, and returns when it takes no more.
    int Stop(int reason);
    int Join();
    /// Stops and joins the thread if it still runs, and takes it off the thread manager's list.
    int Destory(int reason);

    CThreadId GetId() const { return id_; }
    ThreadType GetType() const { return type_; }
    bool IsCurrent() const;
    bool IsStopped() const { return stopped_; }

    IMsgQueue* GetMsgQueue() const;
    /// None for a task thread without timers.
    COrderedListTimerQueue* GetTimerQueue() const { return timers_.get(); }
    // Network threads only.
    virtual CACEReactor* GetReactor() { return nullptr; }
    virtual int GetThreadLoad(int& /*transports*/) const { return RESULT_NOT_SUPPORTED; }

    /// One pass of the main thread, which has no loop of its own: runs the due timers and at most
    /// 10 messages. It never waits, and ignores a call from inside itself.
    virtual void OnHeartBeat() {}

protected:
    CThreadWrapper(ThreadType type, std::unique_ptr<CMsgQueueBase> msgs, bool withTimers);

    virtual int OnThreadInit() { return RESULT_OK; }
    virtual void OnThreadRun() = 0; // until IsStopped()

    const std::unique_ptr<CMsgQueueBase> msgs_;
    const std::unique_ptr<COrderedListTimerQueue> timers_;

private:
    friend class CThreadManager;
    void ThreadProc(std::promise<int>& begun);
    int Begin();
    void End();

    const ThreadType type_;
    std::atomic<bool> stopped_{false};
    CThreadId id_{};
    std::mutex joinLock_; // its user and the shutdown may both wait for the end
    std::thread thread_;
};
