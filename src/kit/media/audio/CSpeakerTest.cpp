/*
 * Plays a sound file by wrapping its samples in RTP packets and giving them to a voice engine
 * channel as if they had been received. The constructor opens the file and measures it, Start sets
 * the clock and creates the task, and OnThreadRun then sends whatever is due and says how long to
 * wait.
 */
#include "kit/media/audio/CSpeakerTest.h"

#include <array>

#include "kit/media/voice/IVOE_Engine.h"
#include "kit/media/voice/core/VoiceCodec.h"

namespace {

constexpr size_t payloadSize = size_t{2} * plainWideband.packetSamples;
constexpr auto packetTime = 10ms;
constexpr auto mostToMakeUp = 200ms;

} // namespace

// Opening at the end makes tellg the file's size, or -1 without a file, which fails the comparison
// too.
CSpeakerTest::CSpeakerTest(IVOE_Engine& voice, int channel, const std::string& path)
    : voice_(voice),
      channel_(channel),
      file_(path, std::ios::binary | std::ios::ate),
      usable_(file_.tellg() >= std::streamoff{payloadSize}),
      header_{.payloadType = plainWideband.payloadType, .marker = true} {}

void CSpeakerTest::Start() {
    // Set before the task exists, since the task reads it.
    due_ = steadyNow();
    task_.emplace(static_cast<CVmAVThreadSink&>(*this), 0);
}

bool CSpeakerTest::OnThreadRun(int, CTimeValueWrapper& wait) {
    const CTimeValueWrapper now = steadyNow();
    // Makes up for late wake-ups: 50 ms behind, it sends six packets at once. Delays beyond 200 ms
    // are skipped, not made up.
    for (due_ = std::max(due_, now - mostToMakeUp); due_ <= now; due_ += packetTime) {
        std::array<uint8_t, rtpHeaderSize + payloadSize> packet;
        const auto samples = std::span(packet).subspan(rtpHeaderSize);
        // The first read fails at the end of the file, and also on the very first packet, as the
        // file was opened there. It rewinds, so the second one succeeds unless the file has become
        // unreadable.
        if (!ReadSamples(samples) && !ReadSamples(samples)) return false;
        // Turns little-endian samples into big-endian ones, RTP's order for linear 16-bit sound.
        for (size_t i = 0; i < payloadSize; i += 2) std::swap(samples[i], samples[i + 1]);
        header_.WriteTo(packet);
        ++header_.sequence;
        header_.timestamp += plainWideband.packetSamples;
        voice_.ReceivedRTPPacket(channel_, packet);
    }
    wait = due_ - now;
    return true;
}

// At its end the file is read from the beginning again.
bool CSpeakerTest::ReadSamples(std::span<uint8_t> bytes) {
    if (file_.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes))) return true;
    file_.clear();
    file_.seekg(0);
    return false;
}
