#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

struct JitterBuffer_;

/// Holds the numbered frames of one speaker back just as long as the network makes it necessary.
class CFrameBuffer {
public:
    CFrameBuffer();

    void Reset();
    /// The frames of one packet, with the number of the first.
    void Put(uint32_t number, std::span<const std::vector<uint8_t>> frames);
    /// Once for every frame's time. Empty when it is lost or late, or the delay is growing.
    std::vector<uint8_t> Take();

    /// Nothing came for so long that the speaker has stopped.
    bool IsIdle() const { return !end_; }

private:
    struct Destroy {
        void operator()(JitterBuffer_* buffer) const;
    };

    bool IsWaitingInVain(uint32_t time, size_t frames);
    uint32_t Next() const;

    std::unique_ptr<JitterBuffer_, Destroy> buffer_;
    uint32_t begin_ = 0;          // of the first packet
    std::optional<uint32_t> end_; // of the newest packet
    bool started_ = false;
    int owed_ = 0; // frames of a gap that are still to come
    int missed_ = 0;
    int spare_ = 0;   // how early the latest of the newest packets came
    size_t told_ = 0; // frames since spare_ was reset
};
