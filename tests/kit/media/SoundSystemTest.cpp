#include <filesystem>

#include "support/kit/KitTest.h"
#include "support/media/Speech.h"

namespace {

/// A sound server of the test's own, whose microphone hears its speaker.
class SoundSystem : public KitTest {
protected:
    SoundSystem() {
        std::filesystem::create_directories(folder);
        setenv("PULSE_SERVER", ("unix:" + folder + "/socket").c_str(), 1);
        setenv("ALSOFT_DRIVERS", "pulse", 1);
        setenv("HOME", folder.c_str(), 1);
        setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
        server =
            std::stoi(outputOf("timeout 100 pulseaudio -n --exit-idle-time=-1 --disable-shm -L "
                               "'module-null-sink norewinds=1' -L "
                               "'module-native-protocol-unix auth-anonymous=1 socket=" +
                               folder + "/socket' >/dev/null 2>&1 & echo $!"));
    }
    ~SoundSystem() override {
        kill(server, SIGTERM);
        std::error_code stillInUse;
        std::filesystem::remove_all(folder, stillInUse);
    }

    const std::string folder =
        std::filesystem::temp_directory_path() / ("pulse" + std::to_string(getpid()));
    pid_t server;
};

} // namespace

TEST_F(SoundSystem, WhatIsPlayedOrQueuedIsRecorded) {
    ASSERT_TRUE(beatUntil([&] { return std::filesystem::exists(folder + "/socket"); }));
    ISoundSystem& system = ISoundSystem::Instance();
    std::atomic<int> heard{0};
    const auto microphone = system.Record("", 320, [&](auto block) { heard = loudness(block); });
    ASSERT_TRUE(microphone);

    auto speaker =
        system.Play("", 320, [](auto block) { std::ranges::copy(tone(500, 320), block.begin()); });
    ASSERT_TRUE(speaker);
    EXPECT_TRUE(beatUntil([&] { return heard > 2000; }));
    speaker.reset();
    EXPECT_TRUE(beatUntil([&] { return heard < 100; }));

    const auto output = system.OpenOutput("");
    for (int round = 0; round < 2; ++round) { // it runs dry in between
        EXPECT_EQ(output->Queue(tone(500, 8000)), 0);
        EXPECT_TRUE(beatUntil([&] { return heard > 2000; }));
        EXPECT_TRUE(beatUntil([&] { return output->GetQueueLength() == 0 && heard < 100; }));
    }
}
