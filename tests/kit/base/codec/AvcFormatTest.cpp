/*
 * Checks how length-prefixed H.264 units are turned into units behind start codes, and how a
 * picture size is read from a sequence parameter set. The conversion test uses bytes written by
 * hand. The size tests take encoded parameter sets from SampleStream, wrap them in an SPSParser
 * and hand that to ParseH264Sps.
 */
#include "kit/base/codec/AvcFormat.h"

#include <gmock/gmock.h>

#include "kit/base/codec/SPSParser.h"
#include "support/kit/SampleStream.h"

using Bytes = std::vector<uint8_t>;

TEST(AvcFormat, PutsStartCodesInPlaceOfLengths) {
    const Bytes set{0x67, 66, 0, 30, 9}, pictureSet{0x68, 1};
    // The record with both parameter sets stands directly before the length-prefixed unit 0x65, so
    // a single call has to handle the two layouts one after the other.
    Bytes keyFrame = avcRecord(set, pictureSet);
    keyFrame.insert(keyFrame.end(), {0, 0, 0, 2, 0x65, 7});

    const struct {
        const char* what;
        Bytes input, output;
    } cases[] = {
        {"two units",
         {0, 0, 0, 2, 0x41, 5, 0, 0, 0, 1, 0x41},
         {0, 0, 0, 1, 0x41, 5, 0, 0, 0, 1, 0x41}},
        {"second unit cut", {0, 0, 0, 1, 0x41, 0, 0, 0, 3, 0x41, 5}, {0, 0, 0, 1, 0x41}},
        {"length beyond everything", {0xFF, 0xFF, 0xFF, 0xFF, 0x41}, {}},
        {"cut in a length", {0, 0, 0}, {}},
        {"record before a key frame", keyFrame, {0, 0, 0,    1, 0x67, 66, 0, 30, 9,    0, 0,
                                                 0, 1, 0x68, 1, 0,    0,  0, 1,  0x65, 7}},
    };
    for (const auto& c : cases) {
        Bytes output;
        ConvertToStartCodes(c.input, output);
        EXPECT_EQ(output, c.output) << c.what;
    }
}

// Sizes come out rounded up to multiples of 16, without the cropping: 1078 lines need 68
// macroblocks, which gives 1088.
TEST(SpsParser, ReadsTheSizeInWholeMacroblocks) {
    const struct {
        int width, height;
        const char* options;
        AVPixelFormat format;
        int expectedWidth, expectedHeight;
    } cases[] = {
        {640, 480, "", AV_PIX_FMT_YUV420P, 640, 480},
        {1918, 1078, "", AV_PIX_FMT_YUV420P, 1920, 1088},
        {320, 180, "cqm=jvt", AV_PIX_FMT_YUV420P, 320, 192}, // scaling lists
        {320, 180, "", AV_PIX_FMT_YUV422P, 320, 192},        // with a chroma format
    };
    for (const auto& c : cases) {
        const SampleStream stream(c.width, c.height, 0, c.options, c.format);
        SPSParser reader(stream.sequenceSet);
        int width = 0, height = 0;
        EXPECT_GE(ParseH264Sps(reader, width, height), 0);
        EXPECT_EQ(width, c.expectedWidth);
        EXPECT_EQ(height, c.expectedHeight);
    }
}

TEST(SpsParser, GivesNoSizeForADamagedSet) {
    const SampleStream stream(640, 480, 0);
    const Bytes& set = stream.sequenceSet;
    const auto parse = [](const Bytes& bytes) {
        SPSParser reader(bytes);
        int width = -1, height = -1;
        const int id = ParseH264Sps(reader, width, height);
        // A negative result must leave both outputs at their old values, here -1.
        EXPECT_EQ(id < 0, width == -1 && height == -1);
        return id;
    };
    for (size_t length = 0; length < 8; ++length)
        EXPECT_LT(parse({set.begin(), set.begin() + static_cast<ptrdiff_t>(length)}), 0) << length;
    // A picture parameter set has a code of its own, -2, distinct from the -1 further down.
    EXPECT_EQ(parse(stream.pictureSet), -2);

    // A four-byte start code before the set is accepted. Without its first zero, the three-byte
    // form is refused.
    Bytes behindStartCode{0, 0, 0, 1};
    behindStartCode.insert(behindStartCode.end(), set.begin(), set.end());
    EXPECT_EQ(parse(behindStartCode), 0);
    behindStartCode.erase(behindStartCode.begin());
    EXPECT_EQ(parse(behindStartCode), -1);
}
