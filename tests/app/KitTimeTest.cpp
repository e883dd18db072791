/*
 * Checks that a meeting of the kit counts the application's time, which the tests let pass at
 * will, both midway and at the end.
 */
#include <gtest/gtest.h>

#include "kit/base/thread/CThreadManager.h"
#include "local-service/live/LiveServer.h"
#include "support/App.h"
#include "support/kit/Participant.h"

namespace {

TEST(KitTime, PassesWithThatOfTheApplication) {
    {
        App app;
        Participant student(1, Participant::attendee, app.service().live().albUrl());
        student.join();
        app.settle();
        ASSERT_TRUE(student.isIn());

        uint32_t midway = 0;
        platform::Timer timer;
        timer.once(12s, [&] { midway = student.meeting->GetServerTime(); });
        app.pass(30s);
        EXPECT_NEAR(midway, 12000, 100);
        EXPECT_NEAR(student.meeting->GetServerTime(), 30000, 1);
    }
    // Comes after the block, when the participant and the application that use its threads are
    // gone.
    CThreadManager::Shutdown();
}

} // namespace
