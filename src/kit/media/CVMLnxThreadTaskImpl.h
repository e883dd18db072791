#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "kit/base/core/TimeValue.h"

class CVmAVThreadSink {
public:
    virtual ~CVmAVThreadSink() = default;
    /// One turn. It may lengthen the wait before the next, which counts only when it answers true.
    virtual bool OnThreadRun(int taskIndex, CTimeValueWrapper& wait) = 0;
};

/// A thread that gives its sink turn after turn, until it is deleted, which waits for a running
/// one.
class CVMLnxThreadTaskImpl {
public:
    static constexpr CTimeValueWrapper shortestWait = 5ms;
    /// For a sink that has nothing to do, and has Wake called when that changes.
    static constexpr CTimeValueWrapper idleWait = 900ms;

    CVMLnxThreadTaskImpl(CVmAVThreadSink& sink, int taskIndex);
    ~CVMLnxThreadTaskImpl();

    /// Cuts the running or the next wait down to the shortest. From any thread.
    void Wake();

private:
    void Run();

    CVmAVThreadSink& sink_;
    const int index_;
    std::mutex lock_;
    std::condition_variable changed_;
    bool running_ = true;
    bool woken_ = false;
    std::thread thread_;
};
