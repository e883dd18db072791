#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>

/// Runs work with a device on a thread of its own. Drivers and sound servers may hang, so nobody
/// waits for it: neither who started it nor the end of the program, which takes it along.
void runWithDevice(std::function<void()> work);

/// What work with a device shares with its owner. The work may outlive the owner.
class CDeviceTask {
public:
    // For the device's thread. All answer whether the owner still wants the work.
    bool IsWanted() {
        return Call([] {});
    }
    bool Wait(std::chrono::milliseconds time);
    bool Call(const auto& owner) {
        const std::scoped_lock lock(lock_);
        if (isWanted_) owner();
        return isWanted_;
    }

    /// For the owner. Waits for a running call of him and for nothing else.
    void End();

private:
    std::mutex lock_;
    std::condition_variable end_;
    bool isWanted_ = true;
};
