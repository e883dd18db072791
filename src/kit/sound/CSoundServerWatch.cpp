/*
 * Asks the PulseAudio server for its outputs about once a second and judges by the answer whether
 * it still responds. Run connects again whenever Follow returns, and Tell passes a state on only
 * if it differs from the last. The thread shares ownership of the Watch, which can therefore
 * outlive the CSoundServerWatch that ends it.
 */
#include "kit/sound/CSoundServerWatch.h"

#include <algorithm>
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

    /// Follows the server until it goes away. False when there is none.
    bool Follow(const Pulse& pulse) {
        CPulseConnection server(pulse);
        bool isAsked = false;
        newestOutput = 0;
        for (int turns = 0; IsWanted(); ++turns) {
            if (!server.Turn()) return !server.IsRefused();
            if (!server.IsReady()) continue;
            // The first ready turn sends the question and restarts the count. Later turns wait for
            // the answer; more than ten without one, about two seconds if nothing else arrives,
            // count as hanging. The question stays open, so a late answer still leads back to
            // Answers.
            if (!std::exchange(isAsked, true)) {
                turns = 0;
                hasAnswered = false;
                server.Ask(pulse.getSinks(server.GetContext(), takeOutput, this));
            } else if (hasAnswered) {
                Tell(Server::Answers);
                Wait(1s);
                isAsked = false;
            } else if (turns > longestAnswer) {
                Tell(Server::Hangs);
            }
        }
        return true;
    }
    static void takeOutput(pa_context*, const pa_sink_info* output, int isEnd, void* self) {
        auto& watch = *static_cast<Watch*>(self);
        // One more than the index, so that 0 is left to mean no output.
        if (output) watch.newestOutput = std::max(watch.newestOutput, output->index + 1);
        // The end of the list or an error sets this: a server that reports an error does respond.
        watch.hasAnswered = isEnd != 0;
    }

    void Tell(Server now) {
        const std::pair state(now, newestOutput);
        // The number is part of the state, so a new output is told even while the server keeps
        // answering.
        if (std::exchange(last, state) != state) Call([&] { changed(now); });
    }

    const std::function<void(Server)> changed;
    bool hasAnswered = false;
    uint32_t newestOutput = 0; // its number, which none after it gets
    std::pair<Server, uint32_t> last{Server::Silent, 0};
};

CSoundServerWatch::CSoundServerWatch(std::function<void(Server)> changed)
    : watch_(std::make_shared<Watch>(std::move(changed))) {
    runWithDevice([watch = watch_] { watch->Run(); });
}

CSoundServerWatch::~CSoundServerWatch() { watch_->End(); }
