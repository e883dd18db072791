#pragma once

#include <cstdint>
#include <string>

/// Writes the rate of a media path to the log now and then. One thread at a time uses it.
class CFrameCounter {
public:
    void Start(std::string name, uint32_t intervalMs);
    void Count();

private:
    std::string name_;
    uint32_t interval_ = 0;
    uint32_t startTick_ = 0;
    uint32_t lastTick_ = 0;
    uint32_t count_ = 0;
};
