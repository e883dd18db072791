#pragma once

#include <atomic>
#include <optional>

#include "kit/base/core/TimeValue.h"
#include "kit/base/thread/DeviceThread.h"
#include "kit/sound/ISoundSystem.h"

/// How much of what is played stands ready: more would be delay, less leaves gaps on a busy
/// machine.
constexpr auto soundAhead = 120ms;

/// What a stream asks of the thread of its device.
class CSoundTask : public CDeviceTask {
public:
    using Device = ISoundStream::Device;

    CSoundTask(std::string name, size_t block, ISoundSystem::Fill fill, ISoundSystem::Take take)
        : name(std::move(name)), block(block), fill_(std::move(fill)), take_(std::move(take)) {}

    const std::string name;
    const size_t block; // samples
    std::atomic<Device> device{Device::Sought};

    bool Records() const { return take_ != nullptr; }
    bool Fill(std::span<int16_t> samples) {
        return Call([&] { fill_(samples); });
    }
    /// Passes on whole blocks, and keeps the rest for the next time. Drops what a sound server
    /// brings at once after it has hung: it was said long ago.
    bool Take(std::span<const int16_t> samples);

private:
    const ISoundSystem::Fill fill_;
    const ISoundSystem::Take take_;
    std::vector<int16_t> taken_;
    std::optional<std::chrono::steady_clock::time_point> lastTaken_;
    std::chrono::steady_clock::time_point freshFrom_;
};
