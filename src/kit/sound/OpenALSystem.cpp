/*
 * Plays and records through OpenAL and provides the sound system that ISoundSystem::Instance
 * returns unless a replacement is set. Play and Record each give PolledStream a function that
 * opens a device and one that serves it. The thread of the stream calls the second about every 20
 * ms, drops a device that was disconnected and tries once a second to open it again.
 */
#include <atomic>
#include <condition_variable>
#include <thread>

#include "kit/base/core/TimeValue.h"
#include "kit/sound/COpenALOutput.h"
#include "kit/sound/ISoundSystem.h"

namespace {

constexpr int blocksAhead = 4;
constexpr int blocksKept = 8; // by the microphone, for a thread that comes late
// OpenAL mixes and records some 20 ms at a time, and waking costs more than the work.
constexpr auto pollPause = 20ms;
constexpr auto reopenPause = 1s;

class Microphone {
public:
    static std::unique_ptr<Microphone> Open(const std::string& name, size_t block) {
        const OpenAL* al = loadLibrary<OpenAL>();
        if (!al) return nullptr;
        // The last argument is the capture buffer in samples: blocks of 320 make it 2560. What
        // comes while it is full is lost.
        ALCdevice* device =
            al->captureOpenDevice(name.empty() ? nullptr : name.c_str(), soundRate,
                                  AL_FORMAT_MONO16, static_cast<ALCsizei>(block * blocksKept));
        return device ? std::make_unique<Microphone>(*al, device) : nullptr;
    }

    // Takes over the open device, which the destructor closes.
    Microphone(const OpenAL& al, ALCdevice* device) : al_(al), device_(device) {
        al_.captureStart(device_);
    }
    ~Microphone() {
        al_.captureStop(device_);
        al_.captureCloseDevice(device_);
    }

    bool IsConnected() const { return al_.IsConnected(device_); }

    /// All of the block or nothing.
    bool Read(std::span<int16_t> block) {
        ALCint waiting = 0;
        al_.getIntegers(device_, ALC_CAPTURE_SAMPLES, 1, &waiting);
        // Asking OpenAL for more samples than are waiting is an error, so a part of a block stays
        // in the device until the rest has come.
        if (waiting < std::ssize(block)) return false;
        al_.captureSamples(device_, block.data(), static_cast<ALCsizei>(block.size()));
        return true;
    }

private:
    const OpenAL& al_;
    ALCdevice* const device_;
};

/// OpenAL calls nobody back, so a thread looks after the device.
class PolledStream final : public ISoundStream {
public:
    template <class Open, class Serve>
    static std::unique_ptr<ISoundStream> Start(Open open, Serve serve) {
        // The first opening happens on the caller's thread, so that a device that can't be opened
        // shows as null. Later ones happen on the stream's thread, where a failure just means
        // another try.
        auto device = open();
        if (!device) return nullptr;
        auto stream = std::make_unique<PolledStream>();
        stream->thread_ = std::jthread(
            [open, serve, device = std::move(device)](const std::stop_token& stop) mutable {
                while (!stop.stop_requested()) {
                    if (!device) device = open();
                    // A lost device is closed before serving. The turn then ends with the long
                    // pause, and the next one opens the device anew.
                    if (device && !device->IsConnected()) device.reset();
                    if (device) serve(*device);
                    Pause(stop, device ? pollPause : reopenPause);
                }
            });
        return stream;
    }

private:
    static void Pause(const std::stop_token& stop, std::chrono::milliseconds time) {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        // The predicate stays false, so this ends by time or by a stop request. A plain sleep
        // would hold up the deletion of the stream, which joins the thread, for as much as a
        // second.
        std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
    }

    // Its destructor requests the stop and joins, so no call to fill or take is running once the
    // stream is gone.
    std::jthread thread_;
};

std::vector<std::string> deviceNames(ALCenum list) {
    std::vector<std::string> names;
    const OpenAL* al = loadLibrary<OpenAL>();
    // The list is a row of strings, each with its own terminator, and an empty one ends it. After
    // "ab" the pointer moves on by 2 + 1 to the next name. Without the library or a list the
    // result is empty.
    for (const char* name = al ? al->getString(nullptr, list) : nullptr; name && *name;)
        name += names.emplace_back(name).size() + 1;
    return names;
}

class OpenALSystem final : public ISoundSystem {
public:
    std::vector<std::string> GetOutputNames() override {
        return deviceNames(ALC_ALL_DEVICES_SPECIFIER);
    }
    std::vector<std::string> GetInputNames() override {
        return deviceNames(ALC_CAPTURE_DEVICE_SPECIFIER);
    }

    std::unique_ptr<ISoundOutput> OpenOutput(const std::string& name) override {
        return COpenALOutput::Open(name);
    }

    std::unique_ptr<ISoundStream> Play(const std::string& name, size_t block, Fill fill) override {
        return PolledStream::Start(
            [name] { return COpenALOutput::Open(name); },
            [fill, samples = std::vector<int16_t>(block)](COpenALOutput& output) mutable {
                // With one block still queued, three are added. The loop counts its own rounds
                // instead of asking the output again, so it ends even if Queue fails.
                for (int queued = output.GetQueueLength(); queued < blocksAhead; ++queued) {
                    fill(samples);
                    output.Queue(samples);
                }
            });
    }

    std::unique_ptr<ISoundStream> Record(const std::string& name, size_t block,
                                         Take take) override {
        // A thread that comes late finds several blocks and passes them on one after the other,
        // until less than a block is left.
        return PolledStream::Start(
            [name, block] { return Microphone::Open(name, block); },
            [take, samples = std::vector<int16_t>(block)](Microphone& microphone) mutable {
                while (microphone.Read(samples)) take(samples);
            });
    }
};

// Not owned: whoever sets it keeps it alive while it is in use.
std::atomic<ISoundSystem*> replacement{nullptr};

} // namespace

ISoundSystem& ISoundSystem::Instance() {
    static OpenALSystem system;
    // Read once, so that a Replace on another thread can't turn it to null between the test and
    // the use.
    ISoundSystem* other = replacement;
    return other ? *other : system;
}

void ISoundSystem::Replace(ISoundSystem* system) { replacement = system; }
