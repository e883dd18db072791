#include "kit/sound/CSoundServerWatch.h"

#include <utility>

#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/DeviceThread.h"
#include "kit/sound/CPulseConnection.h"

struct CSoundServerWatch::Watch : CDeviceTask {
    explicit Watch(std::function<void(Server)> changed) : changed(std::move(changed)) {}

    void Run() {
        const Pulse* pulse = loadLibrary<Pulse>();
        do Tell(pulse && Follow(*pulse) ? Server::Silent : Server::None);
        while (Wait(1s));
    }

    /// Until it goes away. False when there is none.
    bool Follow(const Pulse& pulse) {
        CPulseConnection server(pulse);
        while (IsWanted()) {
            if (!server.Turn()) return !server.IsRefused();
            if (server.IsReady()) Tell(Server::Answers);
        }
        return true;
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
