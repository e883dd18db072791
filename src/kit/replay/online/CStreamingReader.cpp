/*
 * Brings the files of a record into a cache folder and hands its pages, annotations and chat out
 * beside the media. Two loaders report to OnFile: media_ carries the index and the segments,
 * files_ the rest. While the state is PS_NONE, a file that comes goes to OnOpeningFile; later each
 * settled segment leads FetchMedia on to the next. Side files enter index_, from which
 * AppendDueItems takes the items that position_ or clock_ has reached. Subclasses supply the
 * frames.
 */
#include "kit/replay/online/CStreamingReader.h"

#include <algorithm>
#include <cstdio>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordPaths.h"

// baseUrl_ and indexFile_ are derived from record_, which therefore has to stay declared before
// them.
CStreamingReader::CStreamingReader(IDFlvReaderSink* sink, OnlineRecord record)
    : CRecordReader(sink),
      record_(std::move(record)),
      baseUrl_(folderOf(record_.url)),
      indexFile_(CacheFile(nameOf(record_.url))) {}

int CStreamingReader::Init(uint32_t, bool playFlag, bool pageSource) {
    // Open may report a failure to the sink from in here, so the reader is kept alive until Init
    // is done.
    const CSmartPointerT self(this);
    pagesInMemory_ = playFlag;
    pageSource_ = pageSource;
    // An index that already stands in the cache with any bytes in it is opened without a request.
    if (fileSize(indexFile_) > 0) Open(indexFile_);
    else FetchIndex(record_.url);
    return RESULT_OK;
}

int CStreamingReader::Pause(bool pause) {
    CRecordReader::Pause(pause);
    return RESULT_OK;
}

int CStreamingReader::Stop() {
    HoldLoading(true);
    CRecordReader::Stop();
    return RESULT_OK;
}

void CStreamingReader::HoldLoading(bool hold) {
    media_.Hold(hold);
    files_.Hold(hold);
}

std::string CStreamingReader::CacheFile(const std::string& name) const {
    return recordFile(withSlash(record_.cacheFolder), name);
}

int CStreamingReader::ReadIndex() {
    return index_.Init(indexFile_, true, pageSource_, !record_.recordId.empty());
}

void CStreamingReader::FetchIndex(const std::string& url) {
    media_.Forget(indexFile_);
    media_.Want({{url, indexFile_}});
}

void CStreamingReader::Open(const std::string& path) {
    if (const int result = OnOpeningFile(path); result != RESULT_OK) ReportInit(result);
}

void CStreamingReader::FetchChatHistory() {
    if (!record_.recordId.empty())
        chat_.Init(record_.recordId, CacheFile("chat.xml"), index_.Header(), this);
}

void CStreamingReader::OnChatGetEnd(const std::string& path) { LoadSideFile(path); }

void CStreamingReader::FetchMedia() {
    size_t next = FirstNeeded();
    // With 10 segments, segmentsAhead_ at 3 and segment 2 needed first, end is 5; if 2 and 3 are
    // settled, only 4 is asked for. OnFile calls again once that has settled, so the window fills
    // one by one.
    const size_t end = std::min(next + segmentsAhead_, segments_.size());
    while (next < end && IsHere(next)) ++next;
    if (next >= end) return;
    const CSubRecord& segment = segments_[next];
    media_.Want({{baseUrl_ + mediaFolder_ + segment.file, CacheFile(segment.file)}});
    // FetchFiles takes this as the end of its range, so it has to be set first.
    mediaEnd_ = segment.stop;
    FetchFiles();
}

/// The page that is waited for comes first, then what was drawn and said, and the pages of the
/// media that are on their way.
void CStreamingReader::FetchFiles() {
    std::vector<std::string> names;
    if (pendingItem_ && pendingItem_->kind == DataKind::Page) names.push_back(pendingItem_->text);
    else if (const auto page = index_.GetPageContent(position_)) names.push_back(*page);
    index_.GetFilesInRange(names, 0, 0);
    index_.GetFilesInRange(names, position_, mediaEnd_);
    std::vector<RemoteFile> files;
    for (const auto& name : names) files.push_back({baseUrl_ + name, CacheFile(name)});
    files_.Want(std::move(files));
}

void CStreamingReader::OnFile(Fetched what, const std::string& path, Loader& loader) {
    const CSmartPointerT self(this);
    const bool isHere = what == Fetched::Whole;
    const bool isMissing = isLost(what);
    // While the record opens, one lost file is enough to fail it: RESULT_HTTP_STATUS for a file
    // other than the index, RESULT_FAILURE for the index or when there is no room.
    if (m_ps == PS_NONE) {
        if (isHere) Open(path);
        else if (isMissing && path != indexFile_) ReportInit(RESULT_HTTP_STATUS);
        else if (isMissing || what == Fetched::NoRoom) ReportInit(RESULT_FAILURE);
        return;
    }
    if (!isHere && !isMissing) return;
    if (&loader == &media_) {
        // Each of the others would be waited for as long.
        if (what == Fetched::Refused && !HasMedia()) return ReportInit(RESULT_HTTP_STATUS);
        OnMediaFile(path);
        return FetchMedia();
    }
    if (isHere) return LoadSideFile(path);

    logWarn("CStreamingReader::OnFile,CAN'T get file=", path);
    // IsLost goes by a size of zero, so nothing may be left of a file that failed part way.
    std::remove(path.c_str());
    if (path == CacheFile(index_.Header().chatFile)) FetchChatHistory();
    if (pendingItem_ && path == CacheFile(pendingItem_->text)) { // another page may stand in for it
        index_.GoBackTo(pendingItem_->start);
        pendingItem_ = nullptr;
    }
}

