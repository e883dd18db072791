#include "kit/media/voice/core/CFrameBuffer.h"

#include <speex/speex_jitter.h>

#include <algorithm>
#include <utility>

#include "kit/base/core/CSharedLibrary.h"

namespace {

struct Jitter : CSharedLibrary {
    Jitter() : CSharedLibrary("speexdsp", 1) {}

    decltype(jitter_buffer_init)* const init = Find("jitter_buffer_init");
    decltype(jitter_buffer_destroy)* const destroy = Find("jitter_buffer_destroy");
    decltype(jitter_buffer_ctl)* const ctl = Find("jitter_buffer_ctl");
    decltype(jitter_buffer_reset)* const reset = Find("jitter_buffer_reset");
    decltype(jitter_buffer_put)* const put = Find("jitter_buffer_put");
    decltype(jitter_buffer_get)* const get = Find("jitter_buffer_get");
    decltype(jitter_buffer_tick)* const tick = Find("jitter_buffer_tick");
    decltype(jitter_buffer_get_pointer_timestamp)* const get_pointer_timestamp =
        Find("jitter_buffer_get_pointer_timestamp");
    decltype(jitter_buffer_remaining_span)* const remaining_span =
        Find("jitter_buffer_remaining_span");
};

const Jitter* jitter() { return loadLibrary<Jitter>(); }

constexpr int frameSpan = 320; // in the library's units, which it is tuned for
constexpr size_t largestFrame = 4096;
constexpr int longestGap = 20; // frames
constexpr int mostWaiting = 50 * frameSpan;
constexpr int mostToSpare = 10 * frameSpan;
constexpr size_t framesToTell = 100; // with fewer, a connection that halts at times is misjudged

} // namespace

void CFrameBuffer::Destroy::operator()(JitterBuffer_* buffer) const { jitter()->destroy(buffer); }

CFrameBuffer::CFrameBuffer() : buffer_(jitter() ? jitter()->init(frameSpan) : nullptr) {
    if (!buffer_) return;
    int margin = frameSpan, latePercent = 3; // with fewer it is slow to follow a drift
    jitter()->ctl(buffer_.get(), JITTER_BUFFER_SET_MARGIN, &margin);
    jitter()->ctl(buffer_.get(), JITTER_BUFFER_SET_MAX_LATE_RATE, &latePercent);
}

void CFrameBuffer::Reset() {
    if (buffer_) jitter()->reset(buffer_.get());
    end_.reset();
    started_ = false;
    owed_ = missed_ = 0;
    spare_ = mostWaiting;
    told_ = 0;
}

void CFrameBuffer::Put(uint32_t number, std::span<const std::vector<uint8_t>> frames) {
    if (!buffer_) return;
    uint32_t time = number * frameSpan;
    const uint32_t end = time + static_cast<uint32_t>(frames.size()) * frameSpan;
    if (IsWaitingInVain(time, frames.size())) Reset();
    if (!end_ || static_cast<int32_t>(end - *end_) > 0) {
        // After a stall even the newest comes too late, and the library would throw good frames
        // away for seconds.
        if (started_ && static_cast<int32_t>(end - Next()) < 0) Reset();
        if (!end_) begin_ = time;
        end_ = end;
    }
    for (const std::vector<uint8_t>& frame : frames) {
        if (frame.size() > largestFrame) continue;
        JitterBufferPacket packet{};
        packet.data = reinterpret_cast<char*>(const_cast<uint8_t*>(frame.data())); // copied
        packet.len = static_cast<uint32_t>(frame.size());
        packet.timestamp = time;
        packet.span = frameSpan;
        jitter()->put(buffer_.get(), &packet);
        time += frameSpan;
    }
}

/// When a connection that hung catches up in a rush, a backlog stays and delays all that comes
/// later. The library takes up to half a minute to see that no frame needs the delay.
bool CFrameBuffer::IsWaitingInVain(uint32_t time, size_t frames) {
    spare_ = std::min(spare_, static_cast<int32_t>(time - Next()));
    told_ += frames;
    if (told_ < framesToTell) return false;
    told_ = 0;
    return std::exchange(spare_, mostWaiting) > mostToSpare;
}

uint32_t CFrameBuffer::Next() const {
    return started_ ? jitter()->get_pointer_timestamp(buffer_.get()) : begin_;
}

std::vector<uint8_t> CFrameBuffer::Take() {
    if (!buffer_) return {};
    // After the connection hung, all comes at once. The library would stay that late for a minute,
    // so the speaker begins anew with what he says next.
    if (end_ && static_cast<int32_t>(*end_ - Next()) > mostWaiting) {
        Reset();
        return {};
    }
    if (owed_ > 0) {
        jitter()->remaining_span(buffer_.get(), --owed_ * frameSpan);
        return {};
    }

    char bytes[largestFrame];
    JitterBufferPacket packet{};
    packet.data = bytes;
    packet.len = sizeof bytes;
    int offset = 0;
    const int result = jitter()->get(buffer_.get(), &packet, frameSpan, &offset);
    jitter()->tick(buffer_.get());
    started_ = true;
    if (result == JITTER_BUFFER_OK) {
        missed_ = 0;
        return {bytes, bytes + packet.len};
    }
    owed_ = static_cast<int>(packet.span) / frameSpan - 1;
    if (++missed_ > longestGap) Reset();
    return {};
}
