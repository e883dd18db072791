#include "kit/media/voice/core/VoiceCodec.h"

#include <algorithm>
#include <utility>

namespace {

constexpr VoiceCodec codecs[] = {{85, 8000, 1, 160, 11000}, speexWideband,
                                 {107, 8000, 1, 80, 0},     plainWideband,
                                 {109, 32000, 1, 320, 0},   {111, 8000, 2, 80, 0},
                                 {112, 16000, 2, 160, 0},   {113, 32000, 2, 320, 0}};

int16_t clipped(float sample) {
    return static_cast<int16_t>(std::clamp(sample, -32768.f, 32767.f));
}

} // namespace

const VoiceCodec* findVoiceCodec(int payloadType) {
    const auto* codec = std::ranges::find(codecs, payloadType, &VoiceCodec::payloadType);
    return codec == std::end(codecs) ? nullptr : codec;
}

void mixInto(std::span<int16_t> sum, std::span<const int16_t> sound, float gain) {
    for (size_t i = 0; i < sum.size(); ++i) sum[i] = clipped(sum[i] + sound[i] * gain);
}

void scale(std::span<int16_t> sound, float gain) {
    for (int16_t& sample : sound) sample = clipped(sample * gain);
}

void CLevelMeter::Add(std::span<const int16_t> block) {
    rising_ = std::max(rising_, speechLevel(block));
    if (++blocks_ < 5) return;
    level_ = std::exchange(rising_, 0);
    blocks_ = 0;
}
