#include "support/kit/KitClock.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>
#include <mutex>

#include "kit/base/thread/CACEReactor.h"
#include "kit/base/thread/COrderedListTimerQueue.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

using Threads = std::vector<CSmartPointerT<CThreadWrapper>>;

constexpr auto patience = 30s;

std::mutex timeLock;
bool held = false;
CTimeValueWrapper offset{}; // from the system's clock, or the time itself when held

CTimeValueWrapper now() {
    std::scoped_lock lock(timeLock);
    return held ? offset : offset + KitClock::systemNow();
}

void setHeld(bool hold) {
    std::scoped_lock lock(timeLock);
    if (hold != held) offset += hold ? KitClock::systemNow() : -KitClock::systemNow();
    held = hold;
}

/// What the threads have done so far, and when their next timer is due.
struct Activity {
    uint32_t done = 0;
    CTimeValueWrapper untilNext = noTimeLimit;
};

Activity settled;
uint32_t ownMessages = 0; // they aren't activity

CThreadWrapper& mainThread() { return *CThreadManager::Instance()->GetMainThread(); }

Threads otherThreads() {
    if (!CThreadManager::IsRunning()) return {};
    Threads threads = CThreadManager::Instance()->GetTaskThreads();
    threads.emplace_back(CThreadManager::Instance()->GetDefaultNetworkThread());
    return threads;
}

template <class Work>
void post(CThreadWrapper& thread, Work work) {
    if (!thread.IsStopped() && thread.GetMsgQueue()->Post(std::move(work)) == RESULT_OK)
        ++ownMessages;
}

/// On that thread: does what is due or ready.
Activity catchUp(CThreadWrapper& thread) {
    Activity activity;
    if (CACEReactor* reactor = thread.GetReactor()) {
        reactor->HandleEvents(0s);
        activity.done = reactor->GetEventCount();
    }
    if (auto* timers = thread.GetTimerQueue()) timers->CheckExpire(&activity.untilNext);
    activity.done += thread.GetMsgQueue()->GetPostedCount();
    return activity;
}

/// The main thread beats meanwhile: the other one may be waiting for it.
Activity visit(CThreadWrapper& thread) {
    auto activity = std::make_shared<Activity>();
    std::promise<void> visited; // also given up by a thread that has ended
    const auto end = visited.get_future();
    post(thread,
         [&thread, activity, visited = std::move(visited)] { *activity = catchUp(thread); });
    for (auto waited = 0ms; end.wait_for(1ms) != std::future_status::ready; ++waited) {
        if (waited > patience) throw std::runtime_error("a thread of the kits hangs");
        mainThread().OnHeartBeat();
    }
    return *activity;
}

Activity visitAll() {
    Activity all;
    const auto count = [&all](const Activity& one) {
        all = {all.done + one.done, std::min(all.untilNext, one.untilNext)};
    };
    for (const auto& thread : otherThreads()) count(visit(*thread));
    for (int left = 1000; left > 0 && mainThread().GetMsgQueue()->GetPendingCount() > 0; --left)
        mainThread().OnHeartBeat();
    count(catchUp(mainThread()));
    all.done -= ownMessages;
    return all;
}

} // namespace

void KitClock::run() {
    setHeld(false);
    setTickSource(now);
}

void KitClock::hold() {
    setHeld(true);
    setTickSource(now);
}

void KitClock::release() {
    setTickSource(nullptr);
    std::scoped_lock lock(timeLock);
    held = false;
    offset = {};
}

void KitClock::pass(CTimeValueWrapper time) {
    std::ignore = passUntil([] { return false; }, time);
}

bool KitClock::passUntil(const std::function<bool()>& condition, CTimeValueWrapper limit) {
    const auto end = now() + limit;
    for (settle(); !condition(); settle()) {
        const auto left = end - now();
        if (left <= 0s) return false;
        jump(std::min(left, nextStep()));
    }
    return true;
}

void KitClock::jump(CTimeValueWrapper time) {
    if (time <= 0s) return;
    {
        std::scoped_lock lock(timeLock);
        offset += time;
    }
    for (const auto& thread : otherThreads()) post(*thread, [] {});
}

// Quiet is two rounds in a row in which nothing was posted and no socket was served: the first of
// them has fired the timers, the second would have seen what they sent.
bool KitClock::settle() {
    const uint32_t before = settled.done;
    const auto start = systemNow();
    for (int quietRounds = 0; quietRounds < 2 && CThreadManager::IsRunning();) {
        const uint32_t done = std::exchange(settled, visitAll()).done;
        // A timer without delay waits for the next microsecond.
        const bool isDue = settled.untilNext <= 1us;
        if (isDue) jump(1us);
        quietRounds = settled.done == done && !isDue ? quietRounds + 1 : 0;
        if (systemNow() - start > patience) {
            ADD_FAILURE() << "the kits never come to rest";
            return false;
        }
    }
    return settled.done != before;
}

CTimeValueWrapper KitClock::nextStep() {
    return std::clamp<CTimeValueWrapper>(settled.untilNext, 1us, 100ms);
}
