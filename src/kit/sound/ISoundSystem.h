#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kit/base/codec/Sound.h"

/// Plays block after block. One thread at a time uses it; deleting it closes the device.
class ISoundOutput {
public:
    virtual ~ISoundOutput() = default;

    /// Copies the block and plays it behind the others, also after a Stop or when they ran out.
    /// Answers 0 or the device's error. Played blocks are freed as it goes.
    virtual int Queue(std::span<const int16_t> samples) = 0;
    /// The blocks that aren't played to their end yet.
    virtual int GetQueueLength() = 0;
    /// Drops what waits.
    virtual void Stop() = 0;
};

/// A device that calls back on a thread of its own until this is deleted, which waits for a running
/// call. When the device goes away, the calls pause until it is there again.
class ISoundStream {
public:
    virtual ~ISoundStream() = default;
};

/// The sound devices of the machine. An empty name is the default device; what can't be opened is
/// null. Nothing is loaded before the first call.
class ISoundSystem {
public:
    using Fill = std::function<void(std::span<int16_t>)>;
    using Take = std::function<void(std::span<const int16_t>)>;

    static ISoundSystem& Instance();
    static ISoundSystem& Or(ISoundSystem* own) { return own ? *own : Instance(); }
    /// Tests put their own here (support/kit/HandSound.h); null gives the machine's back.
    static void Replace(ISoundSystem* system);

    virtual ~ISoundSystem() = default;

    virtual std::vector<std::string> GetOutputNames() = 0;
    virtual std::vector<std::string> GetInputNames() = 0;

    virtual std::unique_ptr<ISoundOutput> OpenOutput(const std::string& name) = 0;
    /// Asks for blocks of that many samples, a few ahead of what is heard.
    virtual std::unique_ptr<ISoundStream> Play(const std::string& name, size_t block,
                                               Fill fill) = 0;
    /// Gives blocks of that many samples.
    virtual std::unique_ptr<ISoundStream> Record(const std::string& name, size_t block,
                                                 Take take) = 0;
};
