/*
 * Builds 7-byte ADTS headers for raw AAC frames and takes a run of framed ones apart again. Both
 * directions share a 13-bit length that counts the header too, which is why 0x1FFF bounds frame
 * and header together. No state is kept, and the split frames are views into the caller's payload.
 */
#include "kit/replay/codec/Adts.h"

#include "kit/base/core/CLogWrapper.h"

namespace {

constexpr size_t headerSize = 7;
constexpr size_t longestFrame = 0x1FFF;

} // namespace

std::optional<std::array<uint8_t, 7>> BuildAdtsHeader(Bytes configuration, size_t frameSize) {
    const size_t length = frameSize + headerSize;
    const size_t size = configuration.size();
    if ((size != 2 && size != 5 && size != 7) || length > longestFrame) return {};
    // The rate index straddles two bytes: 0x12 0x10 gives (2 << 1) | 0 = 4, which is 44100 in the
    // table below, and layout 2.
    const int rate = (configuration[0] & 7) << 1 | configuration[1] >> 7;
    const int layout = configuration[1] >> 3 & 15;
    const int channels = layout < 7 ? layout : 0;
    constexpr int lowComplexity = 1 << 6;
    return std::array<uint8_t, 7>{0xFF,
                                  0xF9,
                                  static_cast<uint8_t>(lowComplexity | rate << 2 | channels >> 2),
                                  static_cast<uint8_t>((channels & 3) << 6 | length >> 11),
                                  static_cast<uint8_t>(length >> 3),
                                  static_cast<uint8_t>(length << 5 | 0x1F),
                                  0xFC};
}

std::vector<Bytes> SplitAdtsFrames(Bytes payload) {
    std::vector<Bytes> frames;
    while (payload.size() > headerSize) {
        const size_t length = (payload[3] & 3) << 11 | payload[4] << 3 | payload[5] >> 5;
        if (payload[0] != 0xFF || !(payload[1] & 1) || length < headerSize) {
            // Searches on byte by byte until a header fits. Lengths below 7 are refused too, since
            // a length of 0 would keep the loop in place.
            payload = payload.subspan(1);
            continue;
        }
        // A frame cut off at the end is dropped, and what is left of it causes the warning.
        if (length > payload.size()) break;
        frames.push_back(payload.first(length));
        payload = payload.subspan(length);
    }
    if (!payload.empty()) logWarn("CHlsPlayer::GetAudioPackage length error");
    return frames;
}

uint32_t AdtsSampleRate(Bytes frame) {
    constexpr uint32_t rates[16] = {96000, 88200, 64000, 48000, 44100, 32000, 24000,
                                    22050, 16000, 12000, 11025, 8000,  7350};
    return frame.size() < headerSize ? 0 : rates[frame[2] >> 2 & 15];
}
