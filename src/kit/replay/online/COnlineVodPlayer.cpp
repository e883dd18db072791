/*
 * Plays the FLV files of a record while they are being downloaded. The index may point to another
 * index; the last one gives segments_, and Play chooses one of them and opens it at once or after
 * a delay. OnTick reads through ReadPackage, hands over what is due and moves to the next segment
 * when the reader is finished. One package read too early waits in pending_. After Skip, SeekAV
 * gathers frames in passed_ up to the target before normal play goes on.
 */
#include "kit/replay/online/COnlineVodPlayer.h"

#include <algorithm>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"

namespace {

constexpr int mostRedirects = 5;
constexpr auto headStart = 2s; // of a download that has just begun
constexpr int absoluteTimesVersion = 5;

} // namespace

CSmartPointerT<IDFlvReader> COnlineVodPlayer::Create(IDFlvReaderSink* sink, OnlineRecord record) {
    return new COnlineVodPlayer(sink, std::move(record));
}

int COnlineVodPlayer::OnOpeningFile(const std::string&) {
    if (const int result = ReadIndex(); result != RESULT_OK) return result;
    if (const auto& other = index_.Header().normal) {
        // Ends a chain of indexes that goes in a circle: five redirects are followed, the sixth
        // fails.
        if (++redirects_ > mostRedirects) return RESULT_FAILURE;
        baseUrl_ += folderOf(*other);
        FetchIndex(baseUrl_ + nameOf(*other));
        return RESULT_OK;
    }
    segments_ = index_.MediaFiles();
    if (segments_.empty()) return RESULT_FAILURE;
    m_ps = PS_INIT;
    if (!index_.Header().namesChatFile) FetchChatHistory();
    FetchMedia();
    ReportInit(RESULT_OK, InfoOfIndex());
    return RESULT_OK;
}

void COnlineVodPlayer::OnMediaFile(const std::string& path) {
    if (path != CacheFile(segments_[m_dwCurIndex].file)) return;
    // A reader opened while the file was still growing is opened anew; without one, the segment is
    // opened now and not by openTimer_.
    if (m_reader) m_reader->Reopen();
    else if (m_ps != PS_INIT) OpenSegment();
}

int COnlineVodPlayer::Start(uint32_t, bool audioIsAac, bool) {
    if (m_ps != PS_INIT) return assertFailed("m_ps == PS_INIT", RESULT_NOT_INITIALIZED);
    maker_.SetAac(audioIsAac && index_.Header().audioCodec == FLV_AUDIO_AAC);
    seekTarget_.reset();
    clock_.MoveTo(0);
    MoveItemsTo(0);
    StartTicks();
    Play(0);
    return RESULT_OK;
}

int COnlineVodPlayer::Skip(uint32_t position, uint32_t& landing) {
    const CSmartPointerT self(this);
    if (!BeginSeek()) return RESULT_NOT_INITIALIZED;
    landing = position;
    // A position equal to a stop belongs to the next segment: with stops 10 and 20, position 10
    // gives index 1.
    const auto part = std::ranges::find_if(
        segments_, [position](const CSubRecord& one) { return position < one.stop; });
    if (position >= index_.GetDuration() || part == segments_.end()) {
        logWarn("COnlineVodPlayer::Skip_i,seek too big,dwTimeStamp=", position,
                ", total=", index_.GetDuration());
        // Has the end reported from OnTimer and not within this call; OnTick rests until then.
        endTimer_.Schedule(this, 0s, 1);
        return RESULT_OK;
    }

    endTimer_.Cancel();
    seekTarget_ = position;
    clock_.MoveTo(position);
    MoveItemsTo(position);
    Play(part - segments_.begin());
    PackageList frames;
    if (m_reader && SeekAV(frames) && !frames.empty()) Deliver(std::move(frames));
    return RESULT_OK;
}

void COnlineVodPlayer::Play(size_t segment) {
    logInfo("COnlineVodPlayer::Play,dwIndex=", segment, ",strFlvName=", segments_[segment].file);
    m_dwCurIndex = segment;
    m_reader.reset();
    pending_.reset();
    passed_ = {};

    // Measured before FetchMedia, which may itself start the download; a file already begun needs
    // no headStart.
    const bool isUnderWay = fileSize(CacheFile(segments_[segment].file)) > 0;
    FetchMedia();
    if (isUnderWay || IsHere(segment)) OpenSegment();
    else openTimer_.Schedule(this, headStart, 1);
}

