/*
 * Rewrites speech packets from one form into another without touching the Speex data. What the
 * microphone yields becomes a kit packet for sending; what arrives is cut back to plain RTP, in
 * one piece from a kit packet or in three from a legacy one. The functions keep no state, but the
 * splitter remembers the numbering of one stream.
 */
#include "kit/media/audio/AudioPacket.h"

#include "kit/base/codec/CRTPPacket.h"
#include "kit/media/RtpHeader.h"

namespace {

constexpr size_t legacyHeaderSize = 16;
constexpr size_t longestLegacyPacket = 2048;
constexpr uint32_t legacyStep = 640;

// Sequence, timestamp, payload type, marker and source are carried over from the old header; only
// version and extension bit are set anew.
AudioPacket withPlainHeader(std::span<const uint8_t> packet, std::span<const uint8_t> payload) {
    AudioPacket plain(rtpHeaderSize + payload.size());
    std::ranges::copy(payload, std::copy_n(packet.begin(), rtpHeaderSize, plain.begin()));
    CRTPPacket header(plain.data(), rtpHeaderSize);
    header.SetVersion(2);
    header.SetExtension(false);
    return plain;
}

} // namespace

// Reads up to byte 15. The cap matters because CReceiveSlots uses the level as an index: bytes 0
// and 4 give 4, bytes 0 and 200 give 9.
int levelOf(std::span<const uint8_t> packet) {
    const bool tellsLevel = (packet[0] & 0xD0) == 0xD0; // version 3 with an extension
    return tellsLevel ? std::min(packet[14] << 8 | packet[15], loudestSpeech) : loudestSpeech;
}

AudioPacket kitPacketOf(std::span<const uint8_t> capture, uint32_t source, int level,
                        uint32_t time) {
    AudioPacket packet(capture.begin(), capture.end());
    CRTPPacket header(packet.data(), rtpHeaderSize);
    header.SetVersion(3);
    header.SetExtension(false);
    header.SetSSRC(source);
    // A packet of 90 bytes at level 4 gives 70 << 16 | 4. Lengths below 4096 leave the stream
    // key's half byte at 0.
    header.InsertExtensionWord(
        static_cast<uint32_t>((capture.size() - kitAudioHeaderSize) << 16 | level));
    for (size_t i = 0; i < 4; ++i) packet[16 + i] = static_cast<uint8_t>(time >> 8 * i);
    return packet;
}

AudioPacket plainPacketOf(std::span<const uint8_t> packet) {
    return withPlainHeader(packet, packet.subspan(kitAudioHeaderSize));
}

std::vector<AudioPacket> CLegacySplitter::Split(std::span<const uint8_t> packet) {
    if (packet.size() > longestLegacyPacket) return {};
    if (const CRTPPacket first(packet); timestamp_ == 0 && first.GetSequence() == 0) {
        // Starts one step back, as the loop adds before it writes: a first timestamp of 6400 is
        // stored as 5760, and the parts get 6400, 7040 and 7680 with sequences 0, 1 and 2. A
        // stream joined later isn't seeded and counts from 640 and 1.
        timestamp_ = first.GetTimestamp() - legacyStep;
        sequence_ = 0xFFFF;
    }

    std::vector<AudioPacket> parts;
    // Needs 16 bytes at least, or the subtraction wraps around; one or two bytes left over by the
    // division are dropped.
    const size_t length = (packet.size() - legacyHeaderSize) / 3;
    for (size_t part = 0; part < 3; ++part) {
        const auto frame = packet.subspan(legacyHeaderSize + part * length, length);
        CRTPPacket header(parts.emplace_back(withPlainHeader(packet, frame)).data(), rtpHeaderSize);
        header.SetSequence(++sequence_);
        header.SetTimestamp(timestamp_ += legacyStep);
    }
    return parts;
}
