/*
 * Plays a record from the segments of an HLS play list. The index file names two lists; once both
 * are settled, Opened parses the main one into segments_ and reports the record as ready. From
 * Start on, OnTick moves tags from m_tags to the sink as they fall due, and Play refills m_tags
 * from the segment files that are here. A seek sets seekTime_, and until SeekAV has found its
 * segments and cleared it, no further tags are played. m_dwCurIndex is the next segment to take.
 */
#include "kit/replay/online/CHlsPlayer.h"

#include <algorithm>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"

CSmartPointerT<IDFlvReader> CHlsPlayer::Create(IDFlvReaderSink* sink, OnlineRecord record) {
    return new CHlsPlayer(sink, std::move(record));
}

int CHlsPlayer::OnOpeningFile(const std::string& path) {
    if (path == indexFile_) return ParseRecordXml();
    const RecordHeader& header = index_.Header();
    const std::string list = CacheFile(nameOf(header.hls));
    const bool isAll =
        media_.IsSettled(list) && media_.IsSettled(CacheFile(nameOf(header.hlsAudioOnly)));
    // Settled includes a list that can't be had; it is then opened as an empty text.
    if (isAll) Opened(readWholeFile(list).value_or(""));
    return RESULT_OK;
}

int CHlsPlayer::ParseRecordXml() {
    if (const int result = ReadIndex(); result != RESULT_OK) return result;
    const std::string& list = index_.Header().hls;
    const std::string& audioList = index_.Header().hlsAudioOnly; // fetched, but never played
    const std::string path = CacheFile(nameOf(list));
    const std::string audioPath = CacheFile(nameOf(audioList));
    // One mediaFolder_ serves both lists, so they must lie in the same folder.
    if (path.empty() || audioPath.empty() || folderOf(list) != folderOf(audioList)) {
        logError("CHlsPlayer::ParseRecordXml parse m3u8 filename error, strM3u8File=", list,
                 " strM3u8AudioOnlyFile=", audioList);
        return RESULT_FAILURE;
    }
    showsMissingPages_ = false;
    mediaFolder_ = folderOf(list);
    segmentsAhead_ = 6;
    media_.Want({{baseUrl_ + list, path}, {baseUrl_ + audioList, audioPath}});
    return RESULT_OK;
}

void CHlsPlayer::Opened(std::string_view playList) {
    segments_ = ParseM3u8(playList);
    if (!index_.Header().namesChatFile) FetchChatHistory();
    RecordInfo info = InfoOfIndex();
    // The segments decide the length, as seeks are checked against them; a differing index is
    // merely logged.
    info.duration = segments_.empty() ? 0 : segments_.back().stop;
    info.audioCodec = FLV_AUDIO_AAC;
    if (info.duration != index_.GetDuration())
        logWarn(
            "CHlsPlayer::OnRequestEnd main request xml total time not same as hls total time, "
            "xml total time=",
            index_.GetDuration(), " hls total time=", info.duration);
    m_ps = PS_INIT;
    ReportInit(RESULT_OK, info);
}

/// To show what a seek leads to, the key frame may be needed that lies in the segment before.
size_t CHlsPlayer::FirstNeeded() const {
    return seekTime_ && m_dwCurIndex > 0 ? m_dwCurIndex - 1 : m_dwCurIndex;
}

int CHlsPlayer::Start(uint32_t position, bool, bool) {
    if (m_ps != PS_INIT) return assertFailed("m_ps == PS_INIT", RESULT_NOT_INITIALIZED);
    StartTicks();
    clock_.MoveTo(0);
    MoveItemsTo(0);
    FetchMedia();
    uint32_t landing = 0;
    if (position != 0) Skip(position, landing);
    return RESULT_OK;
}

int CHlsPlayer::Skip(uint32_t position, uint32_t& landing) {
    // Holds a reference of its own, so the player outlives a sink that lets go of it during
    // Deliver.
    const CSmartPointerT self(this);
    PackageList group;
    const int result = SkipByGetGroupVideo(position, landing, group);
    if (!group.empty()) Deliver(std::move(group));
    return result;
}

