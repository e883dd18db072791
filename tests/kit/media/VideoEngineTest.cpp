/*
 * Takes camera pictures through the encoder into packets, and packets back to a screen. The
 * teacher films and collects its packets in sent; tests check them or hand them to the student,
 * whose screen shows user 1. The kit's clock is held, so tests move time with advance(), and
 * filmUntil() needs a capture that has been started. Other tests feed a single channel, damage
 * packets, exchange cameras, or run the desktop encoder and decoder without an engine.
 */
#include <filesystem>
#include <fstream>
#include <random>

#include "kit/base/codec/AvcFormat.h"
#include "kit/base/core/WireMessage.h"
#include "kit/media/CVmMultimediaManager.h"
#include "kit/media/MediaEngines.h"
#include "kit/media/codec/h264_coderbase.h"
#include "kit/media/video/CVmVideoChannel.h"
#include "kit/media/video/VideoPacket.h"
#include "support/kit/KitTest.h"
#include "support/kit/SampleStream.h"
#include "support/media/Speech.h"
#include "support/media/Viewer.h"

using testing::ElementsAre;

namespace {

using Packet = Viewer::Packet;

// Width and height are only what the message claims, so a test can announce sizes that do not fit
// the stream.
Packet setsOf(const SampleStream& stream, uint16_t width, uint16_t height) {
    CDataPackage package;
    EXPECT_EQ(
        encodeMessage(
            VideoParameterSets{width, height, 0x2019, {stream.record.begin(), stream.record.end()}},
            package),
        RESULT_OK);
    return {VIDEO_PARAMETER_SETS, package.FlattenPackage()};
}

// Puts twelve bytes in the manner of an RTP header before the units: byte 3 holds the picture
// number and byte 7 the time in milliseconds. Each has a single byte here, so both must stay below
// 256.
Packet frameOf(const SampleStream& stream, int number, char time = 0) {
    const auto& picture = stream.pictures[number];
    return {picture.keyFrame ? VIDEO_KEY_FRAME : VIDEO_DELTA_FRAME,
            std::string{'\x80', 98, 0, char(number), 0, 0, 0, time, 0, 0, 0, 1} +
                std::string(picture.units.begin(), picture.units.end())};
}

class VideoEngine : public KitTest {
protected:
    VideoEngine() {
        KitClock::hold();
        student.engine.BindRender(1, &screen);
    }

    /// Films a picture with a dark top and a bright bottom, 40 ms a turn, until the condition
    /// holds.
    testing::AssertionResult filmUntil(const std::function<bool()>& condition) {
        std::vector<uint8_t> picture(planarSize(160, 120), 128);
        // The inner fill returns where it stopped, so the first 60 rows get 50 and the next 60 get
        // 200. The chroma behind them stays at the neutral 128.
        std::fill_n(std::fill_n(picture.begin(), 160 * 60, 50), 160 * 60, 200);
        return beatUntil([&] {
            teacher.camera->OnVideoData({160, 120, ColorFormat::Nv12}, picture);
            std::this_thread::sleep_for(2ms); // the encoder takes a picture every 5 ms
            advance(40ms);
            return condition();
        });
    }
    std::vector<int> firstTypes(size_t count) {
        // Cleared first, so that sent[0] is the first packet after the call, which callers rely
        // on. Surplus packets are cut off below; missing ones are padded with zeros and fail the
        // comparison.
        teacher.sent.clear();
        EXPECT_TRUE(filmUntil([&] { return teacher.sent.size() >= count; }));
        std::vector<int> types;
        for (const Packet& packet : teacher.sent) types.push_back(packet.type);
        types.resize(count);
        return types;
    }

    const VideoCaptureParam small{.Width = 128, .Height = 96, .frameRate = 45};
    Screen screen, mirror;
    Viewer teacher{1};
    Viewer student{2};
};

} // namespace

