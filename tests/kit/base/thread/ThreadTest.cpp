/*
 * Tests the threads of the kit and their message queues. The test runs on the main thread, whose
 * posted messages are handled only when it calls OnHeartBeat, while the network and task threads
 * work through their queues by themselves. Post leaves a message and returns; Send waits for the
 * message's result. Most of the care goes to the end of a thread: those who wait must get an
 * answer, and every message must be deleted, whether it was handled or not.
 */
#include <filesystem>
#include <future>

#include "kit/base/thread/CEventWrapper.h"
#include "kit/base/thread/CTimerWrapper.h"
#include "support/kit/KitTest.h"

namespace {

class ThreadTest : public KitTest {
protected:
    static CSmartPointerT<CThreadWrapper> taskThread() {
        CSmartPointerT<CThreadWrapper> thread;
        EXPECT_EQ(CThreadManager::Instance()->CreateTaskThread(thread, false), RESULT_OK);
        return thread;
    }
    // The system keeps one entry in this directory for each thread of the process.
    static size_t threadCount() {
        const std::filesystem::directory_iterator threads("/proc/self/task");
        return std::distance(begin(threads), end(threads));
    }
};

// Tells that it was deleted.
struct Trace {
    explicit Trace(std::atomic<int>& count) : count_(&count) {}
    // The source loses its pointer, so a message that is moved through the queue counts once, when
    // its last holder dies.
    Trace(Trace&& other) noexcept : count_(std::exchange(other.count_, nullptr)) {}
    ~Trace() {
        if (count_) ++*count_;
    }
    std::atomic<int>* count_;
};

TEST_F(ThreadTest, SenderGetsTheResultOfItsMessage) {
    const auto thread = taskThread();
    // For the main thread this is a Send to itself, which has to run at once, as nobody else would
    // handle its queue.
    for (CThreadWrapper* target : {mainThread(), networkThread(), thread.get()}) {
        CThreadWrapper* ranOn = nullptr;
        const int result = target->GetMsgQueue()->Send([&] {
            ranOn = CThreadManager::GetCurrentThread();
            return 42;
        });
        EXPECT_EQ(result, 42);
        EXPECT_EQ(ranOn, target);
    }
}

TEST_F(ThreadTest, MainThreadHandlesTenMessagesABeat) {
    std::vector<int> handled;
    for (int i = 0; i < 25; ++i)
        mainThread()->GetMsgQueue()->Post([&handled, i] {
            handled.push_back(i);
            mainThread()->OnHeartBeat(); // nested: does nothing
        });
    // 25 messages at ten a beat leave 10, 20 and then 25 handled, and a further beat finds none.
    // If the nested beats did anything, the first total would already be above 10.
    for (const size_t total : {10, 20, 25, 25}) {
        mainThread()->OnHeartBeat();
        EXPECT_EQ(handled.size(), total);
    }
    EXPECT_TRUE(std::ranges::is_sorted(handled));
}

TEST_F(ThreadTest, StoppedThreadRefusesMessagesAndAnswersThoseWhoWait) {
    const auto thread = taskThread();
    CEventWrapper busy, goOn;
    std::atomic<int> handled = 0, deleted = 0;
    // Keeps the thread busy until both messages below are in its queue, so that it is certain to
    // stop with work left over.
    thread->GetMsgQueue()->Post([&] {
        busy.Signal();
        goOn.Wait();
        thread->Stop(0);
    });
    busy.Wait();
    thread->GetMsgQueue()->Post([&, trace = Trace(deleted)] { ++handled; });
    // Send blocks until it is answered, so it needs a thread of its own while this one lets the
    // task go on.
    auto sender = std::async(
        std::launch::async, [&] { return thread->GetMsgQueue()->Send([&] { return ++handled; }); });
    while (thread->GetMsgQueue()->GetPendingCount() < 2) std::this_thread::yield();
    goOn.Signal();

    EXPECT_EQ(sender.get(), RESULT_WRONG_STATE);
    EXPECT_EQ(thread->GetMsgQueue()->Post([trace = Trace(deleted)] {}), RESULT_NOT_AVAILABLE);
    EXPECT_EQ(thread->GetMsgQueue()->Send([] { return 0; }), RESULT_NOT_INITIALIZED);
    thread->Destory(0);
    EXPECT_EQ(handled, 0);
    // One was still queued when the thread stopped, the other was refused by Post, which must
    // delete its message too.
    EXPECT_EQ(deleted, 2);
}

TEST_F(ThreadTest, ThreadMayStopItselfFromATimer) {
    struct : CTimerWrapperSink {
        void OnTimer(CTimerWrapper*) override { CThreadManager::GetCurrentThread()->Stop(0); }
    } stopper;
    CTimerWrapper timer;
    CSmartPointerT<CThreadWrapper> thread;
    EXPECT_EQ(CThreadManager::Instance()->CreateTaskThread(thread, true), RESULT_OK);
    // Scheduled from within the thread, as a timer fires on the thread that scheduled it.
    thread->GetMsgQueue()->Send([&] { timer.Schedule(&stopper, 0s, 1); });
    EXPECT_EQ(thread->Join(), RESULT_OK);
}

TEST_F(ThreadTest, OwnerMayEndAThreadWhileTheShutdownDoes) {
    const auto owner = taskThread(), worker = taskThread();
    // The nap keeps the worker alive long enough for its owner and the shutdown to end it at the
    // same time. Neither may hang, and the owner must still be told OK.
    worker->GetMsgQueue()->Post([] { std::this_thread::sleep_for(20ms); });
    owner->GetMsgQueue()->Post([&] { EXPECT_EQ(worker->Destory(0), RESULT_OK); });
    CThreadManager::Shutdown();
}

TEST_F(ThreadTest, ShutdownEndsBusyThreadsThatWaitForTheMainThread) {
    const size_t others = threadCount() - 1; // than the network thread
    std::atomic<int> posted = 0, deleted = 0;
    for (int i = 0; i < 3; ++i)
        taskThread()->GetMsgQueue()->Post([&] {
            for (int result = RESULT_OK; result == RESULT_OK;) {
                // Counted before the Post, since a refused message is deleted as well and has to
                // be matched.
                ++posted;
                result = networkThread()->GetMsgQueue()->Post([trace = Trace(deleted)] {});
                if (result == RESULT_OK)
                    result = mainThread()->GetMsgQueue()->Send([] { return RESULT_OK; });
            }
        });
    EXPECT_TRUE(beatUntil([&] { return posted > 100; }));
    // The main thread no longer beats here, so the workers' pending Sends can only return if the
    // shutdown answers them.
    CThreadManager::Shutdown();

    EXPECT_EQ(posted, deleted);
    // The system lists a thread for a moment after it was joined.
    for (int i = 0; i < 5000 && threadCount() > others; ++i) std::this_thread::sleep_for(1ms);
    EXPECT_EQ(threadCount(), others);
}

} // namespace
