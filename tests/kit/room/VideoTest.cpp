/*
 * Lets a teacher, a student and at times a latecomer meet in one room and checks whose camera
 * picture reaches whom. A picture goes in as one flat shade at the sink that a sender's open
 * camera left in its attendee, passes the coders and comes out as a shade kept per user at the
 * viewer. What the attendees are told is compared as short lines such as "video 1" or "main 1 1".
 * A viewer has to ask for a user's video, and that user's camera has to be open, before a wait for
 * a shade can succeed. The suite runs once for each of the parameters in servers.
 */
#include "kit/base/codec/IColorSpaceZoom.h"
#include "kit/room/users/UserMgr.h"
#include "support/kit/RoomTest.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

class Video : public RoomTest<> {
protected:
    // Teacher and student are both in the room before a test body begins; a latecomer enters only
    // where a test says so.
    Video() { enterBoth(); }

    /// Holds a plain picture before the camera of each until the viewer has it.
    static bool sees(Attendee& viewer, const std::vector<std::pair<Attendee*, uint8_t>>& shades,
                     int width = 320) {
        const VideoCaptureParam format{
            .Width = 320, .Height = 240, .colorFormat = static_cast<int>(ColorFormat::Yuv420)};
        // The coders' threads don't go by the held clock.
        for (const auto giveUp = KitClock::systemNow() + 20s; KitClock::systemNow() < giveUp;) {
            // The pictures are offered anew in each round, because one sent before the viewer is
            // ready may be lost. Whoever has no open camera is passed over.
            for (const auto& [shown, shade] : shades)
                if (shown->camera)
                    shown->camera->OnVideoData(
                        format,
                        std::vector<uint8_t>(planarSize(format.Width, format.Height), shade));
            // The sleep gives the coders' threads real time, while the step of 100 ms moves
            // whatever waits for the held clock.
            std::this_thread::sleep_for(5ms);
            KitClock::pass(100ms);
            const bool all = std::ranges::all_of(shades, [&](const auto& one) {
                const UserId user = (*one.first)->GetUserTable().Me().id;
                // Coding is lossy, so a shade may be off by up to 5: for 100, anything from 95 to
                // 105 will do. All shades must fit in the same round.
                return std::abs(viewer.seenShades.at(toNumber(user)) - one.second) < 6;
            });
            if (all && viewer.seenWidth == width) return true;
        }
        return false;
    }
    bool sees(Attendee& viewer, uint8_t shade, int width = 320) {
        return sees(viewer, {{&teacher, shade}}, width);
    }
};

TEST_P(Video, TheTeacherIsSeenByWhoAsksAlsoByALatecomer) {
    // Nobody can be displayed while his camera is shut; the same call succeeds further down, once
    // the camera is open.
    EXPECT_FALSE(student->VideoDisplay(teacherId));
    EXPECT_TRUE(teacher->VideoOpenCamera());
    EXPECT_FALSE(teacher->VideoOpenCamera());
    EXPECT_THAT(news(teacher), ElementsAre("camera 320 240 10", "video 1"));
    EXPECT_TRUE(teacher->VideoActive(teacherId, true));
    EXPECT_THAT(news(student), ElementsAre("video 1", "main 1 1"));
    EXPECT_EQ(student->GetUser(teacherId)->status & STATUS_CAMERA_OPEN, STATUS_CAMERA_OPEN);
    EXPECT_TRUE(student->VideoDisplay(teacherId));
    EXPECT_TRUE(sees(student, 100));
    EXPECT_TRUE(student->VideoSetAutoSync(true));

    enterLatecomer();
    EXPECT_THAT(latecomer.news(), IsSupersetOf({"video 1", "main 1 1", "sync 1 1"}));
    EXPECT_TRUE(latecomer->VideoDisplay(teacherId));
    EXPECT_TRUE(student->VideoUndisplay(teacherId));
    EXPECT_TRUE(sees(latecomer, 200));
    // The teacher's picture has meanwhile turned to 200, so a value still near 100 proves that
    // nothing reached the student after he stopped displaying it.
    EXPECT_NEAR(student.seenShades[1], 100, 6);

    EXPECT_TRUE(teacher->VideoCloseCamera());
    EXPECT_THAT(news(latecomer), ElementsAre("video gone 1"));
    EXPECT_FALSE(teacher.camera);
}

