/*
 * Checks the picture converters for colour layout, size and vertical flip. Pictures are built in
 * memory, passed through Init and ConvertFrame, and compared with bytes computed separately or
 * with single known pixels. The general converter, the RGB565 table converter and the wrapper,
 * which accepts targets of both kinds, share this order of calls; a successful Init has to come
 * before ConvertFrame.
 */
#include <gmock/gmock.h>

#include "kit/base/codec/CVmVideoColorZoom.h"
#include "kit/base/codec/CVmVideoColorZoom420To565.h"
#include "kit/base/codec/CVmVideoColorZoomWrapper.h"

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

namespace {

/// One picture in the given colours, without gaps.
Bytes plainPicture(int width, int height, int color, std::array<uint8_t, 3> rgb,
                   std::array<uint8_t, 3> yuv) {
    const auto pixels = static_cast<size_t>(width) * static_cast<size_t>(height);
    // Chroma is rounded up for odd sizes: 41 x 31 pixels have 21 x 16 = 336 samples in each chroma
    // plane.
    const auto pairs = static_cast<size_t>((width + 1) / 2);
    const size_t chroma = pairs * static_cast<size_t>((height + 1) / 2);
    Bytes picture;
    const auto repeat = [&](size_t count, std::initializer_list<uint8_t> pixel) {
        for (size_t i = 0; i < count; ++i) picture.insert(picture.end(), pixel);
    };
    const auto [r, g, b] = rgb;
    const auto [y, u, v] = yuv;
    switch (color) {
        case ColorFormat::Bgr24:
            repeat(pixels, {b, g, r});
            break;
        case ColorFormat::Rgb24:
            repeat(pixels, {r, g, b});
            break;
        case ColorFormat::Rgba:
            repeat(pixels, {r, g, b, 255});
            break;
        case ColorFormat::Bgra:
            repeat(pixels, {b, g, r, 255});
            break;
        case ColorFormat::Yuyv:
            // Two pixels share four bytes, so a row of odd width ends in a full pair: 41 pixels
            // take 84 bytes.
            repeat(pairs * height, {y, u, y, v});
            break;
        case ColorFormat::Uyvy:
            repeat(pairs * height, {u, y, v, y});
            break;
        default:
            // The remaining layouts start with a plane of luma; the second switch appends their
            // chroma.
            repeat(pixels, {y});
    }
    // Planar layouts hold all of U before V, while NV12 and NV21 interleave them in opposite
    // orders. Packed layouts are already complete here.
    switch (color) {
        case ColorFormat::Yuv420:
        case ColorFormat::Yuv420Too:
            repeat(chroma, {u}), repeat(chroma, {v});
            break;
        case ColorFormat::Nv12:
            repeat(chroma, {u, v});
            break;
        case ColorFormat::Nv21:
            repeat(chroma, {v, u});
            break;
        default:
            break;
    }
    return picture;
}

} // namespace

TEST(ColorSpaceZoom, KeepsColoursBetweenAllLayoutsAtAnySize) {
    using namespace ColorFormat;
    const std::array<uint8_t, 3> rgb{200, 60, 30}, yuv{101, 94, 187};
    // Bgra, Uyvy, Nv12 and Nv21 are tried as sources only. The sizes cover an unchanged picture, a
    // width of 642 that isn't a multiple of 16, a slight widening, and odd sizes on both sides.
    for (int from : {Bgr24, Rgba, Bgra, Yuyv, Uyvy, Yuv420, Yuv420Too, Nv21, Nv12, Rgb24})
        for (int to : {Bgr24, Rgba, Yuyv, Yuv420, Yuv420Too, Rgb24})
            for (auto [w, h, toW, toH] : {std::array{64, 48, 64, 48},
                                          {642, 38, 642, 38},
                                          {30, 22, 32, 22},
                                          {41, 31, 17, 9}}) {
                SCOPED_TRACE(testing::Message() << from << " to " << to << ", " << w << " x " << h
                                                << " to " << toW << " x " << toH);
                // A block of its own size shows what is read behind the end.
                const Bytes source = plainPicture(w, h, from, rgb, yuv);
                CVmVideoColorZoom zoom;
                ASSERT_EQ(zoom.Init({w, h, from}, {toW, toH, to}, false), RESULT_OK);
                std::span<const uint8_t> target;
                ASSERT_EQ(zoom.ConvertFrame(source, target), RESULT_OK);

                const Bytes expected = plainPicture(toW, toH, to, rgb, yuv);
                ASSERT_EQ(target.size(), expected.size());
                // Only the largest difference is checked, so a wrong picture gives one failure
                // instead of one per byte. The limit of 12 absorbs rounding in the colour
                // conversion.
                int worst = 0;
                for (size_t i = 0; i < expected.size(); ++i)
                    worst = std::max(worst, std::abs(target[i] - expected[i]));
                EXPECT_LE(worst, 12);
            }
}

