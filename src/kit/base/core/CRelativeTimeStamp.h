#pragma once

#include <atomic>
#include <cstdint>

/// The clock that all clients of a conference share, in milliseconds. Any thread reads it.
class CRelativeTimeStamp {
public:
    /// On first use the time is 0.
    static CRelativeTimeStamp& Instance();
    /// The conference is over: the next use starts at 0 again.
    static void Release();

    void SetRootTimestamp(uint32_t root);
    uint32_t GetTimeStamp() const;

private:
    std::atomic<bool> running_{false};
    std::atomic<uint32_t> aheadOfTick_{0};
};
