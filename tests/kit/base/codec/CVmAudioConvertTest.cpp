/*
 * Checks CVmAudioConvert on 16-bit samples, changing channels and sample rate. Init fixes both
 * formats, then Convert takes packet after packet and returns a span of output for each. Constant
 * input makes the loudness easy to compare, and the summed output sizes show whether the duration
 * is kept.
 */
#include "kit/base/codec/CVmAudioConvert.h"

#include <gmock/gmock.h>

#include "kit/base/core/ResultCodes.h"

namespace {

// The result only points into the samples, so the vector has to outlive it.
std::span<const uint8_t> bytesOf(const std::vector<int16_t>& samples) {
    return {reinterpret_cast<const uint8_t*>(samples.data()), 2 * samples.size()};
}

} // namespace

TEST(AudioConvert, KeepsLengthAndLoudnessOfTheStream) {
    // Stereo becomes mono by averaging: (10000 + 4000) / 2 = 7000. The lowest sample value,
    // -32768, must pass without wrapping.
    const struct {
        int inputChannels, inputRate, outputChannels, outputRate;
        int16_t left, right; // of the input
        int expected;
    } cases[] = {
        {1, 16000, 2, 44100, 10000, 0, 10000}, // speech to the sound card
        {2, 44100, 2, 16000, 10000, 10000, 10000},
        {2, 44100, 1, 44100, 10000, 4000, 7000},
        {1, 16000, 1, 16000, -32768, 0, -32768},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.inputChannels << "@" << c.inputRate << " to "
                                        << c.outputChannels << "@" << c.outputRate);
        std::vector<int16_t> packet;
        for (int frame = 0; frame < c.inputRate / 50; ++frame) {
            packet.push_back(c.left);
            if (c.inputChannels == 2) packet.push_back(c.right);
        }

        CVmAudioConvert convert;
        ASSERT_EQ(
            convert.Init(c.outputChannels, 16, c.outputRate, c.inputChannels, 16, c.inputRate),
            RESULT_OK);
        size_t bytes = 0;
        // Each round is a packet of 20 ms, 320 frames at 16000 Hz, so that 50 of them make one
        // second.
        for (int second = 0; second < 50; ++second) {
            std::span<const uint8_t> output;
            ASSERT_EQ(convert.Convert(bytesOf(packet), output), RESULT_OK);
            bytes += output.size();
            const auto* samples = reinterpret_cast<const int16_t*>(output.data());
            // Two neighbouring samples from the middle of the packet cover both channels when the
            // output is stereo.
            for (size_t i : {output.size() / 4, output.size() / 4 + 1})
                EXPECT_NEAR(samples[i], c.expected, 2);
        }
        const int perSecond = 2 * c.outputChannels * c.outputRate;
        // The slack of 0.2 percent, 352 of 176400 bytes for stereo at 44100 Hz, leaves room for
        // samples held back while the rate is changed.
        EXPECT_NEAR(static_cast<int>(bytes), perSecond, perSecond / 500);
    }
}

TEST(AudioConvert, RefusesWhatItCantConvert) {
    CVmAudioConvert convert;
    std::span<const uint8_t> output;
    const std::vector<int16_t> silence(320);
    EXPECT_EQ(convert.Convert(bytesOf(silence), output), RESULT_FAILURE);
    EXPECT_EQ(convert.Init(2, 16, 44100, 0, 16, 16000), RESULT_FAILURE);
    EXPECT_EQ(convert.Init(1000, 16, 44100, 1, 16, 16000), RESULT_FAILURE);

    ASSERT_EQ(convert.Init(2, 16, 44100, 1, 16, 16000), RESULT_OK);
    EXPECT_EQ(convert.Convert({}, output), RESULT_FAILURE);
    // Refusing an empty packet doesn't spoil the set-up.
    EXPECT_EQ(convert.Convert(bytesOf(silence), output), RESULT_OK);

    // A failed Init also discards the working set-up from before, so Convert is refused again.
    EXPECT_EQ(convert.Init(2, 16, -1, 1, 16, 16000), RESULT_FAILURE);
    EXPECT_EQ(convert.Convert(bytesOf(silence), output), RESULT_FAILURE);
}
