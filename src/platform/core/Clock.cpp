#include "platform/core/Clock.h"

#include <QCoreApplication>
#include <QThreadPool>
#include <QTimer>
#include <algorithm>
#include <cassert>
#include <map>
#include <mutex>

#include "kit/base/thread/MainThread.h"

namespace platform {
namespace {

using Moment = Clock::time_point;

struct Held {
    Moment now;
    QDateTime date;
    Moment dateAt; // the moment at which `date` was right
};
std::optional<Held> held;

/// All timers of the process, by the moment at which they are due and the order in which they were
/// started. One timer of the system wakes up for the next one.
class TimerQueue {
public:
    static TimerQueue& shared() {
        assert(isMainThread());
        static auto* queue = new TimerQueue; // outlives static objects that still hold timers
        return *queue;
    }

    quint64 add(Moment due, Clock::duration interval, std::function<void()> function) {
        const auto id = ++lastId_;
        due_.emplace(id, due);
        entries_.emplace(
            std::pair(due, id),
            Entry{interval, std::make_shared<std::function<void()>>(std::move(function))});
        wakeUp();
        return id;
    }

    void remove(quint64 id) {
        const auto due = due_.find(id);
        if (due == due_.end()) return;
        // Destroyed last: what the function holds may stop and start other timers as it goes.
        const auto entry = entries_.extract({due->second, id});
        due_.erase(due);
    }

    std::optional<Moment> next() const {
        if (entries_.empty()) return {};
        return entries_.begin()->first.first;
    }

    void runDue() {
        // Timers that are started meanwhile wait for the next pass, however short they are.
        const auto newest = lastId_;
        const auto now = Clock::now();
        for (auto entry = entries_.begin(); entry != entries_.end() && entry->first.first <= now;) {
            const auto [due, id] = entry->first;
            if (id > newest) {
                ++entry;
                continue;
            }
            run(entries_.extract(entry).mapped(), due, id, now);
            entry = entries_.upper_bound({due, id});
        }
        wakeUp();
    }

    void wakeUp() {
        if (held || entries_.empty()) return alarm_.stop();
        const auto left = *next() - Clock::now();
        // The system's timer takes no more than 24 days.
        alarm_.start(std::clamp<std::chrono::milliseconds>(
            std::chrono::ceil<std::chrono::milliseconds>(left), 0ms, 24h));
    }

private:
    TimerQueue() {
        alarm_.setSingleShot(true);
        alarm_.setTimerType(Qt::PreciseTimer);
        QObject::connect(&alarm_, &QTimer::timeout, [this] { runDue(); });
    }

    struct Entry {
        Clock::duration interval;
        std::shared_ptr<std::function<void()>> function;
    };

    void run(const Entry& entry, Moment due, quint64 id, Moment now) {
        due_.erase(id);
        if (entry.interval > Clock::duration::zero()) {
            // Beats that were missed are not made up for.
            const auto again = due + entry.interval * ((now - due) / entry.interval + 1);
            due_.emplace(id, again);
            entries_.emplace(std::pair(again, id), entry);
        }
        (*entry.function)();
    }

    std::map<std::pair<Moment, quint64>, Entry> entries_;
    std::map<quint64, Moment> due_;
    quint64 lastId_ = 0;
    QTimer alarm_;
};

/// The serial queues. What they still hold is done before the application object goes.
class Queues {
public:
    static Queues& shared() {
        static auto* queues = new Queues;
        return *queues;
    }

    QThreadPool& named(const QString& name) {
        const std::lock_guard lock(mutex_);
        const auto [queue, isNew] = queues_.try_emplace(name);
        if (isNew) queue->second.setMaxThreadCount(1);
        return queue->second;
    }

    /// Work may hand further work to another queue.
    void waitForAll() {
        do {
            for (auto* queue : all()) queue->waitForDone();
        } while (std::ranges::any_of(all(), &QThreadPool::activeThreadCount));
    }

private:
    Queues() {
        qAddPostRoutine([] { shared().waitForAll(); });
    }

    std::vector<QThreadPool*> all() {
        const std::lock_guard lock(mutex_);
        std::vector<QThreadPool*> queues;
        for (auto& [name, queue] : queues_) queues.push_back(&queue);
        return queues;
    }

    std::mutex mutex_;
    std::map<QString, QThreadPool> queues_;
};

void runMainLoopOnce() {
    QCoreApplication::sendPostedEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QCoreApplication::processEvents();
}

} // namespace

Clock::time_point Clock::now() {
    if (held) return held->now;
    return time_point(std::chrono::steady_clock::now().time_since_epoch());
}

QDateTime Clock::date() {
    if (!held) return QDateTime::currentDateTime();
    return held->date.addMSecs(
        std::chrono::duration_cast<std::chrono::milliseconds>(held->now - held->dateAt).count());
}

double Clock::unixTime() { return double(date().toMSecsSinceEpoch()) / 1000; }

void Clock::hold(const QDateTime& date) {
    const auto at = now();
    held = Held{at, date, at};
    TimerQueue::shared().wakeUp();
}

void Clock::advance(duration by) {
    assert(held);
    auto& timers = TimerQueue::shared();
    const auto end = held->now + by;
    runMainLoopOnce();
    while (timers.next() && *timers.next() <= end) {
        held->now = std::max(held->now, *timers.next());
        timers.runDue();
        runMainLoopOnce();
    }
    held->now = end;
    runMainLoopOnce();
}

void Clock::release() {
    held.reset();
    TimerQueue::shared().wakeUp();
}

bool Clock::isHeld() { return held.has_value(); }

void Timer::once(Clock::duration delay, std::function<void()> function) {
    stop();
    // The timer itself may be gone after the call, so it forgets its number before.
    id_ = TimerQueue::shared().add(Clock::now() + delay, Clock::duration::zero(),
                                   [this, function = std::move(function)] {
                                       id_ = 0;
                                       function();
                                   });
}

void Timer::every(Clock::duration interval, std::function<void()> function) {
    stop();
    interval = std::max(interval, Clock::duration(1ms));
    id_ = TimerQueue::shared().add(Clock::now() + interval, interval, std::move(function));
}

void Timer::stop() {
    if (id_) TimerQueue::shared().remove(std::exchange(id_, 0));
}

void after(const Living* owner, Clock::duration delay, std::function<void()> function) {
    TimerQueue::shared().add(Clock::now() + delay, Clock::duration::zero(),
                             weakly(owner, std::move(function)));
}

void later(std::function<void()> function) {
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(function),
                              Qt::QueuedConnection);
}

void later(const Living* owner, std::function<void()> function) {
    later(weakly(owner, std::move(function)));
}

void inBackground(std::function<void()> work, std::function<void()> done) {
    onQueue({}, std::move(work), std::move(done));
}

void onQueue(const QString& name, std::function<void()> work, std::function<void()> done) {
    Queues::shared().named(name).start([work = std::move(work), done = std::move(done)]() mutable {
        std::exchange(work, {})();
        // `done` is moved, not copied: what it holds must not be destroyed on this thread.
        if (done) later(std::exchange(done, {}));
    });
}

void waitForBackground() {
    Queues::shared().waitForAll();
    QThreadPool::globalInstance()->waitForDone();
}

} // namespace platform
