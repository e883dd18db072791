/*
 * Reads a play list into segments with start and stop times, and turns the units of one transport
 * stream segment into packages timed in milliseconds. All units are gathered first. AAC packets
 * are then split into frames with times of their own, while other units go through the converter
 * and slices of one picture are joined. The two lists are merged at the end by time.
 */
#include "kit/replay/ts/TsSegment.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TextUtil.h"
#include "kit/replay/codec/Adts.h"
#include "kit/replay/index/XmlScan.h"

namespace {

constexpr uint64_t ticksPerSecond = 90'000;

/// The service begins its streams at one second.
uint32_t recordTime(uint64_t ticks) {
    // A millisecond has 90 ticks, so 180,000 ticks become 1,000. Earlier times are raised to one
    // second first, or the unsigned subtraction would wrap to a huge value.
    return static_cast<uint32_t>((std::max(ticks, ticksPerSecond) - ticksPerSecond) / 90);
}

/// Only the first frame of a packet has a time. The others share out the time up to the next
/// packet, but are not stretched over a silence.
void appendFrames(const CTsTag& packet, const CTsTag* next, PackageList& sound) {
    const auto frames = SplitAdtsFrames(asBytes(packet.data));
    if (frames.empty()) return;
    const uint32_t rate = AdtsSampleRate(frames.front());
    uint64_t step = rate ? aacFrameSamples * ticksPerSecond / rate : 0;
    uint64_t time = *packet.timestamp;
    // With four frames and the next packet 6,000 ticks on, a step of 1,920 shrinks to 1,500. A
    // next packet that isn't later leaves the step alone.
    if (next && *next->timestamp > time)
        step = std::min(step, (*next->timestamp - time) / frames.size());
    for (const Bytes frame : frames) {
        sound.push_back({recordTime(time), MediaPackage::Audio, std::string(asText(frame))});
        time += step;
    }
}

/// A picture may come in several slices. The first begins with macroblock 0, whose code is one 1.
bool continuesPicture(const CTsTag& slice) {
    return slice.data.size() > 1 && !(slice.data[1] & 0x80);
}

void appendVideo(const CTsTag& unit, MediaPackage package, PackageList& video) {
    package.timestamp = recordTime(*unit.timestamp);
    // Times are compared after rounding to milliseconds. A package that isn't a frame ends the
    // picture before it.
    const bool joins = package.IsFrame() && continuesPicture(unit) && !video.empty() &&
                       video.back().IsFrame() && video.back().timestamp == package.timestamp;
    if (joins) video.back().data += package.data;
    else video.push_back(std::move(package));
}

/// Pictures keep their order, in which times may go back.
PackageList interleave(PackageList video, PackageList sound) {
    PackageList all;
    all.reserve(video.size() + sound.size());
    auto frame = sound.begin();
    for (auto& picture : video) {
        // Sound goes first at equal times. Pictures at 0, 80, 40 and sound at 0, 23, 46 give sound
        // 0, picture 0, sound 23 and 46, pictures 80 and 40.
        for (; frame != sound.end() && frame->timestamp <= picture.timestamp; ++frame)
            all.push_back(std::move(*frame));
        all.push_back(std::move(picture));
    }
    std::move(frame, sound.end(), std::back_inserter(all));
    return all;
}

} // namespace

std::vector<CSubRecord> ParseM3u8(std::string_view text) {
    constexpr std::string_view mark = "#EXTINF";
    std::vector<CSubRecord> segments;
    uint32_t start = 0;
    while (!text.empty()) {
        const std::string_view line = takeLine(text);
        const size_t at = line.find(mark);
        // A mark on the last line has no file after it and is passed over.
        if (at == line.npos || text.empty()) continue;
        // Skips the mark and the character behind it. The bound keeps substr from throwing when
        // the line ends with the mark.
        const auto seconds = line.substr(std::min(at + mark.size() + 1, line.size()));
        const uint32_t stop = start + wholeMilliseconds(decimalOf(seconds) * 1000);
        // A sum past 32 bits wraps to below start, and then the whole list is given up.
        if (stop < start) {
            logError("CHlsPlayer::ParseM3u8 error,dwStartTimeStamp=", start,
                     " dwStopTimeStamp=", stop);
            return {};
        }
        segments.push_back({start, stop, std::string(takeLine(text))});
        start = stop;
    }
    return segments;
}

PackageList GetAllTags(CTsDemuxer& segment, CTs2FlvH264& converter) {
    std::vector<CTsTag> tags;
    // The list must be complete before the loop below, since lastSound points into it and growth
    // could move the tags.
    while (segment.ReadPackets(tags)) {
    }

    PackageList video, sound;
    const CTsTag* lastSound = nullptr;
    for (const CTsTag& tag : tags) {
        if (!tag.timestamp) {
            logWarn("CHlsPlayer::HandleTsData error ts tag tagType=", tag.type);
        } else if (tag.type == CTsTag::Aac) {
            // Sound runs one packet behind, because its frames need the time of the next. Untimed
            // tags never get here, so both timestamps can be read.
            if (lastSound) appendFrames(*lastSound, &tag, sound);
            lastSound = &tag;
        } else if (auto package = converter.Transfer(tag.type, tag.data)) {
            appendVideo(tag, std::move(*package), video);
        }
    }
    if (lastSound) appendFrames(*lastSound, nullptr, sound);
    return interleave(std::move(video), std::move(sound));
}
