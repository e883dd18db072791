#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Speech has three forms beside plain RTP, each with RTP's fixed header in front:
//
// capture  version 3, 8 bytes of 0, three Speex frames: what the voice engine makes
// kit      the same with the extension bit, and in the 8 bytes the payload's length and the level
//          (16 bits each, big-endian) and the conference time (32 bits, little-endian)
// legacy   version 2, 4 bytes, three frames of equal length: what older clients send
//
// On the way the server puts a key for the stream into the high half of byte 12.

using AudioPacket = std::vector<uint8_t>;

inline constexpr size_t kitAudioHeaderSize = 20;
inline constexpr size_t shortestAudioPacket = 25;

inline int streamKeyOf(std::span<const uint8_t> packet) { return packet[12] >> 4; }
inline constexpr int loudestSpeech = 9;
/// 0 to loudestSpeech, as a kit packet says. Other packets don't say, and count as the loudest.
int levelOf(std::span<const uint8_t> packet);

AudioPacket kitPacketOf(std::span<const uint8_t> capture, uint32_t source, int level,
                        uint32_t time);
/// The plain RTP packet of a kit or capture packet.
AudioPacket plainPacketOf(std::span<const uint8_t> packet);

/// Makes three plain packets of each legacy packet of one stream, and numbers them through.
class CLegacySplitter {
public:
    /// None for a packet that is too long.
    std::vector<AudioPacket> Split(std::span<const uint8_t> packet);

private:
    uint32_t timestamp_ = 0; // of the last one made
    uint16_t sequence_ = 0;
};
