#include "kit/media/voice/core/CFrameBuffer.h"

#include <speex/speex_jitter.h>

namespace {

constexpr int frameSpan = 320; // in the library's units, which it is tuned for
constexpr size_t largestFrame = 4096;
constexpr int longestGap = 20; // frames

} // namespace

void CFrameBuffer::Destroy::operator()(JitterBuffer_* buffer) const {
    jitter_buffer_destroy(buffer);
}

CFrameBuffer::CFrameBuffer() : buffer_(jitter_buffer_init(frameSpan)) {
    int margin = frameSpan, latePercent = 3; // with fewer it is slow to follow a drift
    jitter_buffer_ctl(buffer_.get(), JITTER_BUFFER_SET_MARGIN, &margin);
    jitter_buffer_ctl(buffer_.get(), JITTER_BUFFER_SET_MAX_LATE_RATE, &latePercent);
}

void CFrameBuffer::Reset() {
    jitter_buffer_reset(buffer_.get());
    end_.reset();
    started_ = false;
    owed_ = missed_ = 0;
}

void CFrameBuffer::Put(uint32_t number, std::span<const std::vector<uint8_t>> frames) {
    uint32_t time = number * frameSpan;
    const uint32_t end = time + static_cast<uint32_t>(frames.size()) * frameSpan;
    if (!end_ || static_cast<int32_t>(end - *end_) > 0) {
        // After a stall even the newest comes too late, and the library would throw good frames
        // away for seconds.
        const uint32_t next = jitter_buffer_get_pointer_timestamp(buffer_.get());
        if (started_ && static_cast<int32_t>(end - next) < 0) Reset();
        end_ = end;
    }
    for (const std::vector<uint8_t>& frame : frames) {
        if (frame.size() > largestFrame) continue;
        JitterBufferPacket packet{};
        packet.data = reinterpret_cast<char*>(const_cast<uint8_t*>(frame.data())); // copied
        packet.len = static_cast<uint32_t>(frame.size());
        packet.timestamp = time;
        packet.span = frameSpan;
        jitter_buffer_put(buffer_.get(), &packet);
        time += frameSpan;
    }
}

std::vector<uint8_t> CFrameBuffer::Take() {
    if (owed_ > 0) {
        jitter_buffer_remaining_span(buffer_.get(), --owed_ * frameSpan);
        return {};
    }

    char bytes[largestFrame];
    JitterBufferPacket packet{};
    packet.data = bytes;
    packet.len = sizeof bytes;
    int offset = 0;
    const int result = jitter_buffer_get(buffer_.get(), &packet, frameSpan, &offset);
    jitter_buffer_tick(buffer_.get());
    started_ = true;
    if (result == JITTER_BUFFER_OK) {
        missed_ = 0;
        return {bytes, bytes + packet.len};
    }
    owed_ = static_cast<int>(packet.span) / frameSpan - 1;
    if (++missed_ > longestGap) Reset();
    return {};
}
