/*
 * Feeds made-up video frames, desktop pictures and camera images to OVVideoView and judges the
 * outcome by its pixels. A frame may be handed to OVVideoRender on another thread; it reaches the
 * fixture's callback, which notes user and brightness and passes it to the view, once the main
 * thread handles its events. That is why colourAt() settles before it looks. The clock is held, so
 * the camera delivers only when a test advances it.
 */
#include <gmock/gmock.h>

#include <thread>

#include "kit/facade/video/OVCameraEngine.h"
#include "kit/facade/video/OVDesktopShareRender.h"
#include "kit/facade/video/OVVideoRender.h"
#include "kit/facade/views/OVMovieGLView.h"
#include "kit/facade/views/OVVideoView.h"
#include "kit/media/VideoRecords.h"
#include "platform/core/Device.h"
#include "support/Hands.h"

namespace {

using namespace std::chrono_literals;
using platform::Clock;
using testing::ElementsAre;

// Planar YUV with chroma at half size each way: 16 x 16 gives 256 bytes of luma and 64 each of u
// and v. Each resize fills only the bytes it adds.
std::vector<uint8_t> planes(QSize size, uint8_t y, uint8_t u = 128, uint8_t v = 128) {
    const size_t luma = size_t(size.width()) * size.height();
    std::vector<uint8_t> bytes(luma, y);
    bytes.resize(luma * 5 / 4, u);
    bytes.resize(luma * 3 / 2, v);
    return bytes;
}

class Video : public testing::Test, public platform::Living {
protected:
    Video() {
        Clock::hold(QDateTime::currentDateTime());
        ui::Window::shared().show();
        view = ui::Window::shared().addOverlay<OVVideoView>(this, QRectF(0, 0, 400, 300));
    }

    QColor colourAt(int x, int y) {
        hands::settle();
        view->layoutIfNeeded();
        return view->snapshot(1).pixelColor(x, y);
    }

    OVVideoView* view;
    std::vector<std::pair<qint64, int>> came; // whose frame, and how bright
    // Optional, so that a test can destroy it while a frame is still waiting.
    std::optional<OVVideoRender> render{std::in_place,
                                        [this](qint64 user, const OVVideoFrame& frame) {
                                            came.emplace_back(user, uchar(frame.luma[0]));
                                            view->renderVideoFrame(frame);
                                        }};
};

TEST_F(Video, ALaggingMainThreadGetsTheNewestWholeFrameOfEachUser) {
    std::thread([&] {
        for (uint8_t y = 1; y <= 100; ++y)
            render->renderVideo(y % 2, {16, 16}, planes({16, 16}, y));
        // Neither may replace the 100 that waits: the first has 384 bytes where 16 x 18 needs 432,
        // the second a size whose product looks right though both sides are negative.
        render->renderVideo(0, {16, 18}, planes({16, 16}, 200));
        render->renderVideo(0, {-16, -16}, planes({16, 16}, 200));
    }).join();
    hands::settle();
    EXPECT_THAT(came, ElementsAre(std::pair(1, 99), std::pair(0, 100)));

    render->renderVideo(0, {16, 16}, planes({16, 16}, 1));
    render.reset();
    hands::settle();
    EXPECT_EQ(came.size(), 2u);
}

TEST_F(Video, IsDrawnInFullRangeAlsoAtAnOddWidthButNotInTheBackground) {
    // In full range v = 178 is 50 above the middle: red is 100 + 1.402 * 50 = 170, green 100 -
    // 0.714 * 50 = 64, and blue stays 100.
    render->renderVideo(1, {175, 144}, planes({175, 144}, 100, 128, 178));
    const QColor seen = colourAt(200, 150);
    EXPECT_NEAR(seen.red(), 170, 2);
    EXPECT_NEAR(seen.green(), 64, 2);
    EXPECT_NEAR(seen.blue(), 100, 2);

    platform::Lifecycle::shared().willResignActive();
    render->renderVideo(1, {16, 16}, planes({16, 16}, 255));
    EXPECT_EQ(colourAt(200, 150), seen);
    platform::Lifecycle::shared().didBecomeActive();
    render->renderVideo(1, {16, 16}, planes({16, 16}, 255));
    EXPECT_EQ(colourAt(200, 150), Qt::white);
}

TEST_F(Video, KeepsItsShapeAsAskedAndTakesTurnsWithTheDesktop) {
    using enum OVVideoViewContentMode;
    // A 2:1 frame in 400 x 300: filling takes the height of 300 and is 600 wide, fitting takes the
    // width of 400 and is 200 high.
    for (const auto& [mode, place] : {std::pair{Stretch, QRectF(0, 0, 400, 300)},
                                      {RatioFill, {-100, 0, 600, 300}},
                                      {RatioFit, {0, 50, 400, 200}}}) {
        view->setVideoViewContentMode(mode);
        render->renderVideo(1, {32, 16}, planes({32, 16}, 255));
        EXPECT_EQ(colourAt(200, 150), Qt::white);
        EXPECT_EQ(view->movieGLView()->frame(), place);
    }

    // Nine bytes are too few for 2 x 2 pixels, so the video stays, but they make three red ones in
    // 1 x 3.
    std::vector<uint8_t> desktop{255, 0, 0, 255, 0, 0, 255, 0, 0};
    view->renderAsVideoByImage(OVDesktopShareRender::renderDesktopShare(desktop, 2, 2));
    EXPECT_EQ(colourAt(200, 150), Qt::white);
    view->renderAsVideoByImage(OVDesktopShareRender::renderDesktopShare(desktop, 1, 3));
    // Overwritten before drawing, to show that the picture holds its own pixels.
    desktop.assign(9, 0);
    EXPECT_EQ(colourAt(200, 150), Qt::red);
    EXPECT_EQ(colourAt(20, 150), Qt::black);

    render->renderVideo(1, {32, 16}, planes({32, 16}, 255));
    EXPECT_EQ(colourAt(200, 20), Qt::black);
}

TEST_F(Video, TheCameraFeedsItsSinkInTheSizeClassOfTheWidthUntilItIsStopped) {
    struct : IVideoDataSink {
        int OnVideoData(const VideoCaptureParam& format, std::span<const uint8_t> data) override {
            EXPECT_EQ(format.colorFormat, 22);
            EXPECT_EQ(std::ssize(data), format.Width * format.Height * 3 / 2);
            sizes.emplace_back(format.Width, format.Height);
            return 0;
        }
        std::vector<QSize> sizes;
    } sink;
    auto& engine = OVCameraEngine::shareInstance();
    // 360 and 361 lie on either side of a limit; 360 is asked for upright, which turns 352 x 288
    // around, and 1281 falls back to 352 x 288.
    for (const int width : {199, 360, 361, 1281}) {
        engine.landscape = width != 360;
        ASSERT_TRUE(
            engine.StartCaptureVideo({.width = width, .sink = OVVideoRender::captureOutput(sink)}));
        view->setUpPreviewLayer();
        Clock::advance(70ms);
        EXPECT_NE(colourAt(200, 150), Qt::black);
    }
    engine.stopVideoCapture();
    Clock::advance(1s);
    view->reMovePreviewLayer();

    EXPECT_EQ(colourAt(200, 150), Qt::black);
    EXPECT_THAT(sink.sizes,
                ElementsAre(QSize(192, 144), QSize(288, 352), QSize(640, 480), QSize(352, 288)));
}

} // namespace
