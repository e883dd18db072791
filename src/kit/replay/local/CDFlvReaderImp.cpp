/*
 * Plays a recorded class from an index on disk or from a download under way, and hands its
 * packages to a sink. InitPrepare chooses the source, CallbackInitParameter reports the opened
 * record, and Start begins the ticks. Packages come from local_ through pending_, which holds one
 * read ahead, either as the clock reaches them or in stretches of fixed length. HandOn shifts
 * their times by startOffset_ before delivery, and Skip sets that offset anew.
 */
#include "kit/replay/local/CDFlvReaderImp.h"

#include <algorithm>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CHttpUrl.h"
#include "kit/replay/RecordPaths.h"

namespace {

constexpr size_t mostPerTick = 101; // of the media
constexpr uint32_t pagesAhead = 30'000;
constexpr uint32_t readOutStretch = 10'000;

} // namespace

CSmartPointerT<IDFlvReader> CDFlvReaderImp::Create(IDFlvReaderSink* sink, Request request) {
    const CSmartPointerT reader(new CDFlvReaderImp(sink, std::move(request)));
    return reader->InitPrepare() == RESULT_OK ? reader : nullptr;
}

// A file or base address that doesn't parse as a URL makes the request a path on disk. A URL on
// another host than the base is downloaded, while one on the same host is looked up in the record
// cache.
int CDFlvReaderImp::InitPrepare() {
    if (request_.file.empty())
        return assertFailed("strRequestFile.length() > 0", RESULT_INVALID_ARGUMENT);
    logInfo("CDFlvReaderImp::InitPrepare,strRequestFile=", loggableUrl(request_.file),
            ",m_bVOD=", request_.vod, ", m_bOnlyGetData=", request_.onlyGetData);
    if (request_.vod) tickInterval_ = std::chrono::seconds(std::max(request_.secondsPerLoop, 1u));

    CHttpUrl file, base;
    if (!file.Initialize(request_.file) || !base.Initialize(request_.baseUrl))
        return Open(request_.file);
    if (file.GetHost() != base.GetHost()) return RemotePlay();
    const std::string root = withSlash(base.GetPath());
    const std::string path = withSlash(folderOf(file.GetPath())) + nameOf(file.GetPath());
    // Under the base path /records, the file /records/a/index.xml becomes a/index.xml. A path
    // outside the base only loses its leading slash. The slash at the end of root keeps /records2
    // from counting as a part of /records.
    const size_t shared = path.starts_with(root) ? root.size() : 1;
    return Open(recordFile(GetRecordCacheDir(false), path.substr(shared)));
}

int CDFlvReaderImp::Open(const std::string& path) {
    // m_ps moves on only when this succeeds, but openResult_ is set either way, and that is what
    // lets CallbackInitParameter report.
    openResult_ = local_.Init(path, {request_.vod, request_.onlyGetData, request_.pageSource,
                                     !request_.recordId.empty()});
    if (openResult_ == RESULT_OK) m_ps = PS_INIT;
    return *openResult_;
}

int CDFlvReaderImp::RemotePlay() {
    // The address must contain "://". A port's colon is replaced, as Windows doesn't allow it in
    // file names: host:8080/a becomes host_8080/a.
    std::string name = request_.file.substr(request_.file.find("://") + 3);
    std::ranges::replace(name, ':', '_');
    const std::string& temp = request_.tempPath;
    remoteIndex_ = recordFile(temp.empty() ? GetRecordCacheDir(true) : withSlash(temp), name);
    if (remoteIndex_.empty()) return RESULT_INVALID_ARGUMENT;

    // An index from an earlier download lets playback begin at once. The download is started all
    // the same and is told about it.
    const bool cached = fileSize(remoteIndex_) > 0 && Open(remoteIndex_) == RESULT_OK;
    remote_ = std::make_unique<CRemotePlayback>();
    remote_->Init({request_.file, remoteIndex_, folderOf(remoteIndex_), cached, request_.pageSource,
                   request_.recordId});
    if (cached) return RESULT_OK;
    // A failed try at the cached index has left its result here. Cleared, it makes the reader wait
    // for the download instead of reporting that failure.
    openResult_.reset();
    return startTimer_.Schedule(this, request_.vod ? 5s : 15s, 1);
}

