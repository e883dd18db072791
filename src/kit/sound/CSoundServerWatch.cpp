#include "kit/sound/CSoundServerWatch.h"

#include <utility>

#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/DeviceThread.h"
#include "kit/sound/CPulseConnection.h"

namespace {

constexpr int longestAnswer = 10; // turns without one, of a fifth of a second

} // namespace

struct CSoundServerWatch::Watch : CDeviceTask {
    explicit Watch(std::function<void(Server)> changed) : changed(std::move(changed)) {}

    void Run() {
        const Pulse* pulse = loadLibrary<Pulse>();
        do Tell(pulse && Follow(*pulse) ? Server::Silent : Server::None);
        while (Wait(1s));
    }

    /// Until it goes away. False when there is none.
    bool Follow(const Pulse& pulse) {
        bool hasAnswered = true;
        CPulseConnection server(pulse);
        for (int turns = 0; IsWanted(); ++turns) {
            if (!server.Turn()) return !server.IsRefused();
            if (!server.IsReady()) continue;
            if (!hasAnswered && turns > longestAnswer) Tell(Server::Hangs);
            if (!std::exchange(hasAnswered, false)) continue;
            Tell(Server::Answers);
            Wait(1s);
            turns = 0;
            server.Ask(pulse.getServerInfo(server.GetContext(), takeAnswer, &hasAnswered));
        }
        return true;
    }
    static void takeAnswer(pa_context*, const pa_server_info*, void* hasAnswered) {
        *static_cast<bool*>(hasAnswered) = true;
    }

    void Tell(Server now) {
        if (std::exchange(last, now) != now) Call([&] { changed(now); });
    }

    const std::function<void(Server)> changed;
    Server last = Server::Silent;
};

CSoundServerWatch::CSoundServerWatch(std::function<void(Server)> changed)
    : watch_(std::make_shared<Watch>(std::move(changed))) {
    runWithDevice([watch = watch_] { watch->Run(); });
}

CSoundServerWatch::~CSoundServerWatch() { watch_->End(); }