TEST_F(VideoEngine, ACameraPictureReachesTheOtherSideAndFFmpegPlaysIt) {
    teacher.engine.BindRender(1, &mirror);
    const int level = 2;
    teacher.engine.SetOption(AV_ENGINE_VIDEO_SEND_LEVEL, &level);
    ASSERT_EQ(teacher.engine.StartCapture(small), RESULT_OK);
    EXPECT_THAT(firstTypes(4), ElementsAre(8, 4, 5, 5));
    // Sizes come low byte first: 0x80, 0 is 128 and 0x60, 0 is 96. 0x1E is the rate of 30 that the
    // query below reports, although 45 was asked for.
    EXPECT_EQ(teacher.sent[0].bytes.substr(0, 6), std::string("\x80\0\x60\0\x1E\x20", 6));
    EXPECT_EQ(teacher.sent[2].bytes.substr(0, 4), std::string("\x80\x62\0\1", 4));
    EXPECT_EQ(mirror.last().format.width, 128);

    for (const Packet& packet : teacher.sent) student.receive(1, packet);
    ASSERT_TRUE(beatUntil([&] { return screen.count > 0; }));
    const auto [format, bytes] = screen.last();
    EXPECT_EQ(format.height, 96);
    EXPECT_NEAR(bytes[128 * 10], 50, 4);
    EXPECT_NEAR(bytes[128 * 90], 200, 4);
    VideoCodecParamQuery query{.userId = 1};
    student.engine.GetOption(AV_ENGINE_VIDEO_CODEC_PARAM_QUERY, &query);
    EXPECT_EQ((std::array{query.width, query.frameRate, query.sendLevel, query.cropOrNarrow}),
              (std::array{128, 30, 2, 1}));

    std::vector<uint8_t> stream;
    // Eight bytes stand before the record of the parameter sets (type 8) and twelve before a
    // frame. ffmpeg's raw h264 input expects start codes, so the units are converted first.
    for (const Packet& packet : teacher.sent)
        ConvertToStartCodes(std::vector<uint8_t>(packet.bytes.begin() + (packet.type == 8 ? 8 : 12),
                                                 packet.bytes.end()),
                            stream);
    const auto path = std::filesystem::temp_directory_path() / ("h264" + std::to_string(getpid()));
    std::ofstream(path) << std::string(stream.begin(), stream.end());
    const std::string pictures =
        outputOf("ffmpeg -v error -f h264 -i " + path.string() + " -f rawvideo -");
    std::filesystem::remove(path);
    // Every packet but the first, the parameter sets, must yield one picture.
    ASSERT_EQ(pictures.size(), bytes.size() * (teacher.sent.size() - 1));
    EXPECT_NEAR(static_cast<uint8_t>(pictures[128 * 90]), 200, 4);
}

TEST_F(VideoEngine, ParameterSetsGoOutAgainWhenAskedForAndWithANewShape) {
    teacher.engine.StartCapture(small);
    firstTypes(3);
    teacher.sent.clear();
    teacher.engine.ForceKeyFrame(true);
    EXPECT_TRUE(filmUntil([&] { return std::ranges::count(teacher.sent, 8, &Packet::type) > 0; }));

    teacher.engine.ApplyChange({.capture = small, .cropMode = 1});
    EXPECT_THAT(firstTypes(2), ElementsAre(8, 4));
    // Byte 2 is the low byte of the height: 128 * 9 / 16 = 72 rows, rounded up to 5 macroblocks of
    // 16, where 96 stood before.
    EXPECT_EQ(teacher.sent[0].bytes[2], 80); // 9/16 of the width, in whole macroblocks
    teacher.engine.ApplyChange({.capture = {.Width = 64, .Height = 48, .frameRate = 10}});
    EXPECT_THAT(firstTypes(2), ElementsAre(8, 4));
    EXPECT_THAT(teacher.status, ElementsAre(CAMERA_AVAILABLE, CAMERA_STARTED));
}