void CDFlvReaderImp::LookAtDownload() {
    using enum CRemotePlayback::State;
    const auto state = remote_->GetState();
    if (state == Failed) openResult_ = RESULT_FAILURE;
    else if (state == MediaComplete || (state == MediaUnderWay && !request_.onlyGetData))
        Open(remoteIndex_);
    else startTimer_.Schedule(this, 30s, 1);
    CallbackInitParameter();
}

int CDFlvReaderImp::Init(uint32_t position, bool playFlag, bool) {
    // Keeps the reader alive if the sink lets go of it during the report.
    const CSmartPointerT self(this);
    // PS_NONE is accepted because a download may not have opened the record yet. The position is
    // then kept for the later report.
    if (m_ps != PS_NONE && m_ps != PS_INIT) return assertFailed("FALSE", RESULT_NOT_INITIALIZED);
    local_.SetReadPageFiles(playFlag);
    clock_.SetSpeed(1);
    initPosition_ = position;
    CallbackInitParameter();
    return RESULT_OK;
}

/// Reports once the record is open and Init was called, whichever comes last.
void CDFlvReaderImp::CallbackInitParameter() {
    if (!openResult_ || !initPosition_) return;
    if (openResult_ != RESULT_OK) return ReportInit(*openResult_);

    RecordInfo info = InfoOfIndex();
    info.streamCount = local_.StreamCount();
    if (const auto* screen = index_.IsScreenTime(*initPosition_); screen && request_.onlyGetData) {
        info.width = static_cast<uint16_t>(screen->width);
        info.height = static_cast<uint16_t>(screen->height);
    }
    // Collected before the report, so that what the sink does during it has no influence on the
    // pages delivered afterwards.
    PackageList pages = request_.onlyGetData ? PackageList() : local_.AllPageContents();
    ReportInit(RESULT_OK, info);
    if (!pages.empty()) Deliver(std::move(pages));
}

int CDFlvReaderImp::Start(uint32_t gatherSeconds, bool audioIsAac, bool deliverEverything) {
    const CSmartPointerT self(this);
    if (m_ps != PS_INIT) return assertFailed("m_ps == PS_INIT", RESULT_NOT_INITIALIZED);
    m_dwLastTimeStamp = 0;
    startOffset_ = request_.vod ? 0 : gatherSeconds;
    gathered_ = gatherSeconds * 1000;
    started_ = steadyNow();
    pending_.reset();
    local_.Reset(audioIsAac);
    clock_.MoveTo(0);
    StartTicks();
    if (deliverEverything) {
        // With length 0 a stretch ends at the first package that is later than its first one. The
        // loop runs until the record ends or a delivery fails.
        while (GetStretch(0)) {
        }
    } else if (request_.vod) {
        // The first stretch comes from the timer, after this call has returned.
        startTimer_.Schedule(this, 0s, 1);
    }
    return RESULT_OK;
}

void CDFlvReaderImp::OnTimer(CTimerWrapper* timer) {
    const CSmartPointerT self(this);
    if (timer != &startTimer_) CRecordReader::OnTimer(timer);
    else if (!openResult_) LookAtDownload();
    else if (m_ps == Playing) GetStretch(gathered_);
}

void CDFlvReaderImp::OnTick() {
    if (request_.vod) GetStretch(static_cast<uint32_t>(tickInterval_.count()));
    else if (request_.onlyGetData) GetStretch(readOutStretch);
    else GetPackages();
}

/// Fills pending_, unless all streams have ended.
bool CDFlvReaderImp::Read() {
    if (pending_) return true;
    pending_ = local_.NextPackage();
    if (!pending_) return false;
    // The time moves when a package is read, not when it is delivered. Packages of type Data leave
    // it as it is.
    if (pending_->type != MediaPackage::Data) m_dwLastTimeStamp = pending_->timestamp;
    return true;
}

void CDFlvReaderImp::GetPackages() {
    PackageList packages;
    // Only packages without an item count towards the limit. One that isn't due stays in pending_
    // for the next tick.
    for (size_t media = 0; media < mostPerTick && Read() && IsDue(*pending_);) {
        if (!pending_->item) ++media;
        packages.push_back(*std::exchange(pending_, {}));
    }
    HandOn(std::move(packages), !Read());
}

