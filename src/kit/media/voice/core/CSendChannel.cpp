#include "kit/media/voice/core/CSendChannel.h"

#include <algorithm>
#include <cmath>

#include "kit/base/codec/AvcFormat.h"

namespace {

constexpr size_t longestSpeex = 256;

/// Decibels below full scale, from 0 to 127.
uint8_t attenuation(std::span<const int16_t> samples) {
    double energy = 1e-9;
    for (const double sample : samples) energy += sample * sample;
    const double decibels = -10 * std::log10(energy / std::ssize(samples) / (32768.0 * 32768.0));
    return static_cast<uint8_t>(std::clamp(decibels, 0.0, 127.0));
}

} // namespace

CSendChannel::CSendChannel(const VoiceCodec& codec)
    : codec_(codec), header_{.payloadType = codec.payloadType, .marker = true, .extension = true} {
    if (codec.IsSpeex()) speex_.emplace(codec.GetBand(), codec.bitRate);
    sound_.Reset({}, {codec.rate, codec.channels});
}

std::vector<std::vector<uint8_t>> CSendChannel::Add(std::span<const int16_t> block, bool speech) {
    sound_.Write(block);
    speech_ = speech_ || speech;

    std::vector<std::vector<uint8_t>> packets;
    std::vector<int16_t> samples(static_cast<size_t>(codec_.packetSamples) * codec_.channels);
    while (sound_.GetSize() >= samples.size()) {
        sound_.Read(samples);
        if (speech_) packets.push_back(MakePacket(samples));
        header_.marker = !speech_; // the first packet after a pause
        header_.timestamp += codec_.packetSamples;
        speech_ = speech && sound_.GetSize() > 0;
    }
    return packets;
}

std::vector<uint8_t> CSendChannel::MakePacket(std::span<const int16_t> samples) {
    std::vector<uint8_t> packet(rtpHeaderSize);
    header_.WriteTo(packet);
    ++header_.sequence;
    // One word of short extensions, with a single byte under the id 1.
    for (const int word : {0xBEDE, 1, 0x1000 | attenuation(samples), 0}) AppendU16BE(packet, word);

    if (speex_) {
        const size_t start = packet.size();
        packet.resize(start + longestSpeex);
        packet.resize(start + speex_->Encode(samples, std::span(packet).subspan(start)));
    } else {
        for (const int16_t sample : samples) AppendU16BE(packet, static_cast<uint16_t>(sample));
    }
    return packet;
}