TEST_P(Video, ALatecomerLearnsWhoseIsTheMainOneAlsoWhenTheCameraWasOpenedAgain) {
    student->VideoOpenCamera();
    deliver();
    EXPECT_TRUE(teacher->VideoActive(studentId, true));
    deliver();
    student->VideoCloseCamera();
    deliver();
    // The student stays the main one across closing and opening, though nobody calls VideoActive
    // again.
    student->VideoOpenCamera();
    enterLatecomer();
    EXPECT_THAT(latecomer.news(), IsSupersetOf({"video 2", "main 2 1"}));

    EXPECT_TRUE(teacher->VideoActive(studentId, false));
    for (Attendee* viewer : {&latecomer, &teacher})
        EXPECT_THAT(news(*viewer), Contains("main 2 0"));
}

TEST_P(Video, TwoAreSeenAtOnce) {
    enterLatecomer();
    for (Attendee* shown : {&teacher, &student}) {
        EXPECT_TRUE((*shown)->VideoOpenCamera());
        deliver();
        EXPECT_TRUE(latecomer->VideoDisplay((*shown)->GetUserTable().Me().id));
    }
    EXPECT_TRUE(sees(latecomer, {{&teacher, 60}, {&student, 180}}));
    // The second pair turns light and dark round, so pictures that were swapped or stuck at the
    // first pair would fail.
    EXPECT_TRUE(sees(latecomer, {{&teacher, 200}, {&student, 90}}));
}

TEST_P(Video, ForcedParametersCountOnlyWithinBounds) {
    teacher->VideoOpenCamera();
    deliver();
    student->VideoDisplay(teacherId);
    student->VideoSendParam(teacherId, {160, 120, 5}); // no affair of a student's
    // The width is still 320, so the wish for 160 by 120 changed nothing while the sender was a
    // plain student.
    EXPECT_TRUE(sees(student, 50));
    teacher->RoomGrantRole2(studentId);
    deliver();
    // Three wishes that must not count: a width of 0, a rate of 0 and an odd width of 161. The
    // next wait still finds 320.
    EXPECT_EQ(student->VideoSendParam(teacherId, {0, 240, 10}), 0);
    student->VideoSendParam(teacherId, {320, 240, 0});
    student->VideoSendParam(teacherId, {161, 120, 5}); // what can't be coded
    EXPECT_TRUE(sees(student, 100));
    student->VideoSendParam(teacherId, {160, 120, 5});
    EXPECT_TRUE(sees(student, 150, 160));
    // The forced rate of 5 also ends up in the teacher's saved settings, as text.
    EXPECT_EQ(teacher.settings["save.video.fps"], "5");
}

TEST_P(Video, TheCameraRunsOnlyWhileItIsWantedInTheRoom) {
    teacher->VideoOpenCamera();
    // Closed again before anything was delivered, so an answer to the opening that arrives late
    // must not start the camera.
    teacher->VideoCloseCamera();
    deliver();
    EXPECT_FALSE(teacher.camera);

    teacher->VideoOpenCamera();
    deliver();
    server.dropAll();
    ASSERT_TRUE(KitClock::passUntil([&] { return !teacher.camera; }));
    // Opening succeeds while the teacher is cut off and takes effect with his second entry; the
    // student likewise has to ask for the picture again.
    EXPECT_TRUE(teacher->VideoOpenCamera()); // for when he is back
    awaitEntry(teacher, 2);
    awaitEntry(student, 2);
    EXPECT_TRUE(student->VideoDisplay(teacherId));
    EXPECT_TRUE(sees(student, 60));

    teacher->RoomLeave(false);
    EXPECT_THAT(news(student), Contains("video gone 1"));
    EXPECT_FALSE(teacher.camera);
}

INSTANTIATE_TEST_SUITE_P(On, Video, servers, serverName);

} // namespace
