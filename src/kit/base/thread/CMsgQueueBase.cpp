#include "kit/base/thread/CMsgQueueBase.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/thread/CEventWrapper.h"

namespace {

/// What the sender of a message waits for.
struct Answer {
    CEventWrapper arrived;
    int result = RESULT_WRONG_STATE;
};

/// Carries a sent message. The sender goes on once the message was handled and deleted, or deleted
/// unhandled.
class CSendMsg final : public IMsg {
public:
    CSendMsg(std::unique_ptr<IMsg> inner, Answer& answer)
        : inner_(std::move(inner)), answer_(answer) {}
    ~CSendMsg() override {
        inner_.reset();
        answer_.arrived.Signal();
    }
    int OnMsgHandled() override { return answer_.result = inner_->OnMsgHandled(); }

private:
    std::unique_ptr<IMsg> inner_;
    Answer& answer_;
};

} // namespace

int CMsgQueueBase::Post(std::unique_ptr<IMsg> msg) {
    if (!msg) return RESULT_INVALID_ARGUMENT;
    std::unique_lock lock(lock_);
    if (closed_) {
        lock.unlock();
        logWarn("CMsgQueueBase::Post, stopped.");
        return RESULT_NOT_AVAILABLE;
    }
    pending_.push_back(std::move(msg));
    ++postedCount_;
    ReportOverload();
    const bool first = pending_.size() == 1;
    lock.unlock();

    // The owner takes everything when it wakes: the first message is enough to wake it.
    if (first) {
        posted_.notify_one();
        wakeOwner_();
    }
    return RESULT_OK;
}

int CMsgQueueBase::Send(std::unique_ptr<IMsg> msg) {
    if (!msg) return RESULT_INVALID_ARGUMENT;
    if (IsClosed()) {
        logWarn("CMsgQueueBase::Send, stopped.");
        return RESULT_NOT_INITIALIZED;
    }
    if (pthread_equal(owner_, pthread_self())) return msg->OnMsgHandled();

    Answer answer;
    const int result = Post(std::make_unique<CSendMsg>(std::move(msg), answer));
    if (result != RESULT_OK) return result;
    answer.arrived.Wait();
    return answer.result;
}

uint32_t CMsgQueueBase::GetPendingCount() const {
    std::scoped_lock lock(lock_);
    return pending_.size();
}

uint32_t CMsgQueueBase::GetPostedCount() const {
    std::scoped_lock lock(lock_);
    return postedCount_;
}

void CMsgQueueBase::ReportOverload() {
    const CTimeValueWrapper now = steadyNow();
    if (now - lastOverloadCheck_ <= 3s) return;
    lastOverloadCheck_ = now;
    if (pending_.size() > 100)
        logError("CMsgQueueBase::Post, m_pendingCount=", pending_.size(), ",m_threadId=0x",
                 Hex{owner_});
}

MsgList CMsgQueueBase::PopPendingMsgs(size_t limit) {
    std::scoped_lock lock(lock_);
    return Take(limit);
}

MsgList CMsgQueueBase::PopOrWaitPendingMsgs(CTimeValueWrapper timeLimit) {
    std::unique_lock lock(lock_);
    // A wait stands still while the machine sleeps, which timers don't, and can't last for ever.
    posted_.wait_for(lock,
                     timeLimit == noTimeLimit ? 1h : std::min<CTimeValueWrapper>(timeLimit, 1s),
                     [this] { return !pending_.empty() || closed_; });
    return Take(pending_.size());
}

MsgList CMsgQueueBase::Take(size_t limit) {
    if (limit >= pending_.size()) return std::exchange(pending_, {});
    const auto end = pending_.begin() + static_cast<ptrdiff_t>(limit);
    MsgList msgs(std::move_iterator(pending_.begin()), std::move_iterator(end));
    pending_.erase(pending_.begin(), end);
    return msgs;
}

void CMsgQueueBase::ProcessMsgs(MsgList msgs) {
    const auto start = steadyNow();
    const size_t count = msgs.size();
    for (auto& msg : msgs) {
        if (!IsClosed()) msg->OnMsgHandled();
        msg.reset();
    }
    if (const auto spent = steadyNow() - start; spent > 1s)
        logInfo("CMsgQueueBase::ProcessMsgs,spend too many time=", spent / 1ms, ",msg size=", count,
                " this=", this);
}

void CMsgQueueBase::Close() {
    std::scoped_lock lock(lock_);
    closed_ = true;
}

void CMsgQueueBase::DestroyPendingMsgs() {
    // Without the lock: the end of a message may post again.
    while (GetPendingCount() > 0) PopPendingMsgs(SIZE_MAX);
}
