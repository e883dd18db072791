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
    LongClass() {
        RoutineSetLogLevel(0);
        enterBoth();
    }

    void measure(const char* what, const std::function<void(int)>& cause) {
        constexpr int batch = 50;
        std::vector<double> thousands(10);
        student.count = 0;
        for (int sent = 0; sent < 10'000; sent += batch) {
            const double start = threadMilliseconds();
            for (int i = 0; i < batch; ++i) cause(sent + i);
            KitClock::settle();
            thousands[sent / 1000] += threadMilliseconds() - start;
            ASSERT_TRUE(KitClock::passUntil([&] { return student.count == sent + batch; }));
            KitClock::pass(100ms);
        }
        std::printf("%s: first thousand %.1f ms, last %.1f ms, %.2f times (goal 1.5)\n", what,
                    thousands.front(), thousands.back(), thousands.back() / thousands.front());
    }
};

TEST_F(LongClass, Chat) {
    measure("chat", [&](int n) { teacher->ChatSendToPublic("line " + std::to_string(n), ""); });
}

TEST_F(LongClass, AnnotationsOnOnePage) {
    const uint32_t doc = teacher->DocOpen("slides")->id;
    teacher->DocTranslateData(doc, {});
    teacher->DocTranslateEnd(doc, true);
    measure("annotations", [&](int) {
        KtAnnoRect box;
        teacher->DocAddAnno(doc, 0, box);
    });
}

TEST_F(LongClass, Roster) {
    measure("roster", [&](int n) {
        server.addVisitors(Participant::confId, {{.userId = UserId(100 + n), .name = "visitor"}});
    });
}

} // namespace
