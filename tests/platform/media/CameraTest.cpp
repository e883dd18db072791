/*
 * Tests the camera with its built-in pattern, a picture file and a device that is none. Pictures
 * arrive on another thread and are collected by the fixture, while the test moves the held clock
 * in small steps and lets pending work settle after each.
 */
#include "platform/media/Camera.h"

#include <gtest/gtest.h>

#include <QSemaphore>
#include <thread>

#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "support/Hands.h"

namespace platform {
namespace {

struct CameraTest : testing::Test {
    CameraTest() { Clock::hold(QDateTime::currentDateTime()); }
    ~CameraTest() override { Clock::release(); }

    void start(const QString& device, const QSize& size) {
        camera.start({device, size, 10, [this, main = std::this_thread::get_id()](auto& picture) {
                          EXPECT_NE(std::this_thread::get_id(), main);
                          pictures.push_back(picture);
                      }});
    }
    static void passOneSecond() {
        // 20 steps of 50 ms make one second, ten pictures at the rate asked for in start().
        for (int step = 0; step < 20; ++step) {
            Clock::advance(50ms);
            hands::settle();
        }
    }

    std::vector<PlanarPicture> pictures;
    Camera camera;
};

TEST_F(CameraTest, SendsAMovingPatternAtTheWantedSizeAndRateUntilItIsStopped) {
    start("pattern", {177, 144});
    passOneSecond();
    ASSERT_EQ(pictures.size(), 10u);
    // The odd width 177 becomes 176.
    EXPECT_EQ(pictures[0].size, QSize(176, 144));
    EXPECT_TRUE(pictures[0].isWhole());
    EXPECT_NE(pictures[0].luma, pictures[1].luma);

    QSemaphore busy;
    // Holds the camera's queue while a second passes, so that work is still waiting when stop() is
    // called; none of it may deliver a picture afterwards.
    onQueue("camera", [&] { busy.acquire(); });
    Clock::advance(1s);
    camera.stop();
    busy.release();
    passOneSecond();
    EXPECT_EQ(pictures.size(), 10u);
}

TEST_F(CameraTest, SeesTheFileOfTheSettingAndFailsWithoutADevice) {
    QImage red(100, 100, QImage::Format_RGB32);
    red.fill(Qt::red);
    setSetting("camera", cachesFolder() + "/red.png");
    red.save(setting("camera"));
    start(Camera::devices().first(), {64, 48});
    passOneSecond();
    ASSERT_FALSE(pictures.empty());
    // At 64x48 a chroma plane is 32 wide and 24 high, so row 12, column 16 is its middle. Pure red
    // gives about 240 there.
    EXPECT_NEAR(uchar(pictures[0].chromaR[12 * 32 + 16]), 240, 2);

    int failures = 0;
    camera.onFailure = [&] { ++failures; };
    // The file can be opened but is no camera; the failure must be told once, not with each
    // picture due.
    start("/dev/null", {64, 48});
    passOneSecond();
    EXPECT_EQ(failures, 1);
    EXPECT_FALSE(camera.isRunning());
}

} // namespace
} // namespace platform
