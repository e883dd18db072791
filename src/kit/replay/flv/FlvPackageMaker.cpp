/*
 * Strips the FLV headers from audio and video bodies and hands the rest on as packages with the
 * tag's time. Two pieces of state carry over between tags: the last AAC configuration, needed for
 * later AAC frames, and whether a key frame has to come before inter frames are let through again.
 */
#include "kit/replay/flv/FlvPackageMaker.h"

#include "kit/replay/codec/Adts.h"

namespace {

constexpr size_t videoHeaderSize = 5; // frame type and codec, packet type, composition time

} // namespace

std::optional<MediaPackage> FlvPackageMaker::Assign(CVMFlvTag tag) {
    if (tag.type == CVMFlvTag::Audio) return AssignAudio(std::move(tag));
    if (tag.type != CVMFlvTag::Video || tag.body.size() <= videoHeaderSize) return {};
    // The configuration is asked for first, because it also counts as a key frame and mustn't end
    // the wait for one.
    const auto type = tag.IsAvcConfiguration() ? MediaPackage::AvcConfiguration
                      : tag.IsKeyFrame()       ? MediaPackage::KeyFrame
                                               : MediaPackage::InterFrame;
    if (type == MediaPackage::KeyFrame) lacksKeyFrame_ = false;
    if (type == MediaPackage::InterFrame && lacksKeyFrame_) return {};
    return MediaPackage{tag.timestamp, type, std::move(tag.body.erase(0, videoHeaderSize))};
}

std::optional<MediaPackage> FlvPackageMaker::AssignAudio(CVMFlvTag tag) {
    const size_t headerSize = aac_ ? 2 : 1; // the format and, for AAC, the packet type
    if (tag.body.size() <= headerSize) return {};
    const bool isConfiguration = aac_ && tag.body[1] == 0;
    std::string& frame = tag.body.erase(0, headerSize);
    if (isConfiguration) {
        aacConfiguration_ = std::move(frame);
        return {};
    }
    if (aac_) {
        // The header depends on the frame's length, so it is built after the FLV bytes are gone.
        const auto header = BuildAdtsHeader(asBytes(aacConfiguration_), frame.size());
        if (!header) {
            logError("FlvPackageMaker::Assign, no header for the sound at ", tag.timestamp);
            return {};
        }
        frame.insert(0, asText(*header));
    }
    return MediaPackage{tag.timestamp, MediaPackage::Audio, std::move(frame)};
}
