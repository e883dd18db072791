/*
 * Runs the audio engine from microphone to speaker on simulated sound devices. First a teacher
 * speaks, its engine puts encoded packets into sent, and a student's engine receives and plays
 * them; as Speex loses detail, what is heard is compared by likeness and loudness. Later tests
 * take the shared engine through CVmMultimediaManager and its device tests, and check that a sink
 * isn't called after leaving. There each GetAudioEngine() needs its ReleaseAudioEngine(), or a
 * reference would be left over for the next test. The kit's clock is held, so timers run only when
 * a test moves it.
 */
#include <filesystem>
#include <fstream>
#include <random>

#include "kit/base/codec/CRTPPacket.h"
#include "kit/base/codec/Speex.h"
#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/media/CVmMultimediaManager.h"
#include "support/kit/KitTest.h"
#include "support/media/Speech.h"

using testing::ElementsAre;

namespace {

// Three wideband Speex frames of 320 samples, 60 ms in all.
constexpr size_t packetSamples = 960;

class AudioEngine : public KitTest {
protected:
    AudioEngine() {
        KitClock::hold();
        teacher.engine->StartMic();
        student.engine->StartSpeaker();
    }

    // The silence added at the end pushes the last of the sound through the encoder, which sends
    // whole packets only. Emptying sent leaves each call with just its own packets.
    std::vector<std::string> packetsOf(Sound sound) {
        sound.resize(sound.size() + 2 * packetSamples);
        teacher.sound.speak(sound);
        return std::exchange(teacher.sent, {});
    }

    /// An empty packet is a lost one.
    Sound play(const std::vector<std::string>& packets) {
        Sound heard;
        for (const std::string& packet : packets) {
            // The speaker takes its 960 samples for a lost packet too, so time goes on as it would
            // in a call.
            if (!packet.empty()) student.receive(packet);
            std::ranges::copy(student.sound.hear(packetSamples), std::back_inserter(heard));
        }
        return heard;
    }

    // Makes a packet look like one of another speaker: byte 11 is the last of the RTP source
    // number, here 100 and up, and the upper half of byte 12 holds the key.
    static std::string from(int key, std::string packet) {
        packet[11] = static_cast<char>(100 + key);
        packet[12] = static_cast<char>(key << 4);
        return packet;
    }

    Talker teacher{7};
    Talker student{8};
};

} // namespace

TEST_F(AudioEngine, ASpokenSentenceComesOutAlike) {
    const Sound sentence = spokenSentence();
    ASSERT_GT(loudness(sentence), 500);
    const Sound heard = play(packetsOf(sentence));

    EXPECT_GT(likeness(sentence, heard), 0.7);
    EXPECT_NEAR(loudness(heard) / loudness(sentence), 1, 0.25);
    EXPECT_THAT(teacher.micStatus, ElementsAre(AUDIO_DEVICE_PRESENT, AUDIO_DEVICE_OPENED));
    EXPECT_EQ(teacher.defaultMic, "micphone");
}

TEST_F(AudioEngine, PacketsHaveTheKitsFormAndAreNumberedAcrossRestarts) {
    CRelativeTimeStamp::Instance().SetRootTimestamp(0x01020304);
    teacher.engine->StartMic(); // a second start changes nothing
    // 1024 samples are one packet of 960 and a rest that is too short for another, so each call
    // sends at most one.
    teacher.sound.speak(tone(440, 1024, 30000));
    teacher.engine->StopMic();
    EXPECT_FALSE(teacher.sound.isRecording());
    teacher.engine->StartMic();
    teacher.sound.speak(tone(440, 1024, 30000));
    teacher.engine->MuteMic(true);
    teacher.sound.speak(tone(440, 1024));

    ASSERT_EQ(teacher.sent.size(), 2u);
    // 20 bytes of header and 155 of Speex, the 0x9B in the text below. Ahead of that come the
    // sequence number 1, the timestamp 0x3C0 = 960 and the source 7; the root timestamp is at the
    // end, lowest byte first.
    EXPECT_EQ(teacher.sent[1].size(), 175u);
    EXPECT_EQ(teacher.sent[1].substr(0, 20),
              std::string("\xD0\x61\0\1\0\0\3\xC0\0\0\0\7\0\x9B\0\x09\4\3\2\1", 20));
}

