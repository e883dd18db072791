/*
 * Plays a tone and records it again through a sound server that each test starts and then kills,
 * rewires or freezes. play() sends the tone to the default sink, a source loaded by plugIn() hands
 * back what that sink plays, and record() stores the loudness of each block in heard. isHeard()
 * therefore proves the whole circle at once, and it needs both streams, a running server and a
 * plugged-in source.
 */
#include "support/kit/KitTest.h"
#include "support/kit/SoundServer.h"
#include "support/media/Speech.h"

namespace {

using Device = ISoundStream::Device;

class SoundSystem : public KitTest {
protected:
    void SetUp() override {
        if (SoundServer::isReplaced()) GTEST_SKIP() << "PipeWire is installed, not PulseAudio";
    }

    /// A microphone that hears what a sink plays.
    static std::string plugIn(const std::string& sink) {
        return SoundServer::control(
            "load-module module-remap-source source_name=ear-of-" + sink + " master=" + sink +
            ".monitor source_properties=device.description=" + sink + "-mic");
    }

    std::unique_ptr<ISoundStream> play() {
        return ISoundSystem::Instance().Play(
            "", 320, [](auto block) { std::ranges::copy(tone(500, 320), block.begin()); });
    }
    std::unique_ptr<ISoundStream> record(const std::string& name = "") {
        return ISoundSystem::Instance().Record(name, 320,
                                               [this](auto block) { heard = loudness(block); });
    }
    testing::AssertionResult isHeard() {
        // Loudness left by an earlier block must not count, so only a block recorded after this
        // point can pass.
        heard = 0;
        return beatUntil([this] { return heard > 2000; });
    }

    SoundServer server;
    std::atomic<int> heard{0};
};

} // namespace

TEST_F(SoundSystem, SoundsAsSoonAsThereIsAServerAndAfterItsRestart) {
    const auto speaker = play();
    const auto microphone = record();
    for (int start = 0; start < 2; ++start) {
        EXPECT_TRUE(beatUntil([&] { return speaker->GetDevice() == Device::None; }));
        server.start();
        plugIn("speakers");
        EXPECT_TRUE(isHeard());
        // The killed server takes its loaded modules along, so the next round plugs in again,
        // while both streams must reconnect by themselves.
        server.tell(SIGKILL);
    }
}

TEST_F(SoundSystem, FollowsTheHeadphonesAndHearsOnlyMicrophones) {
    server.start();
    const auto speaker = play();
    const auto microphone = record();
    EXPECT_TRUE(beatUntil([&] { return microphone->GetDevice() == Device::None; }));
    beatFor(300ms);
    EXPECT_EQ(heard, 0) << "what the loudspeakers play";

    plugIn("speakers");
    EXPECT_TRUE(isHeard());
    server.control("set-default-sink headphones");
    // The tone has moved to the headphones, but the microphone still listens to the loudspeakers.
    // Only a silent block can bring heard to 0, so recording must go on.
    EXPECT_TRUE(beatUntil([&] { return heard == 0; }));
    plugIn("headphones");
    server.control("set-default-source ear-of-headphones");
    EXPECT_TRUE(isHeard());

    EXPECT_THAT(ISoundSystem::Instance().GetInputs(),
                testing::ElementsAre(testing::FieldsAre("ear-of-speakers", "speakers-mic"),
                                     testing::FieldsAre("ear-of-headphones", "headphones-mic")));
    server.control("unload-module module-remap-source");
    EXPECT_TRUE(beatUntil([&] { return microphone->GetDevice() == Device::None; }));
    // The loudness of the last block stays in heard, so it is cleared once the device is gone.
    heard = 0;
    beatFor(300ms);
    EXPECT_EQ(heard, 0);
}

TEST_F(SoundSystem, NobodyWaitsForAServerThatHangs) {
    server.start();
    auto speaker = play();
    EXPECT_TRUE(beatUntil([&] { return speaker->GetDevice() == Device::Open; }));
    server.tell(SIGSTOP);
    const auto start = std::chrono::steady_clock::now();
    // The new stream is opened before the assignment closes the old one, so the 100 ms cover one
    // opening and two closings while the server is stopped.
    speaker = play();
    speaker.reset();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 100ms);
    speaker = play();
    server.tell(SIGCONT);
    plugIn("speakers");
    const auto microphone = record();
    EXPECT_TRUE(isHeard());
}

TEST_F(SoundSystem, WhatIsSaidWhileTheServerHangsIsDropped) {
    server.start();
    plugIn("speakers");
    std::atomic<int> samples{0};
    const auto microphone = ISoundSystem::Instance().Record(
        "", 320, [&](auto block) { samples += static_cast<int>(block.size()); });
    EXPECT_TRUE(beatUntil([&] { return samples > soundRate / 2; }));
    server.tell(SIGSTOP);
    beatFor(2s);
    samples = 0;
    server.tell(SIGCONT);
    beatFor(1s);
    // One second has passed since the server woke, so about soundRate samples are due. With the
    // two seconds of standstill delivered as well, there would be about three times as many.
    EXPECT_GT(samples, soundRate / 3);
    EXPECT_LT(samples, soundRate * 5 / 4);
}
