#pragma once

#include <pthread.h>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>

#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/IMsg.h"

using MsgList = std::deque<std::unique_ptr<IMsg>>;

/// The messages for one thread. Any thread posts and sends; the owner pops and processes.
class CMsgQueueBase final : public IMsgQueue {
public:
    /// The function wakes an owner that waits for other things too, not in PopOrWaitPendingMsgs.
    explicit CMsgQueueBase(std::function<void()> wakeOwner = [] {})
        : wakeOwner_(std::move(wakeOwner)) {}
    ~CMsgQueueBase() override { DestroyPendingMsgs(); }

    using IMsgQueue::Post;
    using IMsgQueue::Send;
    int Post(std::unique_ptr<IMsg> msg) override;
    int Send(std::unique_ptr<IMsg> msg) override;
    uint32_t GetPendingCount() const override;
    uint32_t GetPostedCount() const override;

    void SetOwnerThread() { owner_ = pthread_self(); }

    /// At most that many, in the order of posting.
    MsgList PopPendingMsgs(size_t limit);
    /// All, after waiting for the first one if there is none and one may still come.
    MsgList PopOrWaitPendingMsgs(CTimeValueWrapper timeLimit);

    /// Handles one after the other. What is behind the message that closes the queue is dropped.
    void ProcessMsgs(MsgList msgs);

    /// From now on every message is refused.
    void Close();
    bool IsClosed() const { return closed_; }

    /// Senders that still wait get RESULT_WRONG_STATE.
    void DestroyPendingMsgs();

private:
    MsgList Take(size_t limit);
    void ReportOverload();

    const std::function<void()> wakeOwner_;
    pthread_t owner_{};

    mutable std::mutex lock_;
    std::condition_variable posted_;
    MsgList pending_;
    uint32_t postedCount_ = 0;
    CTimeValueWrapper lastOverloadCheck_ = steadyNow();
    // Changes under the lock. Read so often that it is kept apart from what every post writes.
    alignas(64) std::atomic<bool> closed_{false};
};
