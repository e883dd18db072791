#include "kit/replay/online/CHlsPlayer.h"

#include <algorithm>
#include <cerrno>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CNetHttpRequest.h"
#include "kit/replay/net/WebPage.h"
#include "kit/replay/reader/FrameGroup.h"

namespace {

constexpr size_t segmentsAhead = 6;
constexpr int openingRetries = 10; // on a line that breaks

bool SaveFileData(const std::string& path, const std::string& body) {
    if (writeWholeFile(path, body)) return true;
    logError("CHlsPlayer::SaveFileData, fail write the file:", path, ", errorno =", errno);
    return false;
}

} // namespace

CSmartPointerT<IDFlvReader> CHlsPlayer::Create(IDFlvReaderSink* sink, OnlineRecord record) {
    return new CHlsPlayer(sink, std::move(record));
}

int CHlsPlayer::Init(uint32_t, bool playFlag, bool pageSource) {
    const CSmartPointerT self(this);
    if (baseUrl_.empty() || record_.cacheFolder.empty()) {
        logError("CHlsPlayer::Init error,parament error, m_strURL=", loggableUrl(record_.url));
        return RESULT_FAILURE;
    }
    pagesInMemory_ = playFlag;
    showsMissingPages_ = false;
    pageSource_ = pageSource;
    const int result = fileSize(indexFile_) > 0 ? ParseRecordXml() : Request(record_.url);
    if (result != RESULT_OK) ReportInit(result);
    return result;
}

int CHlsPlayer::Request(const std::string& url) {
    if (!mainRequest_) mainRequest_ = CNetHttpRequest::Create();
    return mainRequest_->Get(url, this, step_ == Step::Segments ? 0 : openingRetries);
}

int CHlsPlayer::ParseRecordXml() {
    if (const int result = ReadIndex(pageSource_); result != RESULT_OK) return result;
    const std::string& list = index_.Header().hls;
    const std::string& audioList = index_.Header().hlsAudioOnly;
    if (nameOf(list).empty() || nameOf(audioList).empty() ||
        folderOf(list) != folderOf(audioList)) {
        logError("CHlsPlayer::ParseRecordXml parse m3u8 filename error, strM3u8File=", list,
                 " strM3u8AudioOnlyFile=", audioList);
        return RESULT_FAILURE;
    }
    hlsBaseUrl_ = baseUrl_ + folderOf(list);
    step_ = Step::PlayList;
    return Request(baseUrl_ + list);
}

void CHlsPlayer::OnRequestEnd(int result, IHttpRequest* request, CDataPackage& data) {
    const CSmartPointerT self(this);
    const std::string body = data.FlattenPackage();
    const int status = request->GetStatus();
    if (dataRequest_ == request) {
        if (result == RESULT_OK && !SaveFileData(dataFile_, body)) result = RESULT_FAILURE;
        return OnFileEnd(result, status);
    }

    if (step_ != Step::Segments) {
        if (result == RESULT_OK) result = TakeOpeningFile(body);
        if (result != RESULT_OK) ReportInit(result);
        else if (step_ == Step::Segments) Opened();
        return;
    }

    const size_t segment = *std::exchange(downloading_, {});
    const std::string& name = segments_[segment].uri;
    if (result == RESULT_OK && !SaveFileData(CacheFile(name), body)) result = RESULT_FAILURE;
    if (result != RESULT_OK)
        logError("CHlsPlayer::OnRequestEnd main request file failed, code =", result,
                 " ts filename=", name);
    if (!SettleMedia(result, status, name)) return;
    fetched_.insert(segment);
    if (result != RESULT_OK) fetchedAgain_.insert(segment);
    FetchMedia();
}

int CHlsPlayer::TakeOpeningFile(const std::string& body) {
    if (step_ == Step::Index)
        return SaveFileData(indexFile_, body) ? ParseRecordXml() : RESULT_FAILURE;

    const RecordHeader& header = index_.Header();
    const bool audioOnly = step_ == Step::AudioPlayList; // nothing plays that one
    const std::string path = CacheFile(nameOf(audioOnly ? header.hlsAudioOnly : header.hls));
    if (!SaveFileData(path, body) || isWebPage(path)) return RESULT_FAILURE;
    step_ = audioOnly ? Step::Segments : Step::AudioPlayList;
    if (audioOnly) return RESULT_OK;
    segments_ = ParseM3u8(body);
    return Request(baseUrl_ + header.hlsAudioOnly);
}