TEST_F(AudioEngine, SpeexIsTheSameAsFFmpegs) {
    const Sound sentence = spokenSentence();
    const auto path = std::filesystem::temp_directory_path() / ("speex" + std::to_string(getpid()));
    {
        // Flash video, in which 0xB2 marks wideband Speex.
        std::ofstream file(path, std::ios::binary);
        file << std::string("FLV\1\4\0\0\0\x09\0\0\0\0", 13);
        int time = 0;
        for (const std::string& packet : packetsOf(sentence)) {
            const std::vector<uint8_t> payload(packet.begin() + 20, packet.end());
            for (const auto& frame : splitSpeexFrames(payload)) {
                // The tag's data is the frame and the 0xB2 before it; the trailer counts the 11
                // bytes of the tag header as well.
                const char size = char(frame.size() + 1);
                file << std::string{8,          0, 0, size, 0, char(time >> 8),
                                    char(time), 0, 0, 0,    0, '\xB2'}
                     << std::string(frame.begin(), frame.end())
                     << std::string{0, 0, 0, char(size + 11)};
                time += 20;
            }
        }
    }
    const std::string input = "ffmpeg -v error -i " + path.string();
    EXPECT_GT(likeness(sentence, soundOf(outputOf(input + " -f s16le -"))), 0.7);

    const std::string theirs =
        outputOf(input + " -c:a libspeex -cbr_quality 7 -frames_per_packet 3 -map 0:a -f data -");
    const size_t size = 179;
    std::vector<std::string> packets;
    // The headers are made by hand, and only the sequence number in byte 3 changes; an incomplete
    // packet at the end is left out.
    for (size_t at = 0; at + size <= theirs.size(); at += size)
        packets.push_back(std::string{'\xD0', 97, 0, char(at / size)} + std::string(16, 1) +
                          theirs.substr(at, size));
    EXPECT_GT(likeness(sentence, play(packets)), 0.6);
    std::filesystem::remove(path);
}

TEST_F(AudioEngine, LegacyPacketsAreSplitAndPlayed) {
    const Sound sound = tone(300, 16000);
    std::vector<std::string> legacy;
    for (const std::string& packet : packetsOf(sound)) {
        // The older form has version bits of 2 instead of 3 and a header of 16 bytes, without the
        // root timestamp.
        std::string& old = legacy.emplace_back("\x80" + packet.substr(1, 15));
        const std::vector<uint8_t> payload(packet.begin() + 20, packet.end());
        for (const auto& frame : splitSpeexFrames(payload)) old.append(frame.begin(), frame.end());
    }
    EXPECT_GT(likeness(sound, play(legacy)), 0.8);
    EXPECT_EQ(student.receive(legacy[0] + std::string(2048, 0)), -1);

    // Timestamp 0x1388 is 5000, and the three frames of 40 bytes are followed by 2 bytes that fit
    // no frame and are ignored. The splitter counts by itself: the same packet split again goes on
    // with number 3 and 5000 + 3 * 640 = 6920.
    AudioPacket packet{0x90, 97, 0, 0, 0, 0, 0x13, 0x88};
    packet.resize(16 + 3 * 40 + 2);
    CLegacySplitter splitter;
    std::vector<std::pair<int, uint32_t>> numbers;
    for (int round = 0; round < 2; ++round)
        for (const AudioPacket& part : splitter.Split(packet)) {
            EXPECT_EQ(part.size(), 52u);
            numbers.emplace_back(CRTPPacket(part).GetSequence(), CRTPPacket(part).GetTimestamp());
        }
    EXPECT_EQ(numbers, (decltype(numbers){
                           {0, 5000}, {1, 5640}, {2, 6280}, {3, 6920}, {4, 7560}, {5, 8200}}));
}

