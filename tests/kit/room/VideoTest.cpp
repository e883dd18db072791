#include "kit/base/codec/IColorSpaceZoom.h"
#include "support/kit/RoomTest.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

class Video : public RoomTest<> {
protected:
    Video() { enterBoth(); }

    /// Holds a plain picture before the teacher's camera until the viewer has it.
    bool sees(Attendee& viewer, uint8_t shade, int width = 320) {
        const std::vector<uint8_t> picture(320 * 240 * 3 / 2, shade);
        const VideoCaptureParam format{
            .Width = 320, .Height = 240, .colorFormat = static_cast<int>(ColorFormat::Yuv420)};
        // The coders' threads don't go by the held clock.
        const auto giveUp = KitClock::systemNow() + 20s;
        while (teacher.camera && KitClock::systemNow() < giveUp) {
            teacher.camera->OnVideoData(format, picture);
            std::this_thread::sleep_for(5ms);
            KitClock::pass(100ms);
            if (viewer.seenWidth == width && std::abs(viewer.seenShade - shade) < 6) return true;
        }
        return false;
    }
};

TEST_F(Video, TheTeacherIsSeenByWhoAsksAlsoByALatecomer) {
    EXPECT_FALSE(student->VideoDisplay(teacherId));
    EXPECT_TRUE(teacher->VideoOpenCamera());
    EXPECT_FALSE(teacher->VideoOpenCamera());
    EXPECT_THAT(news(teacher), ElementsAre("camera 320 240", "video 1"));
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
    EXPECT_NEAR(student.seenShade, 100, 6);

    EXPECT_TRUE(teacher->VideoCloseCamera());
    EXPECT_THAT(news(latecomer), ElementsAre("video gone 1"));
    EXPECT_FALSE(teacher.camera);
}

TEST_F(Video, ForcedParametersCountOnlyWithinBounds) {
    teacher->VideoOpenCamera();
    deliver();
    student->VideoDisplay(teacherId);
    EXPECT_EQ(student->VideoSendParam(teacherId, {0, 240, 10}), 0);
    student->VideoSendParam(teacherId, {320, 240, 0});
    EXPECT_TRUE(sees(student, 100));
    student->VideoSendParam(teacherId, {160, 120, 5});
    EXPECT_TRUE(sees(student, 150, 160));
    EXPECT_EQ(teacher.settings["save.video.fps"], "5");
}

TEST_F(Video, TheCameraRunsOnlyWhileItIsWantedInTheRoom) {
    teacher->VideoOpenCamera();
    teacher->VideoCloseCamera();
    deliver();
    EXPECT_FALSE(teacher.camera);

    teacher->VideoOpenCamera();
    deliver();
    server.dropAll();
    ASSERT_TRUE(KitClock::passUntil([&] { return !teacher.camera; }));
    EXPECT_TRUE(teacher->VideoOpenCamera()); // for when he is back
    awaitEntry(teacher, 2);
    awaitEntry(student, 2);
    EXPECT_TRUE(student->VideoDisplay(teacherId));
    EXPECT_TRUE(sees(student, 60));

    teacher->RoomLeave(false);
    EXPECT_THAT(news(student), Contains("video gone 1"));
    EXPECT_FALSE(teacher.camera);
}

} // namespace