/// Chat comes as the clock passes it on its way to what is seen or heard next.
bool CDFlvReaderImp::IsDue(const MediaPackage& next) {
    if (clock_.HasReached(next.timestamp)) return true;
    const bool isChat = next.item && next.item->kind == DataKind::Chat;
    // The result is dropped, since the call may move the clock and HasReached is asked again. For
    // a chat at 7000 with the next event at 9000, the clock is given 9000, and the chat goes out
    // once 7000 is reached.
    clock_.IsDue(isChat ? local_.GetNextEventTime(next.timestamp) : next.timestamp);
    return clock_.HasReached(next.timestamp);
}

/// False when no more is to follow.
bool CDFlvReaderImp::GetStretch(uint32_t length) {
    PackageList packages;
    while (Read()) {
        packages.push_back(*std::exchange(pending_, {}));
        // The package that passes the limit still goes along: from 2000 with length 10000, one at
        // 12040 is the last. The sum is made in 64 bits so that it can't wrap.
        if (packages.back().timestamp > uint64_t{packages.front().timestamp} + length) break;
    }
    return HandOn(std::move(packages), !Read());
}

bool CDFlvReaderImp::HandOn(PackageList packages, bool ended) {
    PackageList all;
    // Page contents go in front of the packages and reach ahead of them, so that a page's bytes
    // are there before the page is shown.
    if (!request_.onlyGetData) all = local_.TakePageContents(m_dwLastTimeStamp + pagesAhead);
    std::ranges::move(packages, std::back_inserter(all));
    for (auto& package : all) package.timestamp += startOffset_;
    // After a failed delivery the end isn't reported either.
    if (!all.empty() && !Deliver(std::move(all))) return false;
    if (ended) ReportEnd(m_dwLastTimeStamp);
    return !ended;
}

int CDFlvReaderImp::Skip(uint32_t position, uint32_t& landing) {
    // The times that are handed on run on as if nothing had been left out.
    const uint32_t reached =
        request_.vod ? m_dwLastTimeStamp + startOffset_ : (steadyNow() - started_) / 1ms;
    const int result = MoveTo(position, landing, nullptr);
    // May wrap below zero, which the addition in HandOn undoes: with 20000 reached and a landing
    // at 60000, the package at 60000 goes out as 20000.
    if (result == RESULT_OK) startOffset_ = reached - landing;
    return result;
}

// Unlike Skip, leaves startOffset_ unchanged.
int CDFlvReaderImp::SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) {
    return MoveTo(position, landing, &group);
}

int CDFlvReaderImp::MoveTo(uint32_t position, uint32_t& landing, PackageList* group) {
    if (!BeginSeek()) return RESULT_NOT_INITIALIZED;
    // The package read ahead belongs to the old position. Left in pending_, it would be the first
    // to go out after the seek, so it returns to local_ before that moves.
    if (pending_) local_.PutBack(*std::exchange(pending_, {}));
    m_dwLastTimeStamp = landing = local_.Skip(position, group);
    clock_.MoveTo(landing);
    if (request_.vod) startTimer_.Schedule(this, 0s, 1);
    return RESULT_OK;
}

int CDFlvReaderImp::GetNearKeyFrames(uint32_t position, uint32_t& before, uint32_t& after) {
    return m_ps == PS_NONE ? RESULT_FAILURE : local_.GetNearKeyFrames(position, before, after);
}

int CDFlvReaderImp::GetDocumentXml(std::string& text, bool bare) {
    if (m_ps == PS_NONE) return RESULT_FAILURE;
    // The result holds the documents without the header of the index; `bare` leaves out the XML
    // declaration too.
    text =
        (bare ? "" : R"(<?xml version="1.0" encoding="UTF-8" ?>)") + index_.GetDocumentXml(false);
    return RESULT_OK;
}

int CDFlvReaderImp::GetPageAndAnnotations(uint32_t position, PackageList& packages) {
    packages = local_.GetPageAndAnnotations(position);
    // An empty list is a success as well.
    return RESULT_OK;
}