/// What the file has for the page that is shown comes at once; nothing comes twice.
void CStreamingReader::LoadSideFile(const std::string& path) {
    // The search starts over at position_, as the new items may lie before the pending one; told_
    // is kept for this.
    if (index_.NotifyFileDownload(path)) FindItemsAgain();
}

void CStreamingReader::MoveItemsTo(uint32_t time) {
    // Set first, since FindItemsAgain and FetchFiles both read it. told_ is emptied because a seek
    // back has to bring the same items once more.
    position_ = time;
    told_.clear();
    pageShown_.reset();
    FindItemsAgain();
    media_.AskAgain();
    files_.AskAgain();
    FetchFiles();
}

/// The last picture may stand in an earlier segment. One that isn't here is not waited for.
PackageList CStreamingReader::TakeFrames(FrameGroup& passed, size_t segment, uint32_t time) {
    // Goes back one segment at a time until a key frame is found. The earlier frames are put in
    // front of those already passed, because later ones build on them.
    while (!passed.HasKeyFrame() && segment > 0 && IsHere(segment - 1)) {
        FrameGroup earlier;
        AddVideo(--segment, earlier);
        for (auto& package : passed.Take(time)) earlier.Add(std::move(package));
        passed = std::move(earlier);
    }
    PackageList frames = passed.Take(time);
    if (!passed.HasKeyFrame()) frames.push_back(MediaPackage::NoPicture(time));
    return frames;
}

bool CStreamingReader::HasMedia() const {
    return std::ranges::any_of(segments_, [this](const CSubRecord& segment) {
        return fileSize(CacheFile(segment.file)) > 0;
    });
}

void CStreamingReader::ReportMediaEnd() {
    // A segment that is still on its way, or one that is in the cache, makes this a normal end.
    const bool mayCome = std::ranges::any_of(segments_, [this](const CSubRecord& segment) {
        return !media_.IsSettled(CacheFile(segment.file));
    });
    if (mayCome || HasMedia()) ReportEnd(position_);
    else ReportInit(RESULT_HTTP_STATUS);
}

void CStreamingReader::AppendDueItems(PackageList& packages) {
    const RecordHeader& header = index_.Header();
    // Either file can still add items while it is on its way, so breaks are left out only when
    // both have settled, come or lost.
    clock_.LeaveOutBreaks(files_.IsSettled(CacheFile(header.annoFile)) &&
                          files_.IsSettled(CacheFile(header.chatFile)));
    // A return for an item that isn't ready leaves pendingItem_ set, so the next call tries the
    // same one again. Only an item that was handed out, now or before, is let go by the loop step.
    for (;; pendingItem_ = nullptr) {
        if (!pendingItem_)
            pendingItem_ =
                index_.GetNextDataItem([this](const std::string& name) { return IsLost(name); });
        if (!pendingItem_) return;
        if (told_.contains(pendingItem_)) continue;
        if (!HasCome(pendingItem_->start) || !AppendItem(*pendingItem_, packages)) return;
        told_.insert(pendingItem_);
    }
}

bool CStreamingReader::HaveItemsCome(uint32_t until, PackageList& packages) {
    AppendDueItems(packages); // chat comes as the clock passes it
    // An item whose time has come but whose file has not ends the loop too, so a slow page doesn't
    // hold the media back.
    while (pendingItem_ && pendingItem_->start <= until && !HasCome(pendingItem_->start)) {
        if (!clock_.IsDue(index_.GetNextEventTime(pendingItem_->start, until))) return false;
        AppendDueItems(packages);
    }
    return true;
}

/// False while the item waits for its file. A page without one gets neither bytes nor a name, so
/// that nothing is drawn for it.
bool CStreamingReader::AppendItem(const DataItem& item, PackageList& packages) {
    auto package = MediaPackage::Of(item);
    if (item.kind == DataKind::Page) {
        const std::string path = CacheFile(item.text);
        const bool isSettled = files_.IsSettled(path);
        if (!isSettled) FetchFiles();
        // A page still on its way is given up once the next page's time has come: it goes out
        // empty, and the items behind it can follow.
        if (!isSettled && !IsOver(item)) return false;

        const bool isHere = isSettled && !IsLost(item.text);
        if (isHere) pageShown_ = item.start;
        // Of two pages that both start at 5000, the first here and the second lost, the second is
        // emptied, as pageShown_ is already 5000.
        const bool isShown =
            isHere || (isSettled && showsMissingPages_ && pageShown_ != item.start);
        if (!isShown) package.item->text.clear();
        else if (pagesInMemory_) package.data = readWholeFile(path).value_or("");
        else package.item->text = path;
    }
    packages.push_back(std::move(package));
    return true;
}

bool CStreamingReader::IsOver(const DataItem& page) const {
    // The last page has no successor, so it is waited for until its file has settled.
    const auto next = index_.GetNextPageTime(page.start);
    return next && HasCome(*next);
}

bool CStreamingReader::IsLost(const std::string& name) const {
    const std::string path = CacheFile(name);
    return files_.IsSettled(path) && fileSize(path) == 0;
}
