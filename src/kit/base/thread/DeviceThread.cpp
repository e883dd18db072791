#include "kit/base/thread/DeviceThread.h"

#include <cstdio>
#include <cstdlib>
#include <thread>

using namespace std::chrono_literals;

namespace {

struct Running {
    std::mutex lock;
    std::condition_variable change;
    int count = 0;
};

/// Never deleted: a thread that hangs may come back at any time.
Running& running() {
    static auto* const all = new Running;
    return *all;
}

/// Static objects can't be destroyed while a thread still uses them. Most threads end in a moment;
/// when one hangs, the process ends without destroying anything.
void endProcess(int status, void*) {
    std::unique_lock lock(running().lock);
    if (running().change.wait_for(lock, 500ms, [] { return running().count == 0; })) return;
    std::fflush(nullptr);
    std::_Exit(status);
}

} // namespace

void runWithDevice(std::function<void()> work) {
    [[maybe_unused]] static const int registered = on_exit(endProcess, nullptr);
    {
        const std::scoped_lock lock(running().lock);
        ++running().count;
    }
    std::thread([work = std::move(work)]() mutable {
        work();
        work = {};
        const std::scoped_lock lock(running().lock);
        --running().count;
        running().change.notify_all();
    }).detach();
}

bool CDeviceTask::Wait(std::chrono::milliseconds time) {
    std::unique_lock lock(lock_);
    return !end_.wait_for(lock, time, [this] { return !isWanted_; });
}

void CDeviceTask::End() {
    const std::scoped_lock lock(lock_);
    isWanted_ = false;
    end_.notify_all();
}
