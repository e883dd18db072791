#include "kit/replay/online/COnlineVodPlayer.h"

#include <algorithm>

#include "kit/base/files/DirectoryTree.h"
#include "kit/base/files/Paths.h"

namespace {

constexpr int mostRedirects = 5;
constexpr auto headStart = 2s; // of a download that has just begun
constexpr int absoluteTimesVersion = 5;

} // namespace

CSmartPointerT<IDFlvReader> COnlineVodPlayer::Create(IDFlvReaderSink* sink, OnlineRecord record,
                                                     bool pageSource, bool indexSaved) {
    if (folderOf(record.url).empty()) return nullptr;
    const CSmartPointerT player(new COnlineVodPlayer(sink, std::move(record)));
    player->pageSource_ = pageSource;
    if (indexSaved) {
        player->GetXML();
        return player;
    }
    RemoveDirectoryTree(player->record_.cacheFolder, false);
    const int result = player->mainRequest_.Init(player->record_.url, player->indexFile_,
                                                 player.get(), true, true);
    return result == RESULT_OK ? player : nullptr;
}

int COnlineVodPlayer::Init(uint32_t, bool playFlag, bool pageSource) {
    const CSmartPointerT self(this);
    pagesInMemory_ = playFlag;
    pageSource_ = pageSource;
    initCalled_ = true;
    Report();
    return RESULT_OK;
}

void COnlineVodPlayer::GetXML() {
    int result = ReadIndex(pageSource_);
    if (result == RESULT_OK && index_.Header().normal) {
        result = FollowRedirect();
        if (result == RESULT_OK) return;
    }
    if (result == RESULT_OK) {
        m_ps = PS_INIT;
        segments_ = index_.MediaFiles();
        if (!index_.Header().namesChatFile) FetchChatHistory();
        DownloadBehind(0);
    }
    IndexEnded(result);
}

int COnlineVodPlayer::FollowRedirect() {
    if (++redirects_ > mostRedirects) return RESULT_FAILURE;
    const std::string& other = *index_.Header().normal;
    baseUrl_ += folderOf(other);
    return mainRequest_.Init(baseUrl_ + nameOf(other), indexFile_, this, false, false);
}

void COnlineVodPlayer::IndexEnded(int result) {
    indexResult_ = result;
    Report();
}

void COnlineVodPlayer::Report() {
    if (!initCalled_ || !indexResult_) return;
    ReportInit(*indexResult_, *indexResult_ == RESULT_OK ? InfoOfIndex() : RecordInfo{});
}

void COnlineVodPlayer::OnInit(int result, CHttpSimpleGet& getter) {
    if (result != RESULT_OK) OnEnd(result, getter);
}

void COnlineVodPlayer::OnEnd(int result, CHttpSimpleGet& getter) {
    const CSmartPointerT self(this);
    if (&getter == &pageRequest_) return OnFileEnd(result, getter.GetStatus());
    if (!indexResult_) return result == RESULT_OK ? GetXML() : IndexEnded(result);
    if (result != RESULT_OK)
        logWarn("COnlineVodPlayer::OnInit,CAN'T get file=", getter.GetSaveFile());
    if (!SettleMedia(result, getter.GetStatus(), segments_[m_nIndex].file)) return;

    downloaded_.insert(m_nIndex);
    if (m_nIndex == current_ && m_ps != PS_INIT) {
        if (m_reader) m_reader->Reopen();
        else OpenSegment();
    }
    DownloadBehind(m_nIndex);
}

bool COnlineVodPlayer::FetchFile(const std::string& name) {
    return pageRequest_.Init(baseUrl_ + name, CacheFile(name), this, true, true) == RESULT_OK;
}

void COnlineVodPlayer::DropRequests() {
    pageRequest_.Destroy();
    if (indexResult_) mainRequest_.Destroy();
}

/// A file whose name can't be one counts as here, and ends when its turn comes.
bool COnlineVodPlayer::IsHere(size_t segment) const {
    return downloaded_.contains(segment) || CacheFile(segments_[segment].file).empty();
}

void COnlineVodPlayer::Download(size_t segment) {
    logInfo("COnlineVodPlayer::Download,nIndex=", segment);
    const CSubRecord& part = segments_[segment];
    WantFilesOf(segment == 0 ? 0 : part.start, part.stop);
    mainRequest_.Destroy();
    m_nIndex = segment;
    const int result =
        mainRequest_.Init(baseUrl_ + part.file, CacheFile(part.file), this, true, true);
    if (result != RESULT_OK) SettleMedia(result, 0, part.file);
}

void COnlineVodPlayer::DownloadBehind(size_t segment) {
    while (segment < segments_.size() && IsHere(segment)) ++segment;
    const bool isUnderWay = mainRequest_.IsBusy() && m_nIndex == segment;
    if (segment < segments_.size() && !isUnderWay && !HoldsLoading()) Download(segment);
}

