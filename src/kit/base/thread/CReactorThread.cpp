#include "kit/base/thread/CReactorThread.h"

#include <algorithm>

#include "kit/base/thread/CMsgQueueBase.h"
#include "kit/base/thread/CNetworkThreadManager.h"
#include "kit/base/thread/COrderedListTimerQueue.h"

namespace {

// Timers that are due close to each other are served by one wake-up.
CTimeValueWrapper waitTime(CTimeValueWrapper untilNextTimer) {
    if (untilNextTimer >= 2s) return 1s;
    const auto wholeSeconds = std::chrono::floor<std::chrono::seconds>(untilNextTimer);
    return wholeSeconds + std::max<CTimeValueWrapper>(untilNextTimer - wholeSeconds, 40ms);
}

} // namespace

CReactorThread::CReactorThread()
    : CThreadWrapper(ThreadType::Network,
                     std::make_unique<CMsgQueueBase>([this] { reactor_.Wake(); }), true) {}

int CReactorThread::GetThreadLoad(int& transports) const {
    return CNetworkThreadManager::Instance().GetThreadLoad(GetId(), transports);
}

void CReactorThread::OnThreadRun() {
    logInfo("CReactorThread::OnThreadRun, Begin. this=", this);
    while (!IsStopped()) {
        CTimeValueWrapper untilNext = noTimeLimit;
        timers_->CheckExpire(&untilNext);
        reactor_.HandleEvents(msgs_->GetPendingCount() > 0 ? 0s : waitTime(untilNext));
        HandleMsgs();
    }
    logInfo("CReactorThread::OnThreadRun, End. this=", this);
}

// In small batches and not for ever: the sockets wait meanwhile.
void CReactorThread::HandleMsgs() {
    const auto start = steadyNow();
    size_t handled = 0;
    while (steadyNow() - start < 500ms) {
        MsgList msgs = msgs_->PopPendingMsgs(10);
        if (msgs.empty()) break;
        handled += msgs.size();
        msgs_->ProcessMsgs(std::move(msgs));
    }
    if (const auto spent = steadyNow() - start; spent >= 100ms)
        logError("CACEReactor::ProcessHandleEvent(),handle msg too long,dwNow=", spent / 1ms,
                 ", remain=", msgs_->GetPendingCount(), ",nMsgSize=", handled, " this=", this);
}
