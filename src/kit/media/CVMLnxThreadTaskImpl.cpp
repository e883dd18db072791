/*
 * Runs the sink's turns on an own thread, with a wait after each that Wake() or the destructor can
 * shorten.
 */
#include "kit/media/CVMLnxThreadTaskImpl.h"

// The thread may enter Run() at once, so thread_ has to stay the last member, after all that Run()
// uses.
CVMLnxThreadTaskImpl::CVMLnxThreadTaskImpl(CVmAVThreadSink& sink, int taskIndex)
    : sink_(sink), index_(taskIndex), thread_([this] { Run(); }) {}

CVMLnxThreadTaskImpl::~CVMLnxThreadTaskImpl() {
    {
        std::scoped_lock lock(lock_);
        running_ = false;
    }
    changed_.notify_one();
    thread_.join();
}

void CVMLnxThreadTaskImpl::Wake() {
    {
        std::scoped_lock lock(lock_);
        woken_ = true;
    }
    changed_.notify_one();
}

void CVMLnxThreadTaskImpl::Run() {
    for (;;) {
        CTimeValueWrapper wait = shortestWait;
        if (!sink_.OnThreadRun(index_, wait)) wait = shortestWait;

        const auto now = std::chrono::steady_clock::now();
        std::unique_lock lock(lock_);
        changed_.wait_until(lock, now + wait, [this] { return woken_ || !running_; });
        // Holds the shortest pause even after a wake: woken 1 ms into an idle wait of 900, the
        // next turn comes at 5 ms. Wakes during this pause merge into that turn.
        if (changed_.wait_until(lock, now + shortestWait, [this] { return !running_; })) return;
        woken_ = false;
    }
}
