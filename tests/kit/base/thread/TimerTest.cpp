/*
 * Tests timers by moving the clock by hand. Timers of the main thread fire within its OnHeartBeat,
 * which pass calls after each step, while those of the network thread fire on their own once the
 * time has come. A Sink counts its calls and then runs the work of the test, which may stop,
 * restart or delete the very timer that is calling.
 */
#include "kit/base/thread/CTimerWrapper.h"

#include <functional>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/thread/CEventWrapper.h"
#include "support/kit/KitTest.h"

namespace {

struct Sink : CTimerWrapperSink {
    explicit Sink(std::function<void()> work = [] {}) : work(std::move(work)) {}
    void OnTimer(CTimerWrapper*) override {
        ++fired;
        work();
    }
    std::function<void()> work;
    // Atomic, as a sink may be called on the network thread while the test reads the count.
    std::atomic<int> fired = 0;
};

class TimerTest : public KitTest {
protected:
    static void pass(CTimeValueWrapper time) {
        advance(time);
        mainThread()->OnHeartBeat();
    }
};

TEST_F(TimerTest, FiresAsOftenAsAskedAndSkipsMissedPeriods) {
    Sink sink;
    CTimerWrapper timer;
    // The times passed are 9, 45, 49, 50, 60 and 70 s. At 45 s four periods are over but the sink
    // is called once, and the next call is due at 50, not at 55: missed periods are skipped while
    // the rhythm stays. The third call at 60 s uses up the timer.
    EXPECT_EQ(timer.Schedule(&sink, 10s, 3), RESULT_OK);
    const struct {
        CTimeValueWrapper step;
        int fired;
        bool goesOn;
    } passes[] = {{9s, 0, true}, {36s, 1, true},  {4s, 1, true},
                  {1s, 2, true}, {10s, 3, false}, {10s, 3, false}};
    for (const auto& [step, fired, goesOn] : passes) {
        pass(step);
        EXPECT_EQ(sink.fired, fired);
        EXPECT_EQ(timer.IsScheduled(), goesOn);
    }
}

TEST_F(TimerTest, SinkMayStopRestartAndDeleteItsTimer) {
    auto timer = std::make_unique<CTimerWrapper>();
    Sink stops([&] { timer->Cancel(); });
    timer->Schedule(&stops, 1s);
    pass(1s);
    pass(1s);
    EXPECT_EQ(stops.fired, 1);

    // Without an interval, and still every pass ends.
    Sink restarts([&] { timer->Schedule(&restarts, 0s, 1); });
    timer->Schedule(&restarts, 0s, 1);
    pass(1s);
    pass(1s);
    EXPECT_EQ(restarts.fired, 2);

    // The timer would repeat, so whoever calls the sink must not touch the timer again after this.
    Sink deletes([&] { timer.reset(); });
    timer->Schedule(&deletes, 1s);
    pass(1s);
    pass(1s);
    EXPECT_EQ(deletes.fired, 1);
}

TEST_F(TimerTest, BelongsToTheThreadThatScheduledItFirst) {
    Sink sink;
    CTimerWrapper timer;
    // A count of 0 is refused; without a count the timer repeats until it is cancelled.
    EXPECT_EQ(timer.Schedule(&sink, 0s, 0), RESULT_INVALID_ARGUMENT);
    EXPECT_EQ(timer.Schedule(&sink, 1s), RESULT_OK);
    IMsgQueue* network = networkThread()->GetMsgQueue();
    const auto schedule = [&] { return timer.Schedule(&sink, 2s); };
    // The refusal leaves the running schedule as it was.
    EXPECT_EQ(network->Send(schedule), RESULT_FAILURE);
    EXPECT_TRUE(timer.IsScheduled());
    // Unties the timer from its thread, so that the next one to schedule it becomes its owner.
    timer.Detach();
    EXPECT_EQ(network->Send(schedule), RESULT_OK);
    timer.Cancel(); // from another thread: this frees it too
    EXPECT_EQ(schedule(), RESULT_OK);

    CTimerWrapper foreign;
    // A plain thread is unknown to the thread manager and has no queue on which a timer could
    // fire.
    std::thread([&] { EXPECT_EQ(foreign.Schedule(&sink, 1s), RESULT_NULL_OBJECT); }).join();
}

// Deleting a timer from another thread has to wait for a call in progress. The sink signals,
// sleeps and then looks at the flag that is set after the deletion; if the deletion returned
// early, the sink would find it set. The rounds are repeated because the outcome depends on
// timing.
TEST_F(TimerTest, IsQuietOnceAnotherThreadHasDeletedIt) {
    for (int i = 0; i < 50; ++i) {
        std::atomic<bool> deleted = false, firedTooLate = false;
        CEventWrapper firing;
        Sink sink([&] {
            firing.Signal();
            std::this_thread::sleep_for(100us);
            firedTooLate = firedTooLate || deleted;
        });
        auto timer = std::make_unique<CTimerWrapper>();
        networkThread()->GetMsgQueue()->Send([&] { return timer->Schedule(&sink, 1s); });
        advance(1s);
        firing.Wait();
        timer.reset();
        deleted = true;
        EXPECT_FALSE(firedTooLate);
    }
}

struct Counted : CReferenceControlTimerDeleteT<> {
    explicit Counted(int& deleted, CSmartPointerT<Counted> next = {})
        : deleted(deleted), next(std::move(next)) {}
    ~Counted() override {
        // Takes the count from zero to one and back while the object is dying, which must not
        // delete it a second time.
        const CSmartPointerT<Counted> self = this; // as code does that guards its callbacks
        ++deleted;
    }
    int& deleted;
    CSmartPointerT<Counted> next;
};

TEST_F(TimerTest, ObjectsThatDeleteThemselvesLaterAreGoneAfterThePass) {
    int deleted = 0;
    // The inner object is released only when the outer one is deleted, that is in the middle of
    // the pass, and has to go in that same pass.
    auto object = makeCounted<Counted>(deleted, makeCounted<Counted>(deleted));
    object.reset();
    EXPECT_EQ(deleted, 0);
    mainThread()->OnHeartBeat();
    EXPECT_EQ(deleted, 2);

    // The end of the thread is the last pass.
    object = makeCounted<Counted>(deleted);
    auto survivor = makeCounted<Counted>(deleted);
    object.reset();
    CThreadManager::Shutdown();
    // Only the released object was added to the two from before; the survivor is still held.
    EXPECT_EQ(deleted, 3);
    // No thread is left that could delete it later, so it goes at once.
    survivor.reset();
    EXPECT_EQ(deleted, 4);
}

} // namespace
