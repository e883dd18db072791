#include "platform/media/Playback.h"

#include <malloc.h>

#include <clocale>

#include "kit/base/thread/DeviceThread.h"
#include "platform/core/Callback.h"
#include "platform/core/Clock.h"
#include "platform/media/Mpv.h"
#include "platform/media/MpvEngine.h"

namespace platform {
namespace {

/// What films free stays with the program, so that the next one opens in it: new pages would take
/// longer than all the rest. The system gets it back once none has been open for a while.
class FilmMemory {
public:
    void opened() {
        ++films_;
        rest_.stop();
    }
    void closed() {
        if (--films_ > 0) return;
        rest_.once(10s, [] { inBackground([] { malloc_trim(0); }); });
    }

private:
    int films_ = 0;
    Timer rest_;
};

FilmMemory filmMemory;

} // namespace

class Playback::Work : public CDeviceTask, public std::enable_shared_from_this<Work> {
public:
    void run();
    void wake();
    void publish(const Status& status, std::optional<double> reached);

    std::function<void()> changed; // main thread only

    std::mutex mutex; // for all below
    Wishes wishes;
    Status status;

private:
    std::optional<Wishes> waitForWishes(); // nothing once it is closed

    std::condition_variable work_;
    bool hasWork_ = true;
    bool isAnnounced_ = false; // a call of changed is on its way
};

void Playback::load() {
    runWithDevice([] { loadLibrary<Mpv>(); });
}

Playback::Playback() : work_(std::make_shared<Work>()) {
    // libmpv refuses to start in a process that writes numbers in the user's language.
    if (qstrcmp(std::setlocale(LC_NUMERIC, nullptr), "C") != 0) std::setlocale(LC_NUMERIC, "C");
    filmMemory.opened();
    runWithDevice([work = work_] { work->run(); });
}

Playback::~Playback() {
    work_->changed = {};
    work_->End();
    work_->wake();
    filmMemory.closed();
}

void Playback::open(const QByteArray& source, std::function<void()> changed) {
    work_->changed = std::move(changed);
    wish([&](Wishes& wishes) { wishes.source = source; });
}

void Playback::wish(const std::function<void(Wishes&)>& change) {
    {
        const std::lock_guard lock(work_->mutex);
        change(work_->wishes);
    }
    work_->wake();
}

Playback::Status Playback::status() const {
    const std::lock_guard lock(work_->mutex);
    auto status = work_->status;
    const auto seek = work_->wishes.seek;
    if (!seek) return status;
    status.position = *seek;
    if (status.stage == Status::Stage::Ended) status.stage = Status::Stage::Playable;
    return status;
}

void Playback::Work::run() {
    MpvEngine engine([this] { wake(); });
    while (const auto wishes = waitForWishes()) {
        const auto reached = engine.step(*wishes);
        publish(engine.status(), reached);
    }
}

void Playback::Work::wake() {
    {
        const std::lock_guard lock(mutex);
        hasWork_ = true;
    }
    work_.notify_one();
}

std::optional<Playback::Wishes> Playback::Work::waitForWishes() {
    std::unique_lock lock(mutex);
    work_.wait(lock, [this] { return hasWork_; });
    hasWork_ = false;
    if (!IsWanted()) return {};
    return wishes;
}

/// A main thread that is busy misses pictures; they don't pile up.
void Playback::Work::publish(const Status& now, std::optional<double> reached) {
    std::unique_lock lock(mutex);
    if (wishes.seek == reached) wishes.seek.reset();
    const auto before = std::exchange(status, now);
    const bool hasOnlyMovedOn = now.stage == Status::Stage::Playable && !reached &&
                                now.stage == before.stage && now.duration == before.duration &&
                                now.picture.cacheKey() == before.picture.cacheKey();
    if (hasOnlyMovedOn || isAnnounced_) return;
    isAnnounced_ = true;
    lock.unlock(); // or the main thread wakes only to wait for it
    Call([this] {
        later([self = shared_from_this()] {
            {
                const std::lock_guard lock(self->mutex);
                self->isAnnounced_ = false;
            }
            call(self->changed);
        });
    });
}

} // namespace platform
