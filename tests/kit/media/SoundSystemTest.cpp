#include <filesystem>

#include "support/kit/KitTest.h"
#include "support/media/Speech.h"

namespace {

using Device = ISoundStream::Device;

/// A sound server of the test's own. It has loudspeakers and headphones, and no microphone.
class SoundSystem : public KitTest {
protected:
    SoundSystem() {
        std::filesystem::create_directories(folder);
        setenv("PULSE_SERVER", ("unix:" + folder + "/socket").c_str(), 1);
        setenv("HOME", folder.c_str(), 1);
        setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    }
    ~SoundSystem() override {
        if (server) tellServer(SIGKILL);
        std::error_code stillInUse;
        std::filesystem::remove_all(folder, stillInUse);
    }

    void startServer() {
        server = std::stoi(outputOf(
            "timeout 100 pulseaudio -n --exit-idle-time=-1 --disable-shm --use-pid-file=no "
            "-L 'module-null-sink sink_name=speakers norewinds=1' "
            "-L 'module-null-sink sink_name=headphones norewinds=1' "
            "-L 'module-native-protocol-unix auth-anonymous=1 socket=" +
            folder + "/socket' >/dev/null 2>&1 & echo $!"));
        EXPECT_TRUE(beatUntil([] { return !control("info 2>/dev/null").empty(); }));
    }
    void tellServer(int signal) { kill(-server, signal); } // a group of processes
    static std::string control(const std::string& command) { return outputOf("pactl " + command); }
    /// A microphone that hears what a sink plays.
    static std::string plugIn(const std::string& sink) {
        return control("load-module module-remap-source source_name=ear-of-" + sink +
                       " master=" + sink + ".monitor");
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
        heard = 0;
        return beatUntil([this] { return heard > 2000; });
    }

    const std::string folder =
        std::filesystem::temp_directory_path() / ("pulse" + std::to_string(getpid()));
    pid_t server = 0;
    std::atomic<int> heard{0};
};

} // namespace

TEST_F(SoundSystem, SoundsAsSoonAsThereIsAServerAndAfterItsRestart) {
    const auto speaker = play();
    const auto microphone = record();
    for (int start = 0; start < 2; ++start) {
        EXPECT_TRUE(beatUntil([&] { return speaker->GetDevice() == Device::None; }));
        startServer();
        plugIn("speakers");
        EXPECT_TRUE(isHeard());
        tellServer(SIGKILL);
    }
}

TEST_F(SoundSystem, FollowsTheHeadphonesAndHearsOnlyMicrophones) {
    startServer();
    const auto speaker = play();
    const auto microphone = record();
    EXPECT_TRUE(beatUntil([&] { return microphone->GetDevice() == Device::None; }));
    beatFor(300ms);
    EXPECT_EQ(heard, 0) << "what the loudspeakers play";

    const std::string ear = plugIn("speakers");
    EXPECT_TRUE(isHeard());
    control("set-default-sink headphones");
    EXPECT_TRUE(beatUntil([&] { return heard == 0; }));
    plugIn("headphones");
    control("set-default-source ear-of-headphones");
    EXPECT_TRUE(isHeard());

    EXPECT_THAT(ISoundSystem::Instance().GetInputNames(),
                testing::ElementsAre("ear-of-speakers", "ear-of-headphones"));
    control("unload-module module-remap-source");
    EXPECT_TRUE(beatUntil([&] { return microphone->GetDevice() == Device::None; }));
    heard = 0;
    beatFor(300ms);
    EXPECT_EQ(heard, 0);
}

TEST_F(SoundSystem, NobodyWaitsForAServerThatHangs) {
    startServer();
    auto speaker = play();
    EXPECT_TRUE(beatUntil([&] { return speaker->GetDevice() == Device::Open; }));
    tellServer(SIGSTOP);
    const auto start = std::chrono::steady_clock::now();
    speaker = play();
    speaker.reset();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 100ms);
    speaker = play();
    tellServer(SIGCONT);
    plugIn("speakers");
    const auto microphone = record();
    EXPECT_TRUE(isHeard());
}
