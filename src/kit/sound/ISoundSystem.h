#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kit/base/codec/Sound.h"

/// A device that calls back on a thread of its own until this is deleted, which waits for a running
/// call and for nothing else. While there is no device, or it doesn't answer, the calls pause.
class ISoundStream {
public:
    enum class Device : uint8_t { Sought, Open, None };

    virtual ~ISoundStream() = default;
    virtual Device GetDevice() const { return Device::Open; }
};

inline ISoundStream::Device stateOf(const std::unique_ptr<ISoundStream>& stream) {
    return stream ? stream->GetDevice() : ISoundStream::Device::None;
}

struct SoundDevice {
    std::string id;
    std::string name; // as people know it
};

/// The sound devices of the machine. An empty id is the default device, also when another one
/// becomes it. What another program plays is no input. Nothing is loaded before the first call.
class ISoundSystem {
public:
    using Fill = std::function<void(std::span<int16_t>)>;
    using Take = std::function<void(std::span<const int16_t>)>;

    static ISoundSystem& Instance();
    static ISoundSystem& Or(ISoundSystem* own) { return own ? *own : Instance(); }
    /// Tests put their own here (support/kit/HandSound.h); null gives the machine's back.
    static void Replace(ISoundSystem* system);

    virtual ~ISoundSystem() = default;

    virtual std::vector<SoundDevice> GetOutputs() = 0;
    virtual std::vector<SoundDevice> GetInputs() = 0;

    // A system without such a device answers null. The machine's gives a stream that seeks one.
    /// Asks for blocks of that many samples, a few ahead of what is heard.
    virtual std::unique_ptr<ISoundStream> Play(const std::string& id, size_t block, Fill fill) = 0;
    /// Gives blocks of that many samples.
    virtual std::unique_ptr<ISoundStream> Record(const std::string& id, size_t block,
                                                 Take take) = 0;
};