TEST_F(AudioEngine, ALossIsConcealedAndAfterBadPacketsTheNextGoodOnesPlay) {
    auto packets = packetsOf(tone(300, 64 * packetSamples));
    const std::vector rest(packets.begin() + 30, packets.begin() + 60);
    packets.resize(30);
    // One packet is lost, two are in the wrong order, and one comes twice in place of the next.
    packets[10].clear();
    std::swap(packets[20], packets[21]);
    packets[25] = packets[24];
    const Sound heard = play(packets);
    for (size_t at = 5 * packetSamples; at < 18 * packetSamples; at += 320)
        EXPECT_GT(loudness(std::span(heard).subspan(at, 320)), 500) << at;

    std::mt19937 random(1);
    testing::internal::CaptureStderr();
    for (int i = 0; i < 3000; ++i) {
        std::string bad = rest[i % rest.size()];
        // Up to 299 bytes, cut or padded with zeros, and every hundredth 70000, more than a 16-bit
        // length can hold.
        bad.resize(i % 100 ? random() % 300 : 70'000);
        for (int changes = random() % 20; changes > 0 && !bad.empty(); --changes)
            bad[random() % bad.size()] = static_cast<char>(random());
        student.receive(bad);
        student.sound.hear(i % 3 * 320);
    }
    EXPECT_THAT(testing::internal::GetCapturedStderr(), Not(testing::HasSubstr("notification:")));
    student.sound.hear(5 * soundRate);
    KitClock::jump(1s);
    EXPECT_GT(likeness(tone(300, 25 * packetSamples), play(rest)), 0.8);
}

TEST_F(AudioEngine, AVoiceIsInTimeAgainAfterTheConnectionHung) {
    // 60 delivers the whole backlog at once, with one packet's time heard at the start; 2 delivers
    // it at twice the speed of playing.
    for (const size_t atOnce : {60, 2}) {
        SCOPED_TRACE(atOnce);
        const auto packets = packetsOf(tone(300, 60 * packetSamples));
        play({packets.begin(), packets.begin() + 10});
        student.sound.hear(50 * packetSamples);
        for (size_t i = 0; i < packets.size(); ++i) {
            student.receive(packets[i]);
            if (i % atOnce == 0) student.sound.hear(packetSamples);
        }
        // Four seconds to catch up in. The pitches differ so that leftovers of an earlier tone
        // can't pass for the next.
        play(packetsOf(tone(500, 4 * soundRate)));
        const Sound next = tone(700, soundRate);
        EXPECT_GT(likeness(next, play(packetsOf(next))), 0.8);
    }
}

TEST_F(AudioEngine, FiveSpeakAtOnceAndASixthGetsTheSlotOfOneWhoStopped) {
    const auto packets = packetsOf(tone(300, 4 * packetSamples, 3000));
    for (int key = 0; key < 5; ++key)
        for (const std::string& packet : packets) EXPECT_EQ(student.receive(from(key, packet)), 0);
    EXPECT_EQ(student.receive(from(5, packets[0])), -1);
    EXPECT_GT(loudness(student.sound.hear(3200)), 4 * 1500);
    std::string next = from(4, packets[0]); // the server gave the key to another
    next[11] = 7;
    EXPECT_EQ(student.receive(next), 0);
    EXPECT_EQ(student.receive(from(4, packets[0])), 0);

    KitClock::pass(1100ms);
    ASSERT_EQ(student.speakerLevels.size(), 5u * 4);
    // Source 104 was the last to send with key 4, so it is named here and not 7.
    EXPECT_EQ(student.speakerLevels[4].first, 104u);
    EXPECT_GE(student.speakerLevels[4].second, 20);
    // Over a second without packets has freed a slot for the sixth, who was refused above.
    EXPECT_EQ(student.receive(from(5, packets[0])), 0);
}

TEST_F(AudioEngine, VolumeAndMuteAreHeardAndTheOwnVoiceIsNot) {
    const auto loudnessNow = [&] {
        // Plays out a second first, so that the former measurement doesn't run into this one.
        student.sound.hear(soundRate);
        return loudness(play(packetsOf(tone(300, soundRate))));
    };
    const double full = loudnessNow();
    student.engine->SetSpeakerVolume(50);
    EXPECT_NEAR(loudnessNow() / full, 0.5, 0.1);
    student.engine->MuteSpeaker(true);
    EXPECT_EQ(loudnessNow(), 0);
    student.engine->MuteSpeaker(false);
    // The student now has the teacher's number, 7, and takes the packets for its own voice.
    student.engine->SetSrcId(7);
    EXPECT_EQ(loudnessNow(), 0);
}

TEST_F(AudioEngine, AMachineWithoutSoundSaysSoAndTriesAgainLater) {
    Talker deaf(9);
    deaf.sound.hasMicrophone = deaf.sound.hasSpeaker = false;
    EXPECT_EQ(deaf.engine->StartMic(), RESULT_FAILURE);
    EXPECT_EQ(deaf.engine->StartSpeaker(), RESULT_FAILURE);
    EXPECT_EQ(deaf.receive(packetsOf(Sound(1024))[0]), 0);
    deaf.sound.hasSpeaker = true;
    EXPECT_EQ(deaf.engine->StartSpeaker(), RESULT_OK);

    EXPECT_THAT(deaf.micStatus, ElementsAre(AUDIO_DEVICE_PRESENT, AUDIO_DEVICE_NONE));
    EXPECT_THAT(deaf.speakerStatus,
                ElementsAre(AUDIO_DEVICE_PRESENT, AUDIO_DEVICE_NONE, AUDIO_DEVICE_OPENED));
    EXPECT_EQ(CreateAudioEngine(deaf.sound)->StartMic(), RESULT_FAILURE); // before Init
}

TEST_F(AudioEngine, TellsWhenTheMicrophoneIsUnpluggedAndBack) {
    for (const bool isThere : {false, true}) {
        teacher.sound.hasMicrophone = isThere;
        KitClock::pass(400ms);
        EXPECT_EQ(teacher.micStatus.back(), isThere ? AUDIO_DEVICE_OPENED : AUDIO_DEVICE_NONE);
    }
}

namespace {

class DeviceSettings : public KitTest, public IMultimediaManagerSink {
protected:
    DeviceSettings() {
        KitClock::hold();
        engine->Init(&room, 0);
        manager.SetSink(this);
        // Comes after SetSink(), as the map of devices is filled by the OnDeviceAdd() calls this
        // leads to.
        manager.RefreshDevices();
    }
    ~DeviceSettings() override { ReleaseAudioEngine(); }

    void OnDeviceAdd(CDevice* device, int) override { devices[device->GetGuid()] = device; }
    void OnDeviceRemove(CDevice*, int) override {}
    void OnMicWave(uint16_t level) override { micWave = std::max<int>(micWave, level); }
    void OnSpeakerWave(uint16_t) override {}
    void OnTestEnd() override { ended = true; }

    Talker room{1};
    IAudioEngine* engine = GetAudioEngine();
    CVmMultimediaManager& manager = CVmMultimediaManager::Instance();
    std::map<std::string, CDevice*> devices;
    int micWave = 0;
    bool ended = false;
};

} // namespace

TEST_F(DeviceSettings, TheMicrophoneTestsShowTheLevelAndPlayBackButSendNothing) {
    ASSERT_TRUE(manager.TestMic(devices["micphone"]));
    room.sound.speak(tone(300, 2048));
    KitClock::pass(200ms);
    EXPECT_EQ(micWave, 50);

    ASSERT_TRUE(manager.TestMicAndSpeaker(devices["micphone"], devices["speaker"], 500));
    room.sound.speak(tone(300, 8192));
    Sound heard;
    // Clock and speaker go in step, 320 samples being 20 ms; the limit of 100 steps ends the loop
    // after two seconds if OnTestEnd() never comes.
    for (int step = 0; step < 100 && !ended; ++step) {
        KitClock::pass(20ms);
        std::ranges::copy(room.sound.hear(320), std::back_inserter(heard));
    }
    EXPECT_TRUE(ended);
    EXPECT_GT(loudness(std::span(heard).last(4000)), 2000);
    EXPECT_THAT(room.sent, testing::IsEmpty());
    EXPECT_FALSE(room.sound.isRecording() || room.sound.isPlaying());
}

TEST_F(DeviceSettings, TheSpeakerTestRepeatsItsFile) {
    const auto path = std::filesystem::temp_directory_path() / ("tone" + std::to_string(getpid()));
    const Sound sound = tone(500, 160);
    // 160 samples are 320 bytes or 10 ms; a byte less is refused.
    std::ofstream(path).write(reinterpret_cast<const char*>(sound.data()), 319);
    EXPECT_FALSE(manager.TestSpeaker(devices["speaker"], path));
    std::ofstream(path).write(reinterpret_cast<const char*>(sound.data()), 320);
    ASSERT_TRUE(manager.TestSpeaker(devices["speaker"], path));
    std::filesystem::remove(path);

    int played = 0;
    EXPECT_TRUE(beatUntil([&] {
        advance(10ms);
        played += room.sound.hear(160) == sound;
        return played >= 3;
    }));
    EXPECT_TRUE(manager.StopTestSpeaker());
    EXPECT_FALSE(room.sound.isPlaying());
}

TEST_F(DeviceSettings, ASharedEngineForgetsOnlyTheSinkThatLeavesIt) {
    GetAudioEngine();
    engine->StartMic();
    Talker next{2};
    // The engine's sink is room, so leaving with another one must change nothing.
    engine->DeInit(&next);
    EXPECT_TRUE(room.sound.isRecording());
    engine->DeInit(&room);
    KitClock::pass(1s);
    EXPECT_FALSE(room.sound.isRecording());
    EXPECT_THAT(room.micLevels, testing::IsEmpty());
    ReleaseAudioEngine();
}

TEST_F(DeviceSettings, AReleasedEngineLeavesItsSinkAloneWhileTheOtherLivesOn) {
    GetVideoEngine();
    engine->StartMic();
    ReleaseAudioEngine();
    KitClock::pass(1s);
    EXPECT_FALSE(room.sound.isRecording());
    EXPECT_THAT(room.micLevels, testing::IsEmpty());
    // The same object comes back, as the video engine kept it alive, and the destructor has a
    // reference to release again.
    EXPECT_EQ(GetAudioEngine(), engine);
    ReleaseVideoEngine();
}
