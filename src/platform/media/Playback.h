#pragma once

#include <QImage>
#include <functional>
#include <memory>
#include <optional>

namespace platform {

/// One movie in libmpv, from opening to closing, on a thread of its own: the main thread only
/// leaves its wishes here and fetches the status. It loads and starts libmpv as soon as it is made,
/// so one that is made ahead opens its movie sooner.
class Playback {
public:
    struct Wishes {
        std::optional<QByteArray> source{}; // given once
        bool isPaused = true;
        double rate = 1;
        double volume = 1;
        QSize room{};                 // pixels, for the picture to fit into
        bool enlarges = true;         // a small movie to the room
        std::optional<double> seek{}; // until that position is reached
    };
    struct Status {
        /// HeldUp: by the sound server, for as long as that hangs. Another playback can go on.
        enum class Stage { Opening, Playable, Stalled, HeldUp, Ended, Failed };
        Stage stage = Stage::Opening;
        double duration = 0;
        double position = 0;
        QImage picture{};
    };

    /// So that the first movie needn't wait for libmpv.
    static void load();

    Playback();
    ~Playback(); // closes it, and waits for nothing
    Playback(const Playback&) = delete;
    Playback& operator=(const Playback&) = delete;

    /// `changed` is called on the main thread when more than the position is new.
    void open(const QByteArray& source, std::function<void()> changed);

    void wish(const std::function<void(Wishes&)>& change);
    Status status() const;

private:
    class Work;
    const std::shared_ptr<Work> work_;
};

} // namespace platform