int COnlineVodPlayer::Start(uint32_t, bool audioIsAac, bool) {
    if (m_ps != PS_INIT) return assertFailed("m_ps == PS_INIT", RESULT_NOT_INITIALIZED);
    maker_.SetAac(audioIsAac && index_.Header().audioCodec == FLV_AUDIO_AAC);
    seekTarget_.reset();
    MoveItemsTo(0);
    StartTicks();
    if (segments_.empty()) endTimer_.Schedule(this, 0s, 1);
    else Play(0);
    return RESULT_OK;
}

int COnlineVodPlayer::Skip(uint32_t position, uint32_t& landing) {
    const CSmartPointerT self(this);
    if (!BeginSeek()) return RESULT_NOT_INITIALIZED;
    landing = position;
    if (position >= index_.GetDuration()) {
        logWarn("COnlineVodPlayer::Skip_i,seek too big,dwTimeStamp=", position,
                ", total=", index_.GetDuration());
        endTimer_.Schedule(this, 0s, 1);
        return RESULT_OK;
    }
    const auto part = std::ranges::find_if(
        segments_, [position](const CSubRecord& one) { return position < one.stop; });
    if (part == segments_.end()) return RESULT_FAILURE;

    endTimer_.Cancel();
    seekTarget_ = position == 0 ? std::nullopt : std::optional(position);
    MoveItemsTo(position);
    Play(part - segments_.begin());
    PackageList frames;
    if (m_reader && SeekAV(frames) && !frames.empty()) Deliver(std::move(frames));
    return RESULT_OK;
}

void COnlineVodPlayer::Play(size_t segment) {
    logInfo("COnlineVodPlayer::Play,dwIndex=", segment, ",strFlvName=", segments_[segment].file);
    current_ = segment;
    m_reader.reset();
    pending_.reset();
    passed_ = {};
    clock_.Release();

    const bool underWay = mainRequest_.IsBusy() && m_nIndex == segment;
    DownloadBehind(segment);
    if (underWay || IsHere(segment)) OpenSegment();
    else openTimer_.Schedule(this, headStart, 1);
}

void COnlineVodPlayer::OpenSegment() {
    openTimer_.Cancel();
    const bool complete = IsHere(current_);
    m_reader = std::make_unique<CFlvReader>();
    FlvHeader header;
    const bool opened = m_reader->Open(CacheFile(segments_[current_].file),
                                       index_.Header().HasPlainFlv(), complete) == RESULT_OK &&
                        m_reader->ReadHeader(header) == RESULT_OK;
    if (opened || complete) return; // a complete file that is no FLV ends at once
    m_reader.reset();
    openTimer_.Schedule(this, 1s, 1);
}

void COnlineVodPlayer::OnTimer(CTimerWrapper* timer) {
    const CSmartPointerT self(this);
    if (timer == &openTimer_) OpenSegment();
    else if (timer != &endTimer_) CStreamingReader::OnTimer(timer);
    else if (m_ps != PS_INIT) ReportEnd(index_.GetDuration());
}

void COnlineVodPlayer::OnTick() {
    if (endTimer_.IsScheduled()) return;
    PackageList packages;
    bool hasData = m_reader && SeekAV(packages);
    while (hasData && (hasData = ReadPackage()) && clock_.IsDue(pending_->timestamp)) {
        position_ = std::max(position_, pending_->timestamp);
        packages.push_back(*std::exchange(pending_, {}));
    }
    if (m_reader && !seekTarget_) AppendDueItems(packages);

    const bool ended = !hasData && m_reader && m_reader->IsFinished();
    const bool last = current_ + 1 >= segments_.size();
    if (ended && !last) Play(current_ + 1);
    const bool waits = !hasData && !ended;
    if ((waits || !packages.empty()) && !Deliver(std::move(packages))) return;
    if (ended && last) ReportEnd(position_);
}

/// Fills pending_, when the file has a whole package.
bool COnlineVodPlayer::ReadPackage() {
    const bool shift = index_.Header().version != absoluteTimesVersion;
    std::optional<CVMFlvTag> tag;
    while (!pending_) {
        if (m_reader->GetNextTag(tag) != RESULT_OK && !m_reader->IsEof()) {
            if (!m_reader->PassDamage()) break;
            maker_.AfterDamage();
            continue;
        }
        if (!tag) break;
        if (shift) tag->timestamp += segments_[current_].start;
        pending_ = maker_.Assign(std::move(*tag));
    }
    return pending_.has_value();
}

/// Goes on towards the target of a seek. False while the download hasn't reached it.
bool COnlineVodPlayer::SeekAV(PackageList& packages) {
    if (!seekTarget_) return true;
    bool arrived = false;
    while (!arrived && ReadPackage()) {
        const bool video = pending_->IsVideo();
        arrived = pending_->timestamp >= *seekTarget_ && (video || passed_.IsEmpty());
        if (video) passed_.Add(std::move(*pending_));
        if (video || !arrived) pending_.reset();
    }
    if (!arrived && !m_reader->IsFinished()) return false;
    packages = passed_.Take(*std::exchange(seekTarget_, {}));
    clock_.Release();
    return true;
}