void CHlsPlayer::Opened() {
    if (!index_.Header().namesChatFile) FetchChatHistory();
    RecordInfo info = InfoOfIndex();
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

bool CHlsPlayer::FetchFile(const std::string& name) {
    if (!dataRequest_) dataRequest_ = CNetHttpRequest::Create();
    dataFile_ = CacheFile(name);
    return dataRequest_->Get(baseUrl_ + name, this, 0) == RESULT_OK;
}

void CHlsPlayer::DropRequests() {
    dataRequest_.reset();
    if (downloading_) mainRequest_.reset();
    downloading_.reset();
}

/// A segment whose name can't be a file counts as here, and is passed when its turn comes.
bool CHlsPlayer::IsHere(size_t segment) const {
    return fetched_.contains(segment) || CacheFile(segments_[segment].uri).empty();
}

/// A download that is not the most urgent any more is given up.
void CHlsPlayer::DownloadFrom(size_t first) {
    windowStart_ = first;
    if (first < segments_.size() && !IsHere(first) && downloading_ && downloading_ != first) {
        mainRequest_.reset();
        downloading_.reset();
    }
    if (!WaitsToAskAgain()) FetchMedia();
}

void CHlsPlayer::FetchMedia() {
    if (downloading_ || HoldsLoading() || m_ps == PS_INIT) return;
    const size_t end = std::min(windowStart_ + segmentsAhead, segments_.size());
    for (size_t next = windowStart_; next < end; ++next) {
        if (IsHere(next)) continue;
        const TsSegment& segment = segments_[next];
        WantFilesOf(segment.start, segment.stop);
        const int result = Request(hlsBaseUrl_ + segment.uri);
        if (result == RESULT_OK) downloading_ = next;
        else SettleMedia(result, 0, segment.uri);
        return;
    }
}

int CHlsPlayer::Start(uint32_t position, bool, bool) {
    if (m_ps != PS_INIT) return assertFailed("m_ps == PS_INIT", RESULT_NOT_INITIALIZED);
    StartTicks();
    clock_.Release();
    MoveItemsTo(0);
    DownloadFrom(0);
    uint32_t landing = 0;
    if (position != 0) Skip(position, landing);
    return RESULT_OK;
}

int CHlsPlayer::Skip(uint32_t position, uint32_t& landing) {
    const CSmartPointerT self(this);
    PackageList group;
    const int result = SkipByGetGroupVideo(position, landing, group);
    if (!group.empty()) Deliver(std::move(group));
    return result;
}

int CHlsPlayer::SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) {
    const CSmartPointerT self(this);
    if (!BeginSeek()) return RESULT_NOT_INITIALIZED;
    const auto segment = std::ranges::lower_bound(segments_, position, {}, &TsSegment::stop);
    if (segment == segments_.end()) {
        logWarn("CHlsPlayer::Skip_i,seek too big,dwTimeStamp=", position);
        ReportEnd(segments_.empty() ? 0 : segments_.back().stop);
        return RESULT_FAILURE;
    }
    m_dwCurIndex = segment - segments_.begin();
    m_tags.clear();
    waiting_ = false;
    clock_.Release();
    MoveItemsTo(position);
    seekTime_ = position;
    landing = SeekAV(group) && !m_tags.empty() ? m_tags.front().timestamp : position;
    return RESULT_OK;
}

/// False while it waits for its segments. The key frame may lie in the one before.
bool CHlsPlayer::SeekAV(PackageList& group) {
    if (!seekTime_) return true;
    const size_t first = m_dwCurIndex > 0 ? m_dwCurIndex - 1 : 0;
    if (!IsHere(first) || !IsHere(m_dwCurIndex)) {
        DownloadFrom(IsHere(first) ? m_dwCurIndex : first);
        return false;
    }
    for (size_t segment = first; segment <= m_dwCurIndex; ++segment) {
        if (TakeSegment(segment)) continue;
        m_tags.clear();
        DownloadFrom(segment);
        return false;
    }
    DownloadFrom(++m_dwCurIndex);

    const uint32_t time = *std::exchange(seekTime_, {});
    FrameGroup passed;
    for (; !m_tags.empty(); m_tags.pop_front()) {
        MediaPackage& next = m_tags.front();
        if (next.timestamp >= time && (next.IsVideo() || passed.IsEmpty())) break;
        if (next.IsVideo()) passed.Add(std::move(next));
    }
    group = passed.Take(time);
    return true;
}

/// False when the file can't be read and is to be fetched once more.
bool CHlsPlayer::TakeSegment(size_t segment) {
    const std::string path = CacheFile(segments_[segment].uri);
    CTsDemuxer demuxer;
    if (demuxer.Open(path) == RESULT_OK) {
        std::ranges::move(GetAllTags(demuxer, converter_), std::back_inserter(m_tags));
        return true;
    }
    logError("CHlsPlayer::Play GetAllTags error,file=", segments_[segment].uri);
    if (path.empty() || !fetchedAgain_.insert(segment).second) return true;
    std::remove(path.c_str());
    fetched_.erase(segment);
    return false;
}

/// Takes segments until there is something to play. False at the end, and while one is waited for.
bool CHlsPlayer::Play() {
    while (m_tags.empty() && m_dwCurIndex < segments_.size()) {
        const bool taken = IsHere(m_dwCurIndex) && TakeSegment(m_dwCurIndex);
        if (taken) ++m_dwCurIndex;
        DownloadFrom(m_dwCurIndex);
        if (!taken) break;
    }
    return !m_tags.empty();
}

void CHlsPlayer::OnTick() {
    PackageList packages;
    bool hasData = SeekAV(packages);
    while (hasData && (hasData = Play())) {
        MediaPackage& next = m_tags.front();
        next.timestamp = std::max(next.timestamp, position_);
        if (!clock_.IsDue(next.timestamp)) break;
        position_ = next.timestamp;
        packages.push_back(std::move(next));
        m_tags.pop_front();
    }
    if (hasData || !packages.empty()) AppendDueItems(packages);

    const bool ended = !hasData && m_dwCurIndex >= segments_.size();
    if (!packages.empty() || (!hasData && !ended && !waiting_)) {
        waiting_ = packages.empty();
        if (!Deliver(std::move(packages))) return;
    }
    if (ended) ReportEnd(position_);
}
