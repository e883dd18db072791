#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/COrderedListTimerQueue.h"
#include "kit/base/thread/CThreadManager.h"
#include "support/kit/KitClock.h"

/// The kits, running for the length of one test on the test's thread as their main thread. Their
/// clock runs, unless the test holds it (KitClock.h).
class KitTest : public testing::Test {
protected:
    KitTest() {
        KitClock::run();
        if (!CThreadManager::Instance()) ADD_FAILURE() << "the kits don't start";
    }
    ~KitTest() override {
        CThreadManager::Shutdown();
        KitClock::release();
    }

    static CThreadWrapper* mainThread() { return CThreadManager::Instance()->GetMainThread(); }
    static CThreadWrapper* networkThread() {
        return CThreadManager::Instance()->GetDefaultNetworkThread();
    }

    /// Runs the work on the network thread, behind what waits there now.
    template <class Work>
    static void onNetwork(Work work) {
        networkThread()->GetMsgQueue()->Send([&] { work(); });
    }

    /// Beats the main thread until the condition holds.
    template <class Condition>
    static testing::AssertionResult beatUntil(Condition condition) {
        for (const auto start = systemNow(); systemNow() - start < 10s;) {
            if (condition()) return testing::AssertionSuccess();
            mainThread()->OnHeartBeat();
            std::this_thread::sleep_for(200us);
        }
        return testing::AssertionFailure() << "still not so after 10 s";
    }

    static void beatFor(CTimeValueWrapper time) {
        for (const auto end = systemNow() + time; systemNow() < end;) mainThread()->OnHeartBeat();
    }

    /// Timers that became due fire on the next pass of their thread.
    static void advance(CTimeValueWrapper time) { KitClock::jump(time); }

    /// Spares the wait for the main thread's next timer when that is a second at most. Time limits
    /// are longer, and don't run out while the network is slow.
    static void skipPause() {
        auto pause = noTimeLimit;
        mainThread()->GetTimerQueue()->CheckExpire(&pause);
        if (pause <= 1s) advance(pause);
    }

private:
    static CTimeValueWrapper systemNow() { return KitClock::systemNow(); }
};