void COnlineVodPlayer::OpenSegment() {
    openTimer_.Cancel();
    m_reader = std::make_unique<CFlvReader>();
    const bool opened = OpenFile(m_dwCurIndex, *m_reader) == RESULT_OK;
    if (opened || IsHere(m_dwCurIndex)) return; // a complete file that is no FLV ends at once
    m_reader.reset();
    openTimer_.Schedule(this, 1s, 1);
}

int COnlineVodPlayer::OpenFile(size_t segment, CFlvReader& reader) const {
    const int result = reader.Open(CacheFile(segments_[segment].file),
                                   index_.Header().HasPlainFlv(), IsHere(segment));
    FlvHeader header;
    return result == RESULT_OK ? reader.ReadHeader(header) : result;
}

void COnlineVodPlayer::AddVideo(size_t segment, FrameGroup& group) {
    CFlvReader reader;
    if (OpenFile(segment, reader) != RESULT_OK) return;
    FlvPackageMaker maker;
    for (std::optional<CVMFlvTag> tag; reader.GetNextTag(tag) == RESULT_OK && tag;)
        if (auto package = maker.Assign(std::move(*tag))) group.Add(std::move(*package));
}

void COnlineVodPlayer::OnTimer(CTimerWrapper* timer) {
    const CSmartPointerT self(this);
    if (timer == &openTimer_) OpenSegment();
    else if (timer != &endTimer_) CRecordReader::OnTimer(timer);
    else if (m_ps != PS_INIT) ReportEnd(index_.GetDuration());
}

void COnlineVodPlayer::OnTick() {
    if (endTimer_.IsScheduled()) return;
    PackageList packages;
    bool hasData = m_reader && SeekAV(packages);
    if (hasData) AppendDueItems(packages);
    // A package that isn't due stays in pending_ for the next tick, and hasData stays true, so the
    // segment doesn't count as ended.
    while (hasData && (hasData = ReadPackage()) && IsDue(pending_->timestamp, packages)) {
        position_ = std::max(position_, pending_->timestamp);
        packages.push_back(*std::exchange(pending_, {}));
    }

    // Worked out before Play and Deliver, as the one changes m_dwCurIndex and the reader and the
    // other takes the packages.
    const bool ended = !hasData && m_reader && m_reader->IsFinished();
    const bool last = m_dwCurIndex + 1 >= segments_.size();
    const bool over = ended && last && IsAllOver(packages);
    if (ended && !last) Play(m_dwCurIndex + 1);
    const bool waits = !hasData && !ended;
    if ((waits || !packages.empty()) && !Deliver(std::move(packages))) return;
    if (over) ReportMediaEnd();
}

/// Fills pending_, when the file has a whole package.
bool COnlineVodPlayer::ReadPackage() {
    // Except in version 5, tags count from the start of their segment: a tag at 300 in a segment
    // that starts at 60000 becomes 60300.
    const bool shift = index_.Header().version != absoluteTimesVersion;
    std::optional<CVMFlvTag> tag;
    while (!pending_) {
        // Short of the file's end an error counts as damage, which is passed over if possible;
        // maker_ is told, and reading goes on.
        if (m_reader->GetNextTag(tag) != RESULT_OK && !m_reader->IsEof()) {
            if (!m_reader->PassDamage()) break;
            maker_.AfterDamage();
            continue;
        }
        if (!tag) break;
        if (shift) tag->timestamp += segments_[m_dwCurIndex].start;
        pending_ = maker_.Assign(std::move(*tag));
    }
    return pending_.has_value();
}

/// Goes on towards the target of a seek. False while the download hasn't reached it.
bool COnlineVodPlayer::SeekAV(PackageList& packages) {
    if (!seekTarget_) return true;
    // passed_ is kept between calls, so each tick goes on where the last stopped; the first
    // package at or after the target stays in pending_.
    while (ReadPackage() && pending_->timestamp < *seekTarget_)
        passed_.Add(*std::exchange(pending_, {}));
    if (!pending_ && !m_reader->IsFinished()) return false;
    packages = TakeFrames(passed_, m_dwCurIndex, *std::exchange(seekTarget_, {}));
    return true;
}