TEST(ColorSpaceZoom, TurnsEveryPlaneUpsideDown) {
    // Two rows of planes: the upper half white, the lower one red.
    Bytes source(16 * 8 * 3 / 2);
    std::fill_n(source.begin(), 16 * 4, 235);
    std::fill_n(source.begin() + 16 * 4, 16 * 4, 81);
    // Both chroma planes are made neutral first, then their lower halves are overwritten with red.
    // Each has 8 x 4 samples: U starts at 128 and V at 160, so the lower halves begin at 144 and
    // 176.
    std::fill_n(source.begin() + 16 * 8, 64, 128);
    std::fill_n(source.begin() + 16 * 8 + 16, 16, 90);
    std::fill_n(source.begin() + 16 * 8 + 48, 16, 240);

    CVmVideoColorZoom zoom;
    ASSERT_EQ(zoom.Init({16, 8, ColorFormat::Yuv420}, {16, 8, ColorFormat::Rgb24}, true),
              RESULT_OK);
    std::span<const uint8_t> target;
    ASSERT_EQ(zoom.ConvertFrame(source, target), RESULT_OK);
    // The red half must now be on top. Had only the luma been turned, the first pixel would be a
    // grey without colour.
    EXPECT_THAT(target.first(3), ElementsAre(testing::Gt(250), testing::Lt(5), testing::Lt(5)));
    EXPECT_THAT(target.last(3), testing::Each(testing::Gt(250)));
}

TEST(ColorSpaceZoom, GivesRgb565InTheByteOrderOfItsConverter) {
    // The RGB argument can stay empty, as a planar picture uses the YUV values alone.
    const Bytes red = plainPicture(4, 2, ColorFormat::Yuv420, {}, {81, 90, 240});
    CVmVideoColorZoomWrapper zoom;
    std::span<const uint8_t> target;

    ASSERT_EQ(zoom.Init({4, 2, ColorFormat::Yuv420}, {4, 2, ColorFormat::Rgb565}, false),
              RESULT_OK);
    ASSERT_EQ(zoom.ConvertFrame(red, target), RESULT_OK);
    ASSERT_EQ(target.size(), 16u);
    EXPECT_EQ(target[1] >> 3, 29); // little-endian, and (81 + 157) / 8

    // Changing the width brings another byte order from the same wrapper: red now sits in the top
    // five bits of the first byte, not the second. Callers have to allow for both.
    ASSERT_EQ(zoom.Init({4, 2, ColorFormat::Yuv420}, {2, 2, ColorFormat::Rgb565}, false),
              RESULT_OK);
    ASSERT_EQ(zoom.ConvertFrame(red, target), RESULT_OK);
    ASSERT_EQ(target.size(), 8u);
    EXPECT_GE(target[0] >> 3, 30); // big-endian
}

