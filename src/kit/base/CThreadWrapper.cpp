/*
 * Runs a thread of the kits from start to end. Create launches it and waits for Begin, then the
 * thread goes through OnThreadRun and End. Stop only sends the message that closes the queue,
 * while Destory also joins the thread and takes it off the manager's list. The thread-local
 * pointer is set in Begin and cleared in End, and tells running code which wrapper it belongs to.
 */
#include "kit/base/CThreadWrapper.h"

#include <future>
#include <system_error>

#include "kit/base/CMsgQueueBase.h"
#include "kit/base/COrderedListTimerQueue.h"
#include "kit/base/CThreadManager.h"

namespace {
thread_local CThreadWrapper* current = nullptr;
}

CThreadWrapper* CThreadManager::GetCurrentThread() { return current; }

CThreadWrapper::CThreadWrapper(ThreadType type, std::unique_ptr<CMsgQueueBase> msgs,
                               bool withTimers)
    : msgs_(std::move(msgs)),
      timers_(withTimers ? std::make_shared<COrderedListTimerQueue>() : nullptr),
      type_(type) {}

CThreadWrapper::~CThreadWrapper() {
    if (thread_.joinable()) thread_.detach(); // it is ending: a running thread holds itself
}

int CThreadWrapper::Create() {
    // The calling thread becomes the main thread, so nothing is launched.
    if (type_ == ThreadType::Main) return Begin();

    std::promise<int> begun;
    auto result = begun.get_future();
    try {
        // The captured reference keeps the wrapper alive until the thread's body returns, even if
        // everyone else has let go.
        thread_ = std::thread([self = CSmartPointerT(this), begun = std::move(begun)]() mutable {
            logInfo("CThreadWrapper::ThreadProc, begin, this=", self.get());
            const int result = self->Begin();
            begun.set_value(result);
            if (result == RESULT_OK) self->OnThreadRun();
            self->End();
            logInfo("CThreadWrapper::ThreadProc, quit ... this=", self.get());
        });
    } catch (const std::system_error& error) {
        logError("CThreadWrapper::Create, pthread_create() failed! err=", error.code().value());
        return RESULT_UNEXPECTED;
    }
    // Blocks until Begin has run over there, so the ID and the queue's owner are set when Create
    // returns. After a failed start the body goes straight to End, and the join waits for that.
    const int rv = result.get();
    if (rv != RESULT_OK) Join();
    return rv;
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
    // The queue is closed first, so that no message can slip in behind those destroyed here.
    msgs_->DestroyPendingMsgs();
    if (timers_) timers_->Close();
    current = nullptr;
}

int CThreadWrapper::Stop(int reason) {
    logInfo("CThreadWrapper::Stop, inReason=", reason, " this=", this);
    // Travels through the queue, so messages sent earlier still run.
    return GetMsgQueue()->Send([this] {
        stopped_ = true;
        msgs_->Close();
    });
}

int CThreadWrapper::Join() {
    // A thread that joined itself would wait for its own end.
    if (!thread_.joinable() || IsCurrent()) return RESULT_FAILURE;
    thread_.join();
    return RESULT_OK;
}

int CThreadWrapper::Destory(int reason) {
    if (!IsStopped()) Stop(reason);
    // A thread that ends itself is joined by the thread manager, in the end.
    if (IsCurrent()) return RESULT_OK;
    Join();
    CThreadManager::UnregisterThread(this);
    return RESULT_OK;
}

bool CThreadWrapper::IsCurrent() const { return current == this; }

IMsgQueue* CThreadWrapper::GetMsgQueue() const { return msgs_.get(); }
