#pragma once

#include <csignal>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "support/kit/Shell.h"

/// A sound server of the test's own, once it is started. It has loudspeakers and headphones, and no
/// microphone.
class SoundServer {
public:
    SoundServer() {
        std::filesystem::create_directories(folder_);
        setenv("PULSE_SERVER", ("unix:" + folder_ + "/socket").c_str(), 1);
        setenv("PULSE_RUNTIME_PATH", folder_.c_str(), 1);
        setenv("PULSE_COOKIE", (folder_ + "/cookie").c_str(), 1);
    }
    ~SoundServer() {
        if (process_) tell(SIGKILL);
        std::error_code stillInUse;
        std::filesystem::remove_all(folder_, stillInUse);
    }

    /// Whether the machine has PipeWire instead, beside which PulseAudio can't be installed.
    static bool isReplaced() {
        return outputOf("command -v pulseaudio || command -v pipewire").ends_with("pipewire\n");
    }

    void start() {
        process_ = std::stoi(outputOf(
            "timeout 100 pulseaudio -n --exit-idle-time=-1 --disable-shm --use-pid-file=no "
            "-L 'module-null-sink sink_name=speakers norewinds=1' "
            "-L 'module-null-sink sink_name=headphones norewinds=1' "
            "-L 'module-native-protocol-unix auth-anonymous=1 socket=" +
            folder_ + "/socket' >/dev/null 2>&1 & echo $!"));
        while (control("info 2>/dev/null").empty()) {
            if (kill(process_, 0) != 0) throw std::runtime_error("pulseaudio doesn't start");
            std::this_thread::yield();
        }
    }
    void tell(int signal) const { kill(-process_, signal); } // a group of processes
    static std::string control(const std::string& command) { return outputOf("pactl " + command); }

private:
    const std::string folder_ =
        std::filesystem::temp_directory_path() / ("pulse" + std::to_string(getpid()));
    pid_t process_ = 0;
};
