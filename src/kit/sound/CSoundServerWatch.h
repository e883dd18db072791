#pragma once

#include <functional>
#include <memory>

/// Follows whether the sound server answers, for who leaves the sound to a library that would wait
/// for it.
class CSoundServerWatch {
public:
    enum class Server : uint8_t { Silent, Answers, Hangs, None };

    /// Tells of each change and of each new output, on a thread of its own. It begins silent.
    explicit CSoundServerWatch(std::function<void(Server)> changed);
    ~CSoundServerWatch();

private:
    struct Watch;
    const std::shared_ptr<Watch> watch_;
};
