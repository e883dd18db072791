// Whether a class gets slower as it gets longer: the main thread's processor time, of teacher and
// student together, for the last thousand of 10,000 events against the first thousand.

#include <ctime>

#include "support/kit/RoomTest.h"

namespace {

struct Listener : Attendee {
    void OnChatPublic(const UserInfo&, const std::string&, const std::string&) override { ++count; }
    void OnDocAnnoAdd(uint32_t, uint32_t, const KtAnnoBase&) override { ++count; }
    void OnUserJoin(const UserInfo&) override { ++count; }

    int count = 0;
};

double threadMilliseconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

class LongClass : public RoomTest<Listener> {
protected:
    LongClass() { enterBoth(); }

    void measure(const char* what, const std::function<void(int)>& cause) {
        std::vector<double> thousands(10);
        student.count = 0;
        for (int sent = 0; sent < 10'000; ++sent) {
            const auto timed = [&](const auto& work) {
                const double start = threadMilliseconds();
                work();
                thousands[sent / 1000] += threadMilliseconds() - start;
            };
            timed([&] { cause(sent); });
            // Only the passes that have something to do count, not the wait for the server.
            const auto giveUp = KitClock::systemNow() + 10s;
            while (student.count <= sent) {
                ASSERT_LT(KitClock::systemNow(), giveUp);
                if (mainThread()->GetMsgQueue()->GetPendingCount() > 0) timed(RoutineHeartBeat);
                else std::this_thread::sleep_for(50us);
            }
            KitClock::jump(10ms); // a session takes three packages in 5 ms
        }
        std::printf("%s: first thousand %.1f ms, last %.1f ms, %.2f times (goal 1.5)\n", what,
                    thousands.front(), thousands.back(), thousands.back() / thousands.front());
    }
};

INSTANTIATE_TEST_SUITE_P(On, LongClass, testing::Values(Manner::Ours), serverName);

TEST_P(LongClass, Chat) {
    measure("chat", [&](int n) { teacher->ChatSendToPublic("line " + std::to_string(n), ""); });
}

TEST_P(LongClass, AnnotationsOnOnePage) {
    const uint32_t doc = teacher->DocOpen("slides")->id;
    teacher->DocTranslateData(doc, {});
    teacher->DocTranslateEnd(doc, true);
    measure("annotations", [&](int) {
        KtAnnoRect box;
        teacher->DocAddAnno(doc, 0, box);
    });
}

TEST_P(LongClass, Roster) {
    measure("roster", [&](int n) {
        server.addVisitors(Participant::confId, {{.userId = UserId(100 + n), .name = "visitor"}});
    });
}

} // namespace
