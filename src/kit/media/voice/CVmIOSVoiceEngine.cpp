/*
 * Cuts the microphone's samples into blocks of one packet each, encodes them and hands them to the
 * sink under a running header.
 */
#include "kit/media/voice/CVmIOSVoiceEngine.h"

#include <algorithm>

#include "kit/media/audio/AudioPacket.h"
#include "kit/media/voice/CVOE_Engine.h"

CVmIOSVoiceEngine::CVmIOSVoiceEngine(ISoundSystem* sound)
    : playback_(sound ? std::make_shared<CVOE_Engine>(sound)
                      : CreateVoiceObject<IVOE_Engine>(VOICE_OBJECT_ENGINE)),
      capture_(CreateIOSAudioEngine(*this, sound)) {}

int CVmIOSVoiceEngine::StartReader(int) {
    inputLevel_ = 0;
    return capture_->StartCapture() ? 0 : -1;
}

int CVmIOSVoiceEngine::PauseReader(int channel, bool pause) {
    if (!pause) return StartReader(channel);
    // fill_ is kept, unlike in StopReader, so a block begun before the pause is completed after
    // it.
    capture_->PauseCapture();
    return 0;
}

int CVmIOSVoiceEngine::StopReader(int) {
    capture_->StopCapture();
    fill_ = 0; // or the next start would begin with the last words before this stop
    return 0;
}

void CVmIOSVoiceEngine::OnAudioData(std::span<const int16_t> samples) {
    inputLevel_ = speechLevel(samples);
    while (!samples.empty()) {
        // If a block lacks 30 samples and 50 come, 30 complete it, it is sent, and 20 begin the
        // next.
        const size_t count = std::min(samples.size(), gathered_.size() - fill_);
        std::copy_n(samples.begin(), count, gathered_.begin() + fill_);
        samples = samples.subspan(count);
        fill_ = (fill_ + count) % gathered_.size();
        if (fill_ == 0) SendBlock();
    }
}

void CVmIOSVoiceEngine::SendBlock() {
    std::array<uint8_t, 256> packet{};
    // Encodes right behind the room left for the header, so the packet needs no second copy.
    const size_t length = encoder_.Encode(gathered_, std::span(packet).subspan(kitAudioHeaderSize));
    header_.source = source_;
    header_.WriteTo(packet);
    // Moved on after writing, and without a sink too; the timestamp counts samples, not packets.
    ++header_.sequence;
    header_.timestamp += speexWideband.packetSamples;
    if (sink_) sink_->SendData(sendChannel, std::span(packet).first(kitAudioHeaderSize + length));
}
