#pragma once

#include <condition_variable>
#include <mutex>

/// Lets one waiter pass for a signal, whichever comes first. The waiter may then delete the event.
class CEventWrapper {
public:
    void Signal() {
        std::scoped_lock lock(lock_);
        signalled_ = true;
        condition_.notify_one();
    }

    void Wait() {
        std::unique_lock lock(lock_);
        condition_.wait(lock, [this] { return signalled_; });
        signalled_ = false;
    }

private:
    std::mutex lock_;
    std::condition_variable condition_;
    bool signalled_ = false;
};
