/*
 * Drives CH264Decoder with streams encoded by SampleStream, whose pictures are dark at the left
 * edge, bright at the right, and get one step brighter with each number. A decoder is set up with
 * the parameter set record and a target colour, then fed one picture at a time; GetVideoSize gives
 * the dimensions of the buffer, which can be larger than the visible picture. The tests cover
 * padding, colour conversion, damaged input, parameter sets inside the stream, changes of size and
 * refusals.
 */
#include "kit/base/codec/CH264Decoder.h"

#include <gmock/gmock.h>

#include <random>

#include "kit/base/core/ResultCodes.h"
#include "support/kit/SampleStream.h"

namespace {

int decode(CH264Decoder& decoder, const SampleStream::Picture& from, DecodedPicture& picture) {
    return decoder.DecodeFrame(from.units, from.keyFrame, picture);
}

// Both limits are included. An empty span passes, which the padding checks rely on when a size is
// already a multiple of 16.
bool between(int least, int most, std::span<const uint8_t> bytes) {
    return std::ranges::all_of(bytes, [&](uint8_t b) { return b >= least && b <= most; });
}

} // namespace

TEST(H264Decoder, FillsPicturesUpToTheAnnouncedSize) {
    const struct {
        int width, height, wholeWidth, wholeHeight;
    } cases[] = {{640, 480, 640, 480}, {640, 360, 640, 368}, {1918, 1078, 1920, 1088}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.width << " x " << c.height);
        const SampleStream stream(c.width, c.height, 3);
        CH264Decoder decoder;
        ASSERT_EQ(decoder.Init(stream.record, ColorFormat::Yuv420), RESULT_OK);
        // The size is known from the record alone, before a picture has been decoded.
        int width = 0, height = 0;
        ASSERT_EQ(decoder.GetVideoSize(width, height), RESULT_OK);
        EXPECT_EQ(width, c.wholeWidth);
        EXPECT_EQ(height, c.wholeHeight);

        for (int number = 0; number < 3; ++number) {
            DecodedPicture picture;
            ASSERT_EQ(decode(decoder, stream.pictures[number], picture), RESULT_OK);
            EXPECT_EQ(picture.width, c.width);
            EXPECT_EQ(picture.height, c.height);
            EXPECT_EQ(picture.stride, width);
            // One byte of luma per pixel plus two chroma planes of a quarter each: 640 x 368 gives
            // 353280 bytes.
            const size_t pixels = size_t(width) * height;
            ASSERT_EQ(picture.bytes.size(), pixels * 3 / 2);

            // The last visible row shows that the picture isn't shifted or cut. The tolerance of 3
            // allows for lossy coding.
            const auto lastRow = picture.bytes.subspan(size_t(width) * (c.height - 1), width);
            EXPECT_NEAR(lastRow[0], 50 + number, 3);
            EXPECT_NEAR(lastRow[c.width - 1], 200 + number, 3);
            // Whatever lies beyond the visible picture must be black, which is luma 16 with chroma
            // near 128. At 1918 x 1078 that is 2 columns and 10 rows.
            EXPECT_TRUE(between(16, 16, lastRow.subspan(c.width)));
            EXPECT_TRUE(
                between(16, 16, picture.bytes.first(pixels).subspan(size_t(width) * c.height)));
            EXPECT_TRUE(between(126, 130, picture.bytes.subspan(pixels)));
        }
    }
}

TEST(H264Decoder, ConvertsToTheColourAskedFor) {
    const SampleStream stream(630, 360, 2);
    CH264Decoder decoder;
    ASSERT_EQ(decoder.Init(stream.record, ColorFormat::Rgba), RESULT_OK);
    for (const auto& from : stream.pictures) {
        DecodedPicture picture;
        ASSERT_EQ(decode(decoder, from, picture), RESULT_OK);
        EXPECT_EQ(picture.width, 630);
        // After a picture in RGBA the height is the visible 360, not 368, while the width is still
        // rounded up from 630 to 640.
        int width = 0, height = 0;
        ASSERT_EQ(decoder.GetVideoSize(width, height), RESULT_OK);
        EXPECT_EQ(width, 640);
        EXPECT_EQ(height, 360);
        ASSERT_EQ(picture.bytes.size(), size_t(4) * width * height);
        // Luma 50 in video range becomes about (50 - 16) * 1.164 = 40.
        EXPECT_TRUE(between(35, 45, picture.bytes.first(3)));
        // The last pixel lies in column 640, beyond the 630 of the picture, so a bright value
        // proves that no black margin is left there.
        EXPECT_TRUE(between(210, 255, picture.bytes.last(4)));
    }
}

