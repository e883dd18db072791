/*
 * Finds key frames and moves the streams of a record to another time. BuildAVIndex turns the keys
 * of the index into a map from times to places in the main file; where that gives nothing, the map
 * grows as packages are read. Skip has SeekAV place the media, then sets the items to the landing
 * and queues what must go out first. Searches that read elsewhere run inside LookAround, which
 * puts the main stream back.
 */
#include <algorithm>
#include <cstdio>

#include "kit/replay/local/CLocalPlayback.h"
#include "kit/replay/reader/FrameGroup.h"

/// The work may read anywhere in the main file: the stream goes on where it was.
void CLocalPlayback::LookAround(const std::function<void()>& work) {
    // MoveTo drops a package read ahead, so the stream returns to where that one begins and reads
    // it again. What the maker and the two maps learned meanwhile stays.
    const uint64_t position = main_.next ? main_.nextPosition : main_.file->Tell();
    const uint64_t lastRead = main_.nextPosition;
    const bool ended = main_.ended;
    const uint32_t time = mainTime_;
    work();
    if (ended) main_.next.reset();
    else main_.MoveTo(position);
    main_.nextPosition = lastRead;
    main_.ended |= ended;
    mainTime_ = time;
}

void CLocalPlayback::BuildAVIndex() {
    if (!index_.HasVideo()) return;
    // OnTimer tries again after a second; until then Peek notes key frames as they are read.
    if (parts_ && !parts_->CheckFileSizes()) {
        retryTimer_.Schedule(this, 1s, 1);
        return;
    }
    keyFrames_.clear();
    bool sound = true;
    LookAround([&] {
        if (!parts_) sound = BuildAVCConfigures(index_.VideoKeys(), 0, main_.timeOffset);
        size_t number = 0;
        for (const auto& part : index_.SubRecords()) {
            // Parts without video count too, so the number goes up before the check. A key at 1000
            // in a part at offset 5000000 becomes place 5001000.
            const uint64_t offset = parts_->GetFlvOffset(number++);
            if (part.hasVideo) // otherwise its keys are places in the sound
                sound &= BuildAVCConfigures(part.keys, offset, part.start + main_.timeOffset);
        }
    });
    // One bad place discards all key frames, and Peek collects them instead.
    if (!sound) {
        logWarn("CLocalPlayback::BuildAVCConfigures,read error");
        keyFrames_.clear();
    }
    keyFramesKnown_ = !keyFrames_.empty();
}

/// Reads the configurations among the keys, and tries the first others. False when the positions
/// don't fit the file.
bool CLocalPlayback::BuildAVCConfigures(const std::vector<VideoKey>& keys, uint64_t offset,
                                        uint32_t start) {
    constexpr size_t tried = 5;
    for (const VideoKey& key : keys) {
        const uint64_t position = offset + key.position;
        std::optional<CVMFlvTag> tag;
        // Besides configurations, keys are read while the map holds fewer than five, counted over
        // all parts together. The rest are entered unread.
        if ((key.isConfig || keyFrames_.size() < tried) &&
            (main_.file->Seek(static_cast<int64_t>(position), SEEK_SET) != RESULT_OK ||
             main_.file->GetNextTag(tag) != RESULT_OK))
            return false;
        if (!tag || !tag->IsAvcConfiguration()) keyFrames_.emplace(start + key.timestamp, position);
        else if (auto package = main_.maker.Assign(std::move(*tag)))
            configurations_[start + key.timestamp] = std::move(package->data);
    }
    return true;
}

uint32_t CLocalPlayback::Skip(uint32_t position, PackageList* group) {
    // Asked first, because SeekAV changes mainTime_.
    const bool wasOnScreen = index_.IsScreenTime(mainTime_);
    afterSkip_.clear();
    PackageList frames = SeekAV(position);
    if (!Peek(main_) && !Peek(audio_)) {
        // Behind the end it goes on from the last key frame, or from the last seconds if that is
        // long ago.
        constexpr uint32_t lastSeconds = 10'000;
        const auto key = KeyFrameBefore(position);
        // With the end at 65000, a last key frame at 50000 gives 55000 and one at 58000 gives
        // 58000. The inner min keeps a record shorter than ten seconds from wrapping below 0.
        position = std::max(key ? key->first : 0, mainTime_ - std::min(mainTime_, lastSeconds));
        frames = SeekAV(position);
    }
    uint32_t landing = position;
    if (group) {
        *group = std::move(frames);
    } else {
        // Asked for 12000 with the last key frame at 10000, the stream lands on 10000, and the
        // sound is moved there too.
        if (const auto key = KeyFrameBefore(position)) {
            main_.MoveTo(key->second);
            landing = mainTime_ = key->first;
            MoveAudioTo(landing);
        }
        if (auto configuration = ConfigurationAt(landing))
            afterSkip_.push_back(std::move(*configuration));
    }

    if (options_.onlyGetData) landing = position;
    item_ = index_.SetDataItemTimeStamp(landing);
    logInfo("CLocalPlayback::Skip, dwTimeStamp=", position, ", dwKeyTime=", landing);
    if (options_.onlyGetData) return landing;

    direct_ = options_.vod;
    if (const ScreenRange* screen = index_.IsScreenTime(landing))
        afterSkip_.push_back(
            MediaPackage::Of({.kind = DataKind::ScreenStart,
                              .start = landing,
                              .details = PictureInfo{screen->width, screen->height}}));
    else if (wasOnScreen)
        afterSkip_.push_back(MediaPackage::Of({.kind = DataKind::ScreenStop, .start = landing}));
    return landing;
}