int CHlsPlayer::SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) {
    const CSmartPointerT self(this);
    if (!BeginSeek()) return RESULT_NOT_INITIALIZED;
    // Needs the stops in rising order and takes the first that isn't below the position: with
    // stops 10, 20 and 30, position 20 gives index 1 and 31 gives none.
    const auto segment = std::ranges::lower_bound(segments_, position, {}, &CSubRecord::stop);
    if (segment == segments_.end()) {
        logWarn("CHlsPlayer::Skip_i,seek too big,dwTimeStamp=", position);
        ReportEnd(segments_.empty() ? 0 : segments_.back().stop);
        return RESULT_FAILURE;
    }
    m_dwCurIndex = segment - segments_.begin();
    m_tags.clear();
    waiting_ = false;
    clock_.MoveTo(position);
    seekTime_ = landing = position;
    MoveItemsTo(position);
    FetchMedia();
    // The result can be ignored: if a segment is still on its way, group stays empty and OnTick
    // tries again.
    SeekAV(group);
    return RESULT_OK;
}

/// False while it waits for its segments.
bool CHlsPlayer::SeekAV(PackageList& group) {
    if (!seekTime_) return true;
    const size_t first = FirstNeeded();
    if (!IsHere(first) || !IsHere(m_dwCurIndex)) return false;
    for (size_t segment = first; segment <= m_dwCurIndex; ++segment) TakeSegment(segment);
    ++m_dwCurIndex;

    // Clearing seekTime_ ends the need for the segment before, so FirstNeeded is m_dwCurIndex
    // again when FetchMedia runs.
    const uint32_t time = *std::exchange(seekTime_, {});
    FetchMedia();
    FrameGroup passed;
    // Tags before the target go to passed, from which TakeFrames gets the group; the first at or
    // after it stays in m_tags for normal play.
    for (; !m_tags.empty() && m_tags.front().timestamp < time; m_tags.pop_front())
        passed.Add(std::move(m_tags.front()));
    group = TakeFrames(passed, first, time);
    return true;
}

PackageList CHlsPlayer::ReadSegment(size_t segment, CTs2FlvH264& converter) const {
    CTsDemuxer demuxer;
    if (demuxer.Open(CacheFile(segments_[segment].file)) == RESULT_OK)
        return GetAllTags(demuxer, converter);
    logError("CHlsPlayer::Play GetAllTags error,file=", segments_[segment].file);
    return {};
}

void CHlsPlayer::TakeSegment(size_t segment) {
    std::ranges::move(ReadSegment(segment, converter_), std::back_inserter(m_tags));
}

void CHlsPlayer::AddVideo(size_t segment, FrameGroup& group) {
    // A converter of its own, so that reading an old segment doesn't disturb converter_, which
    // runs on through playback.
    CTs2FlvH264 converter;
    for (auto& package : ReadSegment(segment, converter)) group.Add(std::move(package));
}

/// Takes segments until there is something to play. False at the end, and while one is waited for.
bool CHlsPlayer::Play() {
    while (m_tags.empty() && m_dwCurIndex < segments_.size() && IsHere(m_dwCurIndex)) {
        TakeSegment(m_dwCurIndex++);
        FetchMedia();
    }
    return !m_tags.empty();
}

void CHlsPlayer::OnTick() {
    PackageList packages;
    bool hasData = SeekAV(packages) && Play();
    if (hasData || !packages.empty()) AppendDueItems(packages);
    for (; hasData && IsDue(m_tags.front().timestamp, packages); hasData = Play()) {
        position_ = std::max(position_, m_tags.front().timestamp);
        packages.push_back(std::move(m_tags.front()));
        m_tags.pop_front();
    }

    const bool ended = !hasData && m_dwCurIndex >= segments_.size();
    const bool over = ended && IsAllOver(packages);
    // An empty delivery tells the sink of a wait, once: waiting_ stops a repeat until packages
    // have gone out or a seek resets it.
    if (!packages.empty() || (!hasData && !ended && !waiting_)) {
        waiting_ = packages.empty();
        if (!Deliver(std::move(packages))) return;
    }
    if (over) ReportMediaEnd();
}
