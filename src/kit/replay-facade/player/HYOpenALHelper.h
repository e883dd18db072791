#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "platform/core/Clock.h"

class ISoundStream;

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
    int queueLength();                                         // blocks not played to their end
    void getInfo();                                            // logs the length

private:
    void fill(std::span<int16_t> samples); // on the device's thread
    void cleanBuffers();

    std::mutex lock_; // for what waits
    std::deque<std::vector<int16_t>> blocks_;
    size_t played_ = 0;                  // samples of the first block
    std::optional<size_t> leastWaiting_; // when a block came, in this second
    platform::Timer timer_;
    std::unique_ptr<ISoundStream> output_;
};