/// Goes to the first media from that time on. Gives what the decoder needs to get there.
PackageList CLocalPlayback::SeekAV(uint32_t position) {
    // Without an index of the key frames a long way is only read once.
    const uint32_t next = main_.next ? main_.next->timestamp : mainTime_ + 1;
    // With the next package at 30000, a skip to 45000 reads on from here, while one to 20000 has
    // to go back.
    const bool goesOn = !keyFramesKnown_ && !parts_ && !main_.ended && position >= next;

    // What configures the decoders stands at the start of the file, which may not have been played.
    LookAround([this] {
        const auto lacking = [this] {
            return main_.maker.LacksAacConfiguration() ||
                   (configurations_.empty() && index_.HasVideo());
        };
        constexpr int longestStart = 1000;
        // The search ends once both are found, or after 1000 packages in a record that lacks them.
        if (lacking()) main_.MoveTo(main_.dataStart);
        for (int count = 0; count < longestStart && lacking() && Peek(main_); ++count)
            main_.next.reset();
    });

    const auto key = KeyFrameBefore(position);
    FrameGroup passed;
    if (!goesOn) {
        uint64_t start = key ? key->second : main_.dataStart;
        if (parts_ && !keyFramesKnown_ && parts_->Seek(position, CFlvReader::seekTime) == RESULT_OK)
            start = std::max(start, parts_->Tell());
        main_.MoveTo(start);
    }
    if (auto configuration = ConfigurationAt(key ? key->first : 0))
        passed.Add(std::move(*configuration));
    for (; Peek(main_) && main_.next->timestamp < position; main_.next.reset())
        passed.Add(std::move(*main_.next));
    MoveAudioTo(position);
    PackageList frames = passed.Take(position);
    // When reading on passed no frame, the picture from before still holds; after a jump there is
    // none to keep.
    if (std::ranges::none_of(frames, &MediaPackage::IsFrame))
        frames.push_back(goesOn && key ? MediaPackage::SamePicture(position)
                                       : MediaPackage::NoPicture(position));
    return frames;
}

/// Sound that is kept apart has no index, so it is read from its start.
void CLocalPlayback::MoveAudioTo(uint32_t time) {
    audio_.MoveTo(audio_.dataStart);
    while (Peek(audio_) && audio_.next->timestamp < time) audio_.next.reset();
}

std::optional<std::pair<uint32_t, uint64_t>> CLocalPlayback::KeyFrameBefore(uint32_t time) const {
    // Strictly before: with key frames at 0, 5000 and 10000, a time of 10000 gives 5000 and 0
    // gives nothing.
    const auto later = keyFrames_.lower_bound(time);
    if (later == keyFrames_.begin()) return {};
    return *std::prev(later);
}

std::optional<MediaPackage> CLocalPlayback::ConfigurationAt(uint32_t time) const {
    if (configurations_.empty()) return {};
    // The newest at or before the time, or the first one if all are later. It is handed out with
    // the time asked for, not its own.
    auto inForce = configurations_.upper_bound(time);
    if (inForce != configurations_.begin()) --inForce;
    return MediaPackage{time, MediaPackage::AvcConfiguration, inForce->second};
}

int CLocalPlayback::GetNearKeyFrames(uint32_t position, uint32_t& before, uint32_t& after) {
    const auto hasLater = [&] { return keyFrames_.lower_bound(position) != keyFrames_.end(); };
    if (!keyFramesKnown_)
        LookAround([&] {
            while (!hasLater() && Peek(main_)) main_.next.reset();
        });

    // With key frames at 0, 5000 and 10000, 7000 gives 5000 and 10000, while 5000 gives 0 and
    // 5000. Behind the last, 12000 gives 10000 for both and RESULT_FAILURE, so the results are
    // filled even then.
    const auto later = keyFrames_.lower_bound(position);
    if (later == keyFrames_.end()) {
        before = after = keyFrames_.empty() ? std::min(index_.GetDuration(), position)
                                            : keyFrames_.rbegin()->first;
        return RESULT_FAILURE;
    }
    after = later->first;
    before = later == keyFrames_.begin() ? after : std::prev(later)->first;
    return RESULT_OK;
}