TEST(H264Decoder, GoesOnAfterDamagedPictures) {
    // With a key frame every ten pictures and none at scene cuts, pictures 0, 10, 20 and so on can
    // be decoded without what came before.
    const SampleStream stream(320, 240, 60, "keyint=10:scenecut=0");
    CH264Decoder decoder;
    ASSERT_EQ(decoder.Init(stream.record, ColorFormat::Yuv420), RESULT_OK);
    // The fixed seed repeats the same damage in each run.
    std::mt19937 random(1);
    for (int number = 0; number < 60; ++number) {
        auto from = stream.pictures[number];
        // The first three pictures of each ten stay whole; the later ones get changed bytes, and
        // some are cut short as well.
        if (number % 10 >= 3) {
            for (int i = 0; i < 5; ++i) from.units[random() % from.units.size()] ^= random() % 256;
            if (number % 3 == 0) from.units.resize(random() % from.units.size());
        }
        // Emptying has to come last, because the remainders above need a size other than zero.
        if (number % 10 == 9) from.units.clear();
        DecodedPicture picture;
        const int result = decode(decoder, from, picture);
        // Damaged pictures may succeed or fail, but bytes are handed out exactly when the result
        // is RESULT_OK.
        EXPECT_EQ(result != RESULT_OK, picture.bytes.empty());
        if (number % 10 < 3) {
            ASSERT_EQ(result, RESULT_OK) << number;
            EXPECT_NEAR(picture.bytes[0], 50 + number, 3);
        }
    }
}

TEST(H264Decoder, TakesParameterSetsFromAKeyFrameWhenItsRecordIsDamaged) {
    const SampleStream stream(320, 240, 2);
    for (size_t length = 1; length < stream.record.size(); ++length) {
        CH264Decoder decoder;
        const std::vector<uint8_t> cut(stream.record.begin(), stream.record.begin() + length);
        ASSERT_EQ(decoder.Init(cut, ColorFormat::Yuv420), RESULT_OK);
        int width = -1, height = -1;
        // Eight bytes of the record precede the sequence set, so the size is known once the cut
        // lies behind the whole set. Until then the outputs are set to 0.
        const bool known = length >= 8 + stream.sequenceSet.size();
        EXPECT_EQ(decoder.GetVideoSize(width, height), known ? RESULT_OK : RESULT_NOT_AVAILABLE);
        EXPECT_EQ(width, known ? 320 : 0);

        DecodedPicture picture;
        // Even where the size is known, the picture parameter set is still incomplete, so a key
        // frame alone can't be decoded.
        EXPECT_EQ(decode(decoder, stream.pictures[0], picture), RESULT_FAILURE);
        SampleStream::Picture whole{stream.record, true};
        whole.units.insert(whole.units.end(), stream.pictures[0].units.begin(),
                           stream.pictures[0].units.end());
        EXPECT_EQ(decode(decoder, whole, picture), RESULT_OK) << length;
        // The sets taken from the key frame must be kept, as this picture brings none.
        EXPECT_EQ(decode(decoder, stream.pictures[1], picture), RESULT_OK);
        EXPECT_EQ(picture.width, 320);
    }
}

TEST(H264Decoder, FollowsAStreamThatChangesItsSize) {
    const SampleStream small(318, 240, 1), large(642, 362, 1);
    for (int color : {ColorFormat::Yuv420, ColorFormat::Rgb24}) {
        CH264Decoder decoder;
        ASSERT_EQ(decoder.Init(small.record, color), RESULT_OK);
        // One decoder goes up in size and back down without another Init; the new parameter sets
        // arrive in front of each key frame.
        for (const SampleStream* stream : {&small, &large, &small}) {
            SampleStream::Picture whole{stream->record, true};
            const auto& units = stream->pictures[0].units;
            whole.units.insert(whole.units.end(), units.begin(), units.end());
            DecodedPicture picture;
            ASSERT_EQ(decode(decoder, whole, picture), RESULT_OK);
            int width = 0, height = 0;
            ASSERT_EQ(decoder.GetVideoSize(width, height), RESULT_OK);
            EXPECT_EQ(width, stream == &small ? 320 : 656);
            // Halves keep this in integers: 6 / 2 bytes per pixel for RGB, 3 / 2 for 4:2:0.
            EXPECT_EQ(picture.bytes.size(),
                      size_t(width) * height * (color == ColorFormat::Rgb24 ? 6 : 3) / 2);
        }
    }
}

TEST(H264Decoder, RefusesWhatItCantShow) {
    DecodedPicture picture;
    CH264Decoder decoder;
    const SampleStream fullColour(320, 240, 1, "", AV_PIX_FMT_YUV444P);
    EXPECT_EQ(decode(decoder, fullColour.pictures[0], picture), RESULT_NOT_AVAILABLE);
    EXPECT_EQ(decoder.Init({}, ColorFormat::Yuv420), RESULT_FAILURE);
    // Init accepts the 4:4:4 record; the refusal comes only with the picture.
    ASSERT_EQ(decoder.Init(fullColour.record, ColorFormat::Yuv420), RESULT_OK);
    EXPECT_EQ(decode(decoder, fullColour.pictures[0], picture), RESULT_FAILURE);
    EXPECT_TRUE(picture.bytes.empty());
}