TEST(ColorSpaceZoom, LooksUpRgb565) {
    // Luma is used at full range: 128 becomes 128 / 8 = 16 for red and blue and 128 / 4 = 32 for
    // green, together 0x8410. In the last case red would exceed 255 and is held at 31 instead of
    // spilling into other bits.
    const struct {
        uint8_t y, cb, cr;
        uint16_t pixel;
    } cases[] = {{128, 128, 128, 0x8410}, {255, 128, 128, 0xFFFF}, {255, 128, 255, 0xFD3F}};
    for (const auto& c : cases) {
        // Four luma bytes are followed by one Cb and one Cr, shared by all four pixels.
        const Bytes source{0, c.y, 0, 0, c.cb, c.cr}; // the upper right pixel of four
        CVmVideoColorZoom420To565 zoom;
        // The target format is left empty, and the output still has the size of the source.
        ASSERT_EQ(zoom.Init({2, 2}, {}, false), RESULT_OK);
        std::span<const uint8_t> target;
        ASSERT_EQ(zoom.ConvertFrame(source, target), RESULT_OK);
        EXPECT_EQ(target[2] | target[3] << 8, c.pixel);
    }
}

TEST(ColorSpaceZoom, LooksUpEveryPixelOfAnOddPicture) {
    // 15 luma bytes and two chroma planes of 3 x 2 make 27 bytes. The last column and row have
    // chroma samples that fewer than four pixels share.
    const Bytes source = plainPicture(5, 3, ColorFormat::Yuv420, {}, {255, 128, 255});
    CVmVideoColorZoom420To565 zoom;
    ASSERT_EQ(zoom.Init({5, 3}, {}, false), RESULT_OK);
    std::span<const uint8_t> target;
    ASSERT_EQ(zoom.ConvertFrame(source, target), RESULT_OK);
    EXPECT_THAT(std::span(reinterpret_cast<const uint16_t*>(target.data()), target.size() / 2),
                testing::AllOf(testing::SizeIs(15), testing::Each(0xFD3F)));
}

TEST(ColorSpaceZoom, RefusesWhatItCantConvert) {
    CVmVideoColorZoomWrapper zoom;
    std::span<const uint8_t> target;
    const Bytes source(4 * 4 * 3 / 2);
    EXPECT_EQ(zoom.ConvertFrame(source, target), RESULT_FAILURE);

    using namespace ColorFormat;
    // Nv21 is refused as a target, though it is accepted as a source above. The last target would
    // need over 17 billion bytes, more than a 32-bit size can hold.
    const std::pair<PictureFormat, PictureFormat> refused[] = {
        {{4, 4, 7}, {4, 4, Rgba}},
        {{4, 4, Yuv420}, {4, 4, Nv21}},
        {{0, 4, Yuv420}, {4, 4, Rgba}},
        {{4, 4, Yuv420}, {4, 0, Rgba}},
        {{0, 4, Yuv420}, {0, 4, Rgb565}},
        {{3000, 2000, Yuv420}, {3000, 2000, Rgb565}},
        {{4, 4, Yuv420}, {65535, 65535, Rgba}},
    };
    for (const auto& [from, to] : refused) {
        EXPECT_EQ(zoom.Init(from, to, false), RESULT_FAILURE) << from.color << " to " << to.color;
        // After a failed Init, frames are refused too, even when their size would fit.
        EXPECT_EQ(zoom.ConvertFrame(source, target), RESULT_FAILURE);
    }

    for (int color : {Rgb565, Rgba}) {
        ASSERT_EQ(zoom.Init({4, 4, Yuv420}, {4, 4, color}, false), RESULT_OK);
        // A 4 x 4 picture needs 16 + 4 + 4 = 24 bytes, so 23 is one too few. The refusals leave
        // the set-up usable, as the last call shows.
        EXPECT_EQ(zoom.ConvertFrame(std::span(source).first(23), target), RESULT_FAILURE);
        EXPECT_EQ(zoom.ConvertFrame({}, target), RESULT_FAILURE);
        EXPECT_EQ(zoom.ConvertFrame(source, target), RESULT_OK);
    }
}
