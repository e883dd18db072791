#include "kit/media/voice/core/CPlayChannel.h"

#include <algorithm>

#include "kit/base/codec/CRTPPacket.h"
#include "kit/base/core/Bytes.h"
#include "kit/media/RtpHeader.h"

namespace {

constexpr size_t longestPacket = 2048;
constexpr size_t mostFrames = 10;
constexpr int widestJump = 50; // packets; beyond it the speaker has begun to count anew

/// As RFC 3550 has it, which differs from CRTPPacket in the length of an extension.
std::span<const uint8_t> payloadOf(std::span<const uint8_t> packet) {
    if (packet.size() < rtpHeaderSize || packet.size() > longestPacket || packet[0] >> 6 != 2)
        return {};
    size_t start = rtpHeaderSize + 4 * size_t{packet[0] & 0x0Fu};
    if (packet[0] & 0x10) {
        if (start + 4 > packet.size()) return {};
        start += 4 + 4 * size_t{bigEndian(packet.subspan(start + 2, 2))};
    }
    const size_t padding = packet[0] & 0x20 ? packet.back() : 0;
    if (start + padding > packet.size()) return {};
    return packet.subspan(start, packet.size() - start - padding);
}

std::vector<std::vector<uint8_t>> framesOf(std::span<const uint8_t> payload,
                                           const VoiceCodec& codec) {
    if (codec.IsSpeex()) return splitSpeexFrames(payload);
    if (payload.empty() || payload.size() % (2 * codec.channels) != 0) return {};
    return {{payload.begin(), payload.end()}};
}

} // namespace

void CPlayChannel::SetPlaying(bool playing) {
    playing_ = playing;
    if (playing) return;
    stream_ = {};
    frames_.Reset();
    sound_ = {};
    level_ = {};
}

// Frames are placed by the sequence number: the time stamps of older senders count other units.
bool CPlayChannel::Receive(std::span<const uint8_t> packet) {
    const auto payload = payloadOf(packet);
    if (payload.empty()) return false;
    const CRTPPacket header(packet.first(rtpHeaderSize));
    const VoiceCodec* codec = findVoiceCodec(header.GetPayloadType());
    if (!codec) return false;
    const auto frames = framesOf(payload, *codec);
    if (frames.empty() || frames.size() > mostFrames) return false;
    if (!playing_) return true;

    const Stream stream{codec, header.GetSSRC(), frames.size()};
    const int step = static_cast<int16_t>(header.GetSequence() - sequence_);
    if (stream != stream_ || std::abs(step) > widestJump) Begin(stream);
    sequence_ += step;
    frames_.Put(sequence_ * static_cast<uint32_t>(frames.size()), frames);
    return true;
}

void CPlayChannel::Begin(const Stream& stream) {
    stream_ = stream;
    frames_.Reset();
    speex_.reset();
    if (stream.codec->IsSpeex()) speex_.emplace(stream.codec->GetBand());
    plainFrameSize_ = static_cast<size_t>(stream.codec->packetSamples) * stream.codec->channels;
    sound_.Reset({stream.codec->rate, stream.codec->channels});
}

bool CPlayChannel::Pull(std::span<int16_t> block) {
    while (sound_.GetSize() < block.size() && !frames_.IsIdle()) DecodeNext();
    const bool speaks = sound_.GetSize() > 0;
    sound_.Read(block);
    if (speaks) processor.Process(block);
    local->MixInto(block);
    level_.Add(block);
    return std::ranges::any_of(block, std::identity());
}

void CPlayChannel::DecodeNext() {
    const std::vector<uint8_t> frame = frames_.Take();
    std::vector<int16_t> samples;
    if (speex_) {
        if (!speex_->Decode(frame, samples)) speex_->Conceal(samples);
    } else {
        for (size_t i = 0; i < frame.size(); i += 2)
            samples.push_back(static_cast<int16_t>(frame[i] << 8 | frame[i + 1]));
        if (!frame.empty()) plainFrameSize_ = samples.size();
        samples.resize(plainFrameSize_);
    }
    sound_.Write(samples);
}
