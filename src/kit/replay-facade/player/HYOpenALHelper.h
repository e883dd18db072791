#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <span>

#include "platform/core/Clock.h"

class ISoundOutput;

/// Plays the sound of a replay as it arrives: mono, 16 bits, 16 kHz. The device is open as long as
/// this lives; without one the sound is dropped.
///
/// Pictures are shown as they arrive too, so sound that has piled up (the application stood still,
/// the card's clock is slow) would be late for good. It is dropped within a second or two.
class HYOpenALHelper {
public:
    HYOpenALHelper();
    ~HYOpenALHelper();

    bool initOpenAL();
    void insertPCMDataToQueue(std::span<const uint8_t> block); // and plays, also after stop()
    void stop();                                               // drops what waits
    int queueLength();                                         // blocks not yet played to their end
    void getInfo(); // logs how many blocks are queued, and played of those

private:
    size_t waitingSamples();
    void cleanBuffers();

    std::unique_ptr<ISoundOutput> output_;
    std::deque<size_t> blocks_;          // the samples of each that is queued
    std::optional<size_t> leastWaiting_; // when a block came, in this second
    platform::Timer timer_;
};
