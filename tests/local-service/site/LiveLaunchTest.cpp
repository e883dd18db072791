/*
 * Starts the meeting routine with a launch code against a local service and follows it into the
 * sample class. The fixture is also the routine's event sink: launch() sends the code, then drives
 * the main thread until OnRoomConnect has stored the result.
 */
#include "kit/room/Routine.h"
#include "kit/room/doc/KtDocument.h"
#include "local-service/http/Service.h"
#include "support/WaitFor.h"
#include "support/kit/KitTest.h"

namespace {

class LiveLaunch : public KitTest, public IRoomEvent {
protected:
    LiveLaunch() {
        service.sampleClasses();
        routine->SetRoomEvent(this);
    }

    bool launch(const QString& event) {
        // The code is the hex form of these key=value lines.
        const QString lines = "api=http://" + service.address() + "/live/launch\nevtID=" + event +
                              "\nuserID=7\nsiteID=1\nupdateRoot=\nproductName=\nproductLang=\n";
        // Emptied first, or the wait below would end on the result of an earlier launch.
        launched.reset();
        EXPECT_TRUE(routine->ConnectWithLaunchCode(lines.toUtf8().toHex().toStdString()));
        // The comma runs one heartbeat per poll and then tests whether an answer came.
        waitFor([&] { return mainThread()->OnHeartBeat(), launched.has_value(); });
        return launched.value_or(false);
    }

    void OnRoomConnect(bool success) override { launched = success; }
    int OnSettingQueryString(const std::string& key, std::string& value) override {
        if (key == "app.version") value = "3.1.2.4";
        return 0;
    }

    local::Service service;
    std::optional<bool> launched;
    RoutinePtr routine = CreateRoutine(RoutineEngines::OfProcess());
};

TEST_F(LiveLaunch, ACodeLeadsIntoTheSampleClass) {
    EXPECT_FALSE(launch(""));
    ASSERT_TRUE(launch("class-1"));

    KitClock::hold();
    routine->RoomJoin();
    ASSERT_TRUE(KitClock::passUntil([&] { return routine->DocGetCurrent(); }));
    EXPECT_EQ(routine->DocGetCurrent()->name, "求极限的方法.pptx");
}

} // namespace
