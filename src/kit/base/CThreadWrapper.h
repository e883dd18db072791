#pragma once

#include <pthread.h>

#include <atomic>
#include <memory>
#include <thread>

#include "kit/base/CReferenceControlT.h"
#include "kit/base/IMsg.h"

class CACEReactor;
class COrderedListTimerQueue;

using CThreadId = pthread_t;

enum class ThreadType { Main, Network, Task };

/// One thread of the kits. Whoever calls back to it later holds it in a CSmartPointerT: its queue
/// then refuses, rather than is gone, once the thread has ended.
class CThreadWrapper : public CReferenceControlT<> {
public:
    explicit CThreadWrapper(ThreadType type) : type_(type) {}
    ~CThreadWrapper() override;

    /// Starts the thread and returns once it takes messages and timers. The main thread is the
    /// calling one.
    int Create();

    /// Ends the thread after the messages that wait now. Later ones are refused.
    virtual int Stop(int reason) = 0;
    int Join();
    /// Stops and joins a thread that still runs, and takes it off the thread manager's list.
    int Destory(int reason);

    CThreadId GetId() const { return id_; }
    ThreadType GetType() const { return type_; }
    bool IsCurrent() const { return pthread_equal(id_, pthread_self()); }
    bool IsStopped() const { return stopped_; }

    virtual IMsgQueue* GetMsgQueue() = 0;
    virtual std::shared_ptr<COrderedListTimerQueue> GetTimerQueue() { return nullptr; }
    virtual CACEReactor* GetReactor() { return nullptr; } // network threads only
    virtual int GetThreadLoad(int& count);

    /// One pass of the main thread, which has no loop of its own: runs the due timers and at most
    /// 10 messages, and never waits.
    virtual int OnHeartBeat() { return RESULT_OK; }

protected:
    virtual void OnThreadInit() {}
    virtual void OnThreadRun() = 0;

    std::atomic<bool> stopped_{false};

private:
    friend class CThreadManager;
    void ThreadProc();

    const ThreadType type_;
    CThreadId id_{};
    std::thread thread_;
};