TEST_F(VideoEngine, AFullNetworkHoldsTheEncoderAndLosesNothing) {
    teacher.engine.StartCapture(small);
    teacher.networkFull = true;
    EXPECT_TRUE(filmUntil([turns = 0]() mutable { return ++turns > 50; }));
    teacher.networkFull = false;
    advance(50ms);
    // One beat without a new picture, so whatever goes out now had been waiting. Of the 51
    // pictures filmed, only a few packets may have piled up.
    mainThread()->OnHeartBeat();
    EXPECT_LE(teacher.sent.size(), 4u);
    ASSERT_TRUE(filmUntil([&] { return !teacher.sent.empty(); }));
    EXPECT_EQ(teacher.sent[0].type, VIDEO_PARAMETER_SETS);
}

TEST_F(VideoEngine, AfterALongStallTheStreamBeginsAnew) {
    teacher.engine.StartCapture(small);
    firstTypes(3);
    teacher.sent.clear();
    teacher.networkFull = true;
    EXPECT_TRUE(filmUntil([turns = 0]() mutable { return ++turns > 25; }));
    advance(5s);
    teacher.networkFull = false;
    // The first key frame was cleared from sent, so this one (type 4) is new. Fewer than 10
    // packets in all means that the 26 pictures filmed during the stall were not all sent.
    EXPECT_TRUE(filmUntil([&] { return std::ranges::count(teacher.sent, 4, &Packet::type) > 0; }));
    EXPECT_LT(teacher.sent.size(), 10u);
}

TEST_F(VideoEngine, ABacklogIsNotShownAndLaterFramesWaitForTheirTime) {
    const SampleStream stream(64, 48, 5, "keyint=3:scenecut=0");
    CVmVideoChannel channel(1, &screen);
    // Decodes once by hand after each packet. The result is the total shown so far, not what this
    // packet added.
    const auto shownAfter = [&](const Packet& packet) {
        channel.PushPacket(packet.type, CDataPackage::Copy(packet.bytes));
        channel.OnDecode();
        return screen.count.load();
    };
    advance(1s);
    shownAfter(setsOf(stream, 64, 48));
    for (const int number : {0, 1, 2})
        EXPECT_EQ(shownAfter(frameOf(stream, number, char(10 + 40 * number))), 1);
    // Pictures 1 and 2 came in the same instant as picture 0 and still wait for their time. With
    // keyint=3, picture 3 is a key frame that needs neither, so it is shown at once in their
    // place.
    EXPECT_EQ(shownAfter(frameOf(stream, 3, char(130))), 2);
    // Picture 4 is stamped 40 ms after picture 3 and comes out after 32 ms, not yet after 31. The
    // last call shows it although it returns false.
    advance(31ms);
    EXPECT_EQ(shownAfter(frameOf(stream, 4, char(170))), 2);
    advance(1ms);
    EXPECT_FALSE(channel.OnDecode());
    EXPECT_EQ(screen.count, 3);
}

TEST_F(VideoEngine, PicturesOfOtherLayoutsComeOutUprightInTheirColours) {
    constexpr size_t luma = 128 * 96;
    teacher.engine.BindRender(1, &mirror);
    teacher.engine.StartCapture(small);

    std::vector<uint8_t> planes(luma * 3 / 2, 60);
    // The first chroma plane holds 200 and the second 60, yet the mirror's chroma must begin with
    // 60 and end with 200, so this layout has its planes the other way round. The mirror is read
    // right after the call and must be drawn within it.
    std::fill_n(planes.begin() + luma, luma / 4, 200);
    teacher.camera->OnVideoData({128, 96, ColorFormat::Yuv420Too}, planes);
    EXPECT_EQ(mirror.last().bytes.at(luma), 60);
    EXPECT_EQ(mirror.last().bytes.back(), 200);

    // The negative height says that the rows start at the bottom: the first half in memory is
    // white and must become the lower half.
    std::vector<uint8_t> bottomUp(160 * 120 * 3);
    std::fill_n(bottomUp.begin(), bottomUp.size() / 2, 255);
    teacher.camera->OnVideoData({160, -120, ColorFormat::Bgr24}, bottomUp);
    EXPECT_LT(mirror.last().bytes.at(0), 30);
    EXPECT_GT(mirror.last().bytes.at(luma - 1), 220);
}

