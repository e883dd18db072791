#include <cstdio>

#include "kit/replay/local/CLocalPlayback.h"

/// The work may read anywhere in the main file: the stream goes on where it was.
void CLocalPlayback::LookAround(const std::function<void()>& work) {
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
    if (parts_ && !parts_->CheckFileSizes()) {
        retryTimer_.Schedule(this, 1s, 1);
        return;
    }
    keyFrames_.clear();
    bool sound = true;
    LookAround([&] {
        if (!parts_) sound = BuildAVCConfigures(index_.VideoKeys(), 0, main_.timeOffset);
        size_t number = 0;
        for (const auto& part : index_.SubRecords())
            sound &= BuildAVCConfigures(part.keys, parts_->GetFlvOffset(number++),
                                        part.start + main_.timeOffset);
    });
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
    const bool wasOnScreen = index_.IsScreenTime(mainTime_);
    afterSkip_.clear();
    PackageList frames;
    uint32_t landing = SeekAV(position, group ? &frames : nullptr);

    // Sound that is kept apart has no index, so it is read from its start.
    audio_.MoveTo(audio_.dataStart);
    while (Peek(audio_) && audio_.next->timestamp < landing) audio_.next.reset();

    const uint32_t firstFrame = frames.empty() ? landing : frames.front().timestamp;
    if (!configurations_.empty()) {
        auto inForce = configurations_.upper_bound(firstFrame);
        if (inForce != configurations_.begin()) --inForce;
        frames.insert(frames.begin(), {landing, MediaPackage::AvcConfiguration, inForce->second});
    }
    if (group) *group = std::move(frames);
    else afterSkip_.assign(frames.begin(), frames.end());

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

uint32_t CLocalPlayback::SeekAV(uint32_t position, PackageList* group) {
    if (position == 0) {
        main_.MoveTo(main_.dataStart);
        return mainTime_ = 0;
    }
    // What configures the decoders stands at the start of the file, which may not have been played.
    LookAround([this] {
        const auto lacking = [this] {
            return main_.maker.LacksAacConfiguration() ||
                   (configurations_.empty() && index_.HasVideo());
        };
        constexpr int longestStart = 1000;
        if (lacking()) main_.MoveTo(main_.dataStart);
        for (int count = 0; count < longestStart && lacking() && Peek(main_); ++count)
            main_.next.reset();
    });

    const auto later = keyFrames_.lower_bound(position);
    if (!keyFramesKnown_ || later == keyFrames_.begin()) return Scan(position, group);
    const auto& [keyTime, keyPosition] = *std::prev(later);
    main_.MoveTo(keyPosition);
    mainTime_ = keyTime;
    if (later == keyFrames_.end() || !group || !index_.HasVideoAt(position))
        return Peek(main_) ? mainTime_ : keyTime;
    return SeekFromKey(position, *group);
}

uint32_t CLocalPlayback::SeekFromKey(uint32_t position, PackageList& group) {
    while (Peek(main_)) {
        MediaPackage package = *std::exchange(main_.next, {});
        if (!package.IsVideo()) continue;
        const bool arrived = package.IsFrame() && package.timestamp >= position;
        group.push_back(std::move(package));
        if (arrived) break;
    }
    return mainTime_;
}

/// Reads its way to the position, and lands on the last key frame that it met.
uint32_t CLocalPlayback::Scan(uint32_t position, PackageList* group) {
    if (main_.ended || position < mainTime_) main_.MoveTo(main_.dataStart);
    if (parts_ && parts_->Seek(position, CFlvReader::seekTime) == RESULT_OK) main_.next.reset();

    const bool video = index_.HasVideoAt(position);
    std::optional<uint64_t> key;
    PackageList passed; // the decoder needs them when no key frame comes
    for (; const MediaPackage* next = Peek(main_); main_.next.reset()) {
        if (video && next->type == MediaPackage::KeyFrame) key = main_.nextPosition;
        const bool counts = video ? next->IsFrame() : next->type == MediaPackage::Audio;
        if (counts && next->timestamp >= position) break;
        if (!key && next->IsFrame()) passed.push_back(*next);
    }
    if (key) main_.MoveTo(*key);
    else if (group) *group = std::move(passed);
    Peek(main_);
    return mainTime_;
}

int CLocalPlayback::GetNearKeyFrames(uint32_t position, uint32_t& before, uint32_t& after) {
    const auto hasLater = [&] { return keyFrames_.lower_bound(position) != keyFrames_.end(); };
    if (!keyFramesKnown_)
        LookAround([&] {
            while (!hasLater() && Peek(main_)) main_.next.reset();
        });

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
