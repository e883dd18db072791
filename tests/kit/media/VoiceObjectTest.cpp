/*
 * Runs the voice engine against itself: loop() speaks into a hand-driven device, the engine
 * encodes and calls SendData(), which gives the packet straight back to the playing channel, and
 * loop() collects what comes out. The constructor prepares the playing side once, so a test calls
 * send() to choose a codec before it loops anything. The last two tests turn to the mixer and the
 * device.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <future>
#include <random>

#include "kit/media/voice/CVOE_EqMixer.h"
#include "kit/media/voice/CVoiceDevice.h"
#include "kit/media/voice/IVoiceDeviceMgr.h"
#include "support/media/Speech.h"

namespace {

/// The shared engine, which hears what it sends.
class VoiceEngine : public testing::Test, public IVOE_EngineSink {
protected:
    VoiceEngine() {
        engine->SetSink(this);
        engine->SetEcFlag(false);
        engine->CreateWriteChann(player);
        engine->StartPlayout(player);
    }

    void send(int payloadType, int channels, int rate) {
        // On the first call sender is still -1, so the engine must put up with deleting a channel
        // that does not exist.
        engine->DeleteReaderChann(sender);
        ASSERT_EQ(engine->CreateReaderChann(sender, payloadType, channels, rate), 0);
        engine->StartReader(sender);
    }
    Sound loop(const Sound& spoken) {
        Sound heard;
        // Each 320 samples spoken are followed by 320 heard, so the output keeps pace with the
        // input. A shorter rest is dropped: 1000 samples give 960.
        for (size_t at = 0; at + 320 <= spoken.size(); at += 320) {
            sound.speak(std::span(spoken).subspan(at, 320));
            std::ranges::copy(sound.hear(320), std::back_inserter(heard));
        }
        return heard;
    }

    int SendData(int, std::span<const uint8_t> packet) override {
        ++packets;
        return engine->ReceivedRTPPacket(player, packet);
    }
    size_t ReadInputData(std::span<int16_t> samples) override {
        std::ranges::fill(samples, 1000);
        return samples.size();
    }

    HandSound sound;
    std::shared_ptr<IVOE_Engine> engine = CreateVoiceObject<IVOE_Engine>(VOICE_OBJECT_ENGINE);
    int player = -1, sender = -1, packets = 0;
};

} // namespace

TEST_F(VoiceEngine, PlaysEveryCodecThatItSends) {
    const Sound spoken = tone(300, soundRate);
    for (const auto [type, channels, rate] : {std::array{85, 1, 8000},
                                              {97, 1, 16000},
                                              {107, 1, 8000},
                                              {109, 1, 32000},
                                              {112, 2, 16000}}) {
        send(type, channels, rate);
        EXPECT_GT(likeness(spoken, loop(spoken)), 0.8) << type;
    }
    // Type 107 has just worked at 8000 and is refused at 16000, so the rate must fit the type.
    EXPECT_EQ(engine->CreateReaderChann(sender, 107, 1, 16000), -1);
    EXPECT_EQ(CreateVoiceObject<IVOE_Engine>(VOICE_OBJECT_ENGINE), engine);
    EXPECT_EQ(CreateVoiceObject(7), nullptr);
}

TEST_F(VoiceEngine, ItsSwitchesActOnTheMicrophone) {
    std::mt19937 random(1);
    Sound noise(3 * soundRate);
    for (int16_t& sample : noise) sample = static_cast<int16_t>(random() % 1000 - 500);
    // Judges only the last of the three seconds, when the suppression has had time to settle on
    // the noise.
    const auto endOf = [](const Sound& heard) {
        return loudness(std::span(heard).last(soundRate));
    };
    send(108, 1, 16000);
    const double plain = endOf(loop(noise));
    engine->SetNsFlag(true);
    EXPECT_LT(endOf(loop(noise)), 0.7 * plain);
    engine->SetNsFlag(false);

    Sound whisper = spokenSentence();
    scale(whisper, 0.05f);
    engine->SetAgcFlag(true);
    EXPECT_GT(loudness(loop(whisper)), 1.5 * loudness(whisper));
    engine->SetAgcFlag(false);

    engine->SetVadFlag(true);
    // The switch may need a moment to recognise silence, so packets of this first second are not
    // counted.
    loop(Sound(soundRate));
    packets = 0;
    loop(Sound(soundRate));
    EXPECT_EQ(packets, 0);
    loop(spokenSentence());
    EXPECT_GT(packets, 100);
}

TEST_F(VoiceEngine, StreamsArePulledPushedOrReadFromAFile) {
    send(108, 1, 16000);
    ASSERT_EQ(engine->StartInputStream(44100, 2, false, false), 0);
    engine->ScaleInputStream(2);
    // The input stream delivers a steady 1000, which the scale doubles. A last sample near 2000
    // shows that the stream is sent and not the spoken tone.
    EXPECT_NEAR(loop(tone(300, soundRate)).back(), 2000, 20);
    engine->StopReader(sender);
    engine->StopPlayout(player);

    EXPECT_EQ(engine->StartPlayStream(4000, 1, "", true), -1);
    ASSERT_EQ(engine->StartPlayStream(16000, 1, "", true), 0);
    engine->PushPlayData(Sound(500, 5));
    Sound expected(500, 5);
    // Once the 500 pushed samples are used up, the rest of the 1600 must be silence.
    expected.resize(1600);
    EXPECT_EQ(sound.hear(1600), expected);
    auto writer = std::async([&] { engine->PushPlayData(Sound(100'000, 9)); }); // more than fits
    while (sound.hear(320)[0] != 9) std::this_thread::yield();
    // The first 9 heard shows that the writer is at work. Stopping must release it while it waits
    // for room, or get() would never return.
    engine->StopPlayStream();
    writer.get();

    const auto path = std::filesystem::temp_directory_path() / ("wave" + std::to_string(getpid()));
    outputOf("ffmpeg -v error -f lavfi -i sine=300:d=1 -f wav " + path.string());
    // Rate and channel count are 0 because the file brings its own.
    ASSERT_EQ(engine->StartPlayStream(0, 0, path, false), 0);
    EXPECT_GT(likeness(tone(300, 8000), sound.hear(soundRate)), 0.95);
    std::filesystem::remove(path);
}

TEST_F(VoiceEngine, AMixerRefusesPacketsAndHandsItsOwnToItsSink) {
    const auto mixer = CreateVoiceObject<CVOE_EqMixer>(VOICE_OBJECT_MIXER);
    const uint8_t packet[12] = {0x80, 108};
    int channel = -1;
    ASSERT_EQ(mixer->CreateChannel(channel), 0);
    EXPECT_EQ(mixer->ReceivedRTPPacket(channel, packet), -1);
    EXPECT_EQ(mixer->SendPacket(channel, packet), -1);
    // Without a sink the same call failed. Now the fixture is the sink, so the packet arrives in
    // SendData() and is counted.
    mixer->SetSink(this);
    mixer->SendPacket(channel, packet);
    EXPECT_EQ(packets, 1);
}

TEST(VoiceDevice, MixesFurtherChannelsAtHalfLevelAndListsTheMachinesDevices) {
    HandSound sound;
    const auto device = CreateVoiceObject<CVoiceDevice>(VOICE_OBJECT_DEVICE);
    for (int i = 0, channel = -1; i < 2; ++i) {
        device->CreateWriteChann(channel);
        device->StartPlayout(channel);
        device->WriteData(channel, Sound(320, 1000));
    }
    // The first channel counts in full and the second by half: 1000 + 500 = 1500.
    EXPECT_EQ(sound.hear(320), Sound(320, 1500));

    const auto list = CreateVoiceObject<IVoiceDeviceMgr>(VOICE_OBJECT_DEVICE_LIST);
    std::string name, guid;
    EXPECT_EQ(list->GetPlayoutDeviceCount(), 2);
    EXPECT_EQ(list->GetPlayoutDeviceName(1, name, guid), 0);
    EXPECT_EQ(name, "hand speaker");
    EXPECT_EQ(list->GetRecordDeviceName(2, name, guid), -1);
}
