#include "platform/media/Playback.h"

#include <QCoreApplication>
#include <clocale>

#include "platform/core/Callback.h"
#include "platform/media/MpvEngine.h"

namespace platform {

Playback::Playback() : QThread(QCoreApplication::instance()) {
    // libmpv refuses to start in a process that writes numbers in the user's language.
    if (qstrcmp(std::setlocale(LC_NUMERIC, nullptr), "C") != 0) std::setlocale(LC_NUMERIC, "C");
    connect(this, &QThread::finished, this, &QObject::deleteLater);
    start();
}

Playback::~Playback() {
    close();
    wait();
}

void Playback::open(const QByteArray& source, std::function<void()> changed) {
    changed_ = std::move(changed);
    wish([&](Wishes& wishes) { wishes.source = source; });
}

void Playback::close() {
    changed_ = {};
    {
        const std::lock_guard lock(mutex_);
        isClosed_ = true;
    }
    wake();
}

void Playback::wish(const std::function<void(Wishes&)>& change) {
    {
        const std::lock_guard lock(mutex_);
        change(wishes_);
    }
    wake();
}

Playback::Status Playback::status() const {
    const std::lock_guard lock(mutex_);
    auto status = status_;
    if (!wishes_.seek) return status;
    status.position = *wishes_.seek;
    if (status.stage == Status::Stage::Ended) status.stage = Status::Stage::Playable;
    return status;
}

void Playback::run() {
    MpvEngine engine([this] { wake(); });
    while (const auto wishes = waitForWork()) {
        const auto reached = engine.step(*wishes);
        publish(engine.status(), reached);
    }
}

void Playback::wake() {
    {
        const std::lock_guard lock(mutex_);
        hasWork_ = true;
    }
    work_.notify_one();
}

std::optional<Playback::Wishes> Playback::waitForWork() {
    std::unique_lock lock(mutex_);
    work_.wait(lock, [this] { return hasWork_; });
    hasWork_ = false;
    if (isClosed_) return {};
    return wishes_;
}

/// A main thread that is busy misses pictures; they don't pile up.
void Playback::publish(const Status& status, std::optional<double> reached) {
    std::unique_lock lock(mutex_);
    if (wishes_.seek == reached) wishes_.seek.reset();
    const auto before = std::exchange(status_, status);
    const bool hasOnlyMovedOn = status.stage == Status::Stage::Playable && !reached &&
                                status.stage == before.stage &&
                                status.duration == before.duration &&
                                status.picture.cacheKey() == before.picture.cacheKey();
    if (hasOnlyMovedOn || std::exchange(isAnnounced_, true)) return;
    lock.unlock(); // or the main thread wakes only to wait for it
    QMetaObject::invokeMethod(
        this, [this] { announce(); }, Qt::QueuedConnection);
}

void Playback::announce() {
    {
        const std::lock_guard lock(mutex_);
        isAnnounced_ = false;
    }
    call(changed_);
}

} // namespace platform
