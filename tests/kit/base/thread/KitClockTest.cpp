/*
 * Holds the clock, schedules timers on a task thread and on the network thread, and lets 90 ms
 * pass in one call, which has to stop at each due moment and run what the timers send to the main
 * thread.
 */
#include "kit/base/thread/CTimerWrapper.h"
#include "support/kit/KitTest.h"

namespace {

using KitClockTest = KitTest;

TEST_F(KitClockTest, FiresTheTimersOfOtherThreadsAtTheirMomentsAndWaitsForWhatFollows) {
    KitClock::hold();
    CSmartPointerT<CThreadWrapper> task;
    ASSERT_EQ(CThreadManager::Instance()->CreateTaskThread(task, true), RESULT_OK);
    struct : CTimerWrapperSink {
        void OnTimer(CTimerWrapper*) override {
            // Send keeps the timer's thread waiting until the main thread has run this, so the
            // clock must not move on before the moment is noted.
            mainThread()->GetMsgQueue()->Send(
                [this] { moments.push_back(GetTickCount() - start); });
        }
        const uint32_t start = GetTickCount();
        std::vector<uint32_t> moments;
    } sink;
    CTimerWrapper onTask, onSockets;
    // Repeats, so it gives 30, 60 and 90, while the other timer fires once at 45.
    task->GetMsgQueue()->Send([&] { onTask.Schedule(&sink, 30ms); });
    onNetwork([&] { onSockets.Schedule(&sink, 45ms, 1); });

    KitClock::pass(90ms);

    EXPECT_THAT(sink.moments, testing::ElementsAre(30, 45, 60, 90));
    task->Destory(0);
}

} // namespace
