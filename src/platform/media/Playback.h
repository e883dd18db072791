#pragma once

#include <QImage>
#include <QThread>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>

namespace platform {

/// One movie in libmpv, from opening to closing, on a thread of its own: the main thread only
/// leaves its wishes here and fetches the status. It loads and starts libmpv as soon as it is made,
/// so one that is made ahead opens its movie sooner.
class Playback : public QThread {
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
        enum class Stage { Opening, Playable, Stalled, Ended, Failed };
        Stage stage = Stage::Opening;
        double duration = 0;
        double position = 0;
        QImage picture{};
    };

    Playback();
    ~Playback() override;
    /// `changed` is called on the main thread when more than the position is new, until close().
    void open(const QByteArray& source, std::function<void()> changed);
    void close(); // returns at once; it deletes itself when the thread has ended

    void wish(const std::function<void(Wishes&)>& change);
    Status status() const;

private:
    void run() override;
    void wake();
    std::optional<Wishes> waitForWork(); // nothing once it is closed
    void publish(const Status& status, std::optional<double> reached);
    void announce();

    std::function<void()> changed_; // main thread only

    mutable std::mutex mutex_; // for all below
    std::condition_variable work_;
    bool hasWork_ = true;
    bool isClosed_ = false;
    bool isAnnounced_ = false; // a call of changed_ is on its way
    Wishes wishes_;
    Status status_;
};

} // namespace platform
