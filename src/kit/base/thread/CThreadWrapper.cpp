/*
 * Takes a thread from its start to its end. Create launches it and waits on a promise, so the
 * result of OnThreadInit on the new thread comes back to the creator. Begin ties the object to the
 * thread it runs on, OnThreadRun works until stopped_ is set, and End closes and empties the
 * queues. Stop sets the flag and closes the message queue from inside the thread, Join waits for
 * the system thread, and Destory does both and then unregisters.
 */
#include "kit/base/thread/CThreadWrapper.h"

#include <system_error>

#include "kit/base/thread/CMsgQueueBase.h"
#include "kit/base/thread/COrderedListTimerQueue.h"
#include "kit/base/thread/CThreadManager.h"

namespace {
thread_local CThreadWrapper* current = nullptr;
}

CThreadWrapper* CThreadManager::GetCurrentThread() { return current; }

CThreadWrapper::CThreadWrapper(ThreadType type, std::unique_ptr<CMsgQueueBase> msgs,
                               bool withTimers)
    : msgs_(std::move(msgs)),
      timers_(withTimers ? std::make_unique<COrderedListTimerQueue>() : nullptr),
      type_(type) {}

CThreadWrapper::~CThreadWrapper() {
    if (thread_.joinable()) thread_.detach(); // it is ending: a running thread holds itself
}

int CThreadWrapper::Create() {
    if (type_ == ThreadType::Main) return Begin();

    std::promise<int> begun;
    auto result = begun.get_future();
    try {
        // The lambda's reference keeps the object alive while the thread runs, even if every user
        // has let go of it.
        thread_ = std::thread([self = CSmartPointerT(this), begun = std::move(begun)]() mutable {
            self->ThreadProc(begun);
        });
    } catch (const std::system_error& error) {
        logError("CThreadWrapper::Create, pthread_create() failed! err=", error.code().value());
        return RESULT_UNEXPECTED;
    }
    const int rv = result.get();
    // After a failed start ThreadProc skips OnThreadRun and goes straight to End, so this wait is
    // short.
    if (rv != RESULT_OK) Join();
    return rv;
}

void CThreadWrapper::ThreadProc(std::promise<int>& begun) {
    logInfo("CThreadWrapper::ThreadProc, begin, this=", this, ", thread id=0x",
            Hex{pthread_self()});
    const int result = Begin();
    begun.set_value(result);
    if (result == RESULT_OK) OnThreadRun();
    End();
    logInfo("CThreadWrapper::ThreadProc, quit ... this=", this);
}

int CThreadWrapper::Begin() {
    current = this;
    id_ = pthread_self();
    msgs_->SetOwnerThread();
    return OnThreadInit();
}

// Timers go last: they delete what the messages let go.
void CThreadWrapper::End() {
    stopped_ = true;
    msgs_->Close();
    msgs_->DestroyPendingMsgs();
    if (timers_) timers_->Close();
    current = nullptr;
}

int CThreadWrapper::Stop(int reason) {
    logInfo("CThreadWrapper::Stop, inReason=", reason, " this=", this);
    // Capturing the bare pointer is enough, as Send returns only after the message was handled.
    return GetMsgQueue()->Send([this] {
        stopped_ = true;
        msgs_->Close();
    });
}

int CThreadWrapper::Join() {
    if (IsCurrent()) return RESULT_FAILURE;
    std::scoped_lock lock(joinLock_);
    // Of two callers the second gets the lock when the thread has ended, and fails here. So does
    // the main thread, which has no thread_.
    if (!thread_.joinable()) return RESULT_FAILURE;
    thread_.join();
    return RESULT_OK;
}

int CThreadWrapper::Destory(int reason) {
    logInfo("CThreadWrapper::Destory, inReason=", reason, " this=", this);
    if (!IsStopped()) Stop(reason);
    // A thread that ends itself is joined by the thread manager, in the end.
    if (IsCurrent()) return RESULT_OK;
    Join();
    CThreadManager::UnregisterThread(this);
    return RESULT_OK;
}

bool CThreadWrapper::IsCurrent() const { return current == this; }

IMsgQueue* CThreadWrapper::GetMsgQueue() const { return msgs_.get(); }
