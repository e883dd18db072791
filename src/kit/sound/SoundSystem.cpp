/*
 * Plays and records through the sound server or ALSA, and lists the server's devices. A stream
 * shares one task with the job that serves it: the job reports the device there, and the stream's
 * destructor ends the task. Listing works apart from this, on a short connection of its own that
 * waits for the answer in the caller's thread.
 */
#include <utility>

#include "kit/base/core/TimeValue.h"
#include "kit/sound/AlsaStream.h"
#include "kit/sound/CPulseStream.h"
#include "kit/sound/ISoundSystem.h"

namespace {

constexpr auto seekPause = 1s;
constexpr auto longestListing = 1s;

/// With the sound server, or without one with the card itself, for as long as the stream lives.
void serve(CSoundTask& task) {
    // Looked up once, before the loop. Where it is null, each round goes straight to ALSA.
    const Pulse* pulse = loadLibrary<Pulse>();
    do {
        // A true result leads back to the server after the pause. A false one hands the task to
        // ALSA, and when that returns, the next round tries the server first again.
        if (pulse && CPulseStream(*pulse, task).Run()) {
            task.device = CSoundTask::Device::Sought;
        } else {
            serveWithAlsa(task);
            task.device = CSoundTask::Device::None;
        }
    } while (task.Wait(seekPause));
}

class SoundStream final : public ISoundStream {
public:
    explicit SoundStream(std::shared_ptr<CSoundTask> task) : task_(std::move(task)) {
        // The lambda holds its own share of the task, so the task stays alive while `serve` is
        // still winding down after the stream is gone.
        runWithDevice([task = task_] { serve(*task); });
    }
    ~SoundStream() override { task_->End(); }

    Device GetDevice() const override { return task_->device; }

private:
    const std::shared_ptr<CSoundTask> task_;
};

// The overloads let the one callback in `devices` filter both kinds: sinks are all taken, sources
// only if they are microphones.
bool isListed(const pa_sink_info&) { return true; }
bool isListed(const pa_source_info& source) { return isMicrophone(source); }

/// What a function of the server lists.
template <class Info>
std::vector<SoundDevice> devices(auto Pulse::*list) {
    struct Listing {
        std::vector<SoundDevice> devices;
        bool isAsked = false;
        bool isComplete = false;
    } listing;
    // It captures nothing, as only such a lambda converts to a C function pointer, so the listing
    // comes in through `result`. At the end or on an error `isEnd` isn't zero and `info` must not
    // be read.
    const auto take = [](pa_context*, const Info* info, int isEnd, void* result) {
        auto& listing = *static_cast<Listing*>(result);
        if (isEnd) listing.isComplete = true;
        else if (isListed(*info)) listing.devices.push_back({info->name, info->description});
    };

    const Pulse* pulse = loadLibrary<Pulse>();
    if (!pulse) return {};
    // Declared after `listing` and so destroyed before it: the callback's pointer to the listing
    // outlives the connection.
    CPulseConnection server(*pulse);
    const auto end = std::chrono::steady_clock::now() + longestListing;
    // The request goes out once, in the first turn that finds the server ready. If the second runs
    // out or the connection fails, what has arrived so far is returned, perhaps nothing.
    while (!listing.isComplete && std::chrono::steady_clock::now() < end && server.Turn())
        if (server.IsReady() && !std::exchange(listing.isAsked, true))
            server.Ask((pulse->*list)(server.GetContext(), take, &listing));
    return listing.devices;
}

class SoundSystem final : public ISoundSystem {
public:
    std::vector<SoundDevice> GetOutputs() override {
        return devices<pa_sink_info>(&Pulse::getSinks);
    }
    std::vector<SoundDevice> GetInputs() override {
        return devices<pa_source_info>(&Pulse::getSources);
    }

    std::unique_ptr<ISoundStream> Play(const std::string& id, size_t block, Fill fill) override {
        return std::make_unique<SoundStream>(
            std::make_shared<CSoundTask>(id, block, std::move(fill), nullptr));
    }
    std::unique_ptr<ISoundStream> Record(const std::string& id, size_t block, Take take) override {
        return std::make_unique<SoundStream>(
            std::make_shared<CSoundTask>(id, block, nullptr, std::move(take)));
    }
};

// Not owned: whoever sets a replacement keeps it alive while it is in use. Null brings the real
// system back.
std::atomic<ISoundSystem*> replacement{nullptr};

} // namespace

ISoundSystem& ISoundSystem::Instance() {
    static SoundSystem system;
    // Read once, so that the test and the result use the same pointer even if another thread
    // replaces it in between.
    ISoundSystem* other = replacement;
    return other ? *other : system;
}

void ISoundSystem::Replace(ISoundSystem* system) { replacement = system; }