TEST_F(VideoEngine, APreviewSharesTheCameraAndAReleaseEndsBothWhileItFilms) {
    teacher.filmsByItself = true;
    for (int round = 0; round < 5; ++round) {
        auto* engine = static_cast<CVmVideoEngine*>(GetVideoEngine());
        engine->Init(&teacher, 1);
        auto& manager = CVmMultimediaManager::Instance();
        CDevice* camera = engine->GetCameras()->GetDeviceAt(0);
        const auto goesOn = [&](Screen& shown) {
            return beatUntil([&, before = shown.count.load()] { return shown.count > before; });
        };
        ASSERT_TRUE(manager.StartPreview(camera, &screen));
        EXPECT_TRUE(goesOn(screen));

        engine->BindRender(1, &mirror);
        ASSERT_EQ(engine->StartCapture(small), RESULT_OK);
        EXPECT_TRUE(goesOn(screen) && goesOn(mirror));
        EXPECT_EQ(screen.last().format.width, small.Width);
        manager.StopPreview();
        // A further picture on the mirror gives the stopped preview its chance to show one too,
        // which the unchanged count rules out.
        const int previewed = screen.count;
        EXPECT_TRUE(goesOn(mirror));
        EXPECT_EQ(screen.count, previewed);

        ASSERT_TRUE(manager.StartPreview(camera, &screen));
        // Preview and capture are both still running here, and the camera is filming. The engine
        // pointer must not be used afterwards, so the next round fetches it anew.
        ReleaseVideoEngine();
        EXPECT_EQ(teacher.camera, nullptr);
    }
}

TEST_F(VideoEngine, AfterALossOrBadPacketsTheNextKeyFramePlays) {
    const SampleStream stream(64, 48, 7, "keyint=5:scenecut=0"), larger(128, 96, 1);
    // Picture n has a brightness of 50 + n, so picture 5 is known by a value near 55. The width
    // tells it from the larger stream.
    const auto shows = [&](int number) {
        return beatUntil([&] {
            const auto [format, bytes] = screen.last();
            return format.width == 64 && std::abs(bytes[0] - 50 - number) <= 1;
        });
    };
    student.receive(1, setsOf(stream, 64, 48));
    // Picture 2 is lost, so 3 and 4 have nothing to build on. Picture 5 is a key frame through
    // keyint=5, which leaves 0, 1 and 5: three pictures.
    for (const int number : {0, 1, 3, 4, 5}) student.receive(1, frameOf(stream, number));
    EXPECT_TRUE(shows(5));
    student.engine.UnbindRender(1);
    EXPECT_EQ(screen.count, 3);

    student.engine.BindRender(1, &screen);
    std::mt19937 random(1);
    const Packet good[] = {setsOf(stream, 64, 48), setsOf(larger, 64, 0), setsOf(larger, 1, 1),
                           frameOf(stream, 0),     frameOf(stream, 1),    frameOf(larger, 0)};
    for (int i = 0; i < 2000; ++i) {
        // The fixed seed repeats the same damage in each run. Every third packet gets a length
        // from 0 to 29 and every odd one a random byte; the others go out whole, among them sets
        // with a false size. An empty packet is left alone, since the remainder by its size would
        // divide by zero.
        Packet bad = good[random() % std::size(good)];
        if (i % 3 == 0) bad.bytes.resize(random() % 30);
        if (i % 2 && !bad.bytes.empty()) bad.bytes[random() % bad.bytes.size()] = char(random());
        student.receive(1, bad);
        if (i % 20 == 0) std::this_thread::sleep_for(5ms); // so that some are decoded
    }
    student.receive(1, good[0]);
    student.receive(1, frameOf(stream, 0));
    const int before = screen.count;
    student.receive(1, frameOf(stream, 0));
    // A higher count alone might come from a damaged picture, so the last one shown must also look
    // like picture 0.
    EXPECT_TRUE(beatUntil([&] { return screen.count > before; }) && shows(0));
}

