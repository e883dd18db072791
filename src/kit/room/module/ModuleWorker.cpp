/*
 * Runs posted work on a thread that the first Post creates; when creation fails, the work is
 * dropped with a log line.
 */
#include "kit/room/module/ModuleWorker.h"

#include "kit/base/thread/CThreadManager.h"

ModuleWorker::~ModuleWorker() {
    // Set before the thread ends, so pieces still queued skip their work.
    ending_ = true;
    if (thread_) thread_->Destory(0);
}

void ModuleWorker::Post(std::function<void()> work) {
    if (!thread_ && CThreadManager::Instance()->CreateTaskThread(thread_, false) != RESULT_OK)
        return logError("ModuleWorker::Post, can't create the thread this=", this);
    thread_->GetMsgQueue()->Post([this, work = std::move(work)] {
        if (!ending_) work();
    });
}

uint32_t ModuleWorker::GetPendingCount() const {
    return thread_ ? thread_->GetMsgQueue()->GetPendingCount() : 0;
}