TEST_F(VideoEngine, CamerasAreChosenAndReplacedWhenTheyGo) {
    Viewer viewer(3, {"broken", "front", "back"});
    EXPECT_EQ(viewer.engine.StartCapture({.Width = 1921, .Height = 1080}), RESULT_FAILURE);
    EXPECT_EQ(viewer.engine.StartCapture({}), RESULT_FAILURE);
    ASSERT_EQ(viewer.engine.StartCapture(small), RESULT_OK);
    EXPECT_EQ(viewer.defaultCamera, "front");
    const std::vector<uint8_t> few(100);
    // 128 by 96 in this layout takes 128 * 96 * 3 / 2 = 18432 bytes, so 100 are refused.
    EXPECT_EQ(viewer.camera->OnVideoData({128, 96, ColorFormat::Yuv420}, few), RESULT_FAILURE);
    EXPECT_EQ(viewer.camera->OnVideoData({0, 0, ColorFormat::Nv12}, few), RESULT_FAILURE);

    // The front camera disappears while it films, and the refresh alone must bring in the other
    // one.
    viewer.cameras = {"back"};
    viewer.engine.GetCameras()->RefreshDevices();
    EXPECT_EQ(viewer.defaultCamera, "back");
    viewer.engine.StopCapture();
    viewer.engine.StartCapture(small); // now on the active one
    viewer.engine.StopCapture();
    EXPECT_EQ(viewer.camera, nullptr);

    viewer.engine.StartCapture(small);
    viewer.cameras.clear();
    viewer.engine.GetCameras()->RefreshDevices();
    EXPECT_EQ(viewer.camera, nullptr);
    EXPECT_EQ(viewer.status.back(), CAMERA_NONE);
    EXPECT_EQ(viewer.engine.StartCapture(small), RESULT_FAILURE);
}

TEST(DesktopCoder, ALargeScreenIsReducedAndComesOutUprightInRgb) {
    // Small desktops lose only an odd column or row: 321 by 201 becomes 320 by 200. Larger ones
    // shrink to whole macroblocks: 1366 by 768 becomes 68 by 38 of them, which is 1088 by 608.
    for (const auto [width, height, toWidth, toHeight] : {std::array{320, 200, 320, 200},
                                                          {321, 201, 320, 200},
                                                          {1366, 768, 1088, 608},
                                                          {1440, 900, 1056, 672}}) {
        std::vector<uint8_t> desktop(size_t{3} * width * height);
        for (size_t i = 0; i < desktop.size() / 2; i += 3) desktop[i] = 255; // a blue bottom
        H264_ENCODER encoder(3, width, height, true);
        std::span<const uint8_t> frame, record, picture;
        bool isKey = false;
        // The same desktop yields nothing now and a key frame two calls later, so false from
        // Encode need not mean bad input. The 99 bytes in between are too few for any of the
        // sizes.
        EXPECT_FALSE(encoder.Encode(frame, desktop, isKey));
        EXPECT_FALSE(encoder.Encode(frame, std::span(desktop).first(99), isKey));
        ASSERT_TRUE(encoder.Encode(frame, desktop, isKey) && isKey && encoder.GetParamSets(record));

        H264_DECODER decoder(3, encoder.GetEncodeWidth(), encoder.GetEncodeHeight());
        ASSERT_TRUE(decoder.SetParamSets(record) && decoder.Decode(picture, frame, true));
        int gotWidth = 0, gotHeight = 0;
        decoder.GetVideoSize(gotWidth, gotHeight);
        EXPECT_EQ(std::pair(gotWidth, gotHeight), std::pair(toWidth, toHeight));
        EXPECT_EQ(picture.size(), size_t{3} * toWidth * toHeight);
        // Byte 2 is the blue of the top left pixel in RGB, the last byte that of the bottom right.
        // A picture left upside down would swap the two values.
        EXPECT_LT(picture[2], 20);
        EXPECT_GT(picture.back(), 230);
    }
}
