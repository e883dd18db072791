#include "kit/replay/online/CStreamingReader.h"

#include <unistd.h>

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordPaths.h"
#include "kit/replay/net/CHttpSimpleGet.h"
#include "kit/replay/net/WebPage.h"

CStreamingReader::CStreamingReader(IDFlvReaderSink* sink, OnlineRecord record)
    : CRecordReader(sink),
      record_(std::move(record)),
      baseUrl_(folderOf(record_.url)),
      indexFile_(CacheFile(nameOf(record_.url))) {}

int CStreamingReader::Pause(bool pause) {
    CRecordReader::Pause(pause);
    return RESULT_OK;
}

int CStreamingReader::Stop() {
    filesTimer_.Cancel();
    mediaTimer_.Cancel();
    CRecordReader::Stop();
    return RESULT_OK;
}

std::string CStreamingReader::CacheFile(const std::string& name) const {
    return recordFile(withSlash(record_.cacheFolder), name);
}

int CStreamingReader::ReadIndex(bool pageSource) {
    return index_.Init(indexFile_, true, pageSource, !record_.recordId.empty());
}

void CStreamingReader::FetchChatHistory() {
    if (!record_.recordId.empty())
        chat_.Init(record_.recordId, CacheFile("chat.xml"), index_.Header(), this);
}

void CStreamingReader::OnChatGetEnd(const std::string& path) { LoadSideFile(path); }

void CStreamingReader::WantFilesOf(uint32_t from, uint32_t to) {
    std::vector<std::string> names;
    index_.GetFilesInRange(names, from, to);
    for (const auto& name : names) WantFile(name);
}

void CStreamingReader::WantFile(const std::string& name, bool first) {
    if (settled_.contains(name) || failed_.contains(name) || name == fetching_) return;
    if (!first) wanted_.push_back(name);
    else if (wanted_.empty() || wanted_.front() != name) wanted_.push_front(name);
    FetchNextFile();
}

void CStreamingReader::FetchNextFile() {
    while (!holdsLoading_ && !fetching_ && !wanted_.empty()) {
        std::string name = std::move(wanted_.front());
        wanted_.pop_front();
        if (settled_.contains(name) || failed_.contains(name)) continue; // wanted more than once
        if (!CacheFile(name).empty() && FetchFile(name)) fetching_ = std::move(name);
        else settled_.insert(std::move(name));
    }
}

/// Also those that have failed.
void CStreamingReader::FetchFiles() {
    filesTimer_.Cancel();
    wanted_.insert(wanted_.begin(), failed_.begin(), failed_.end());
    failed_.clear();
    FetchNextFile();
}

void CStreamingReader::OnFileEnd(int result, int httpStatus) {
    const std::string name = *std::exchange(fetching_, {});
    if (!Settle(result, httpStatus, name, filesTimer_)) {
        failed_.insert(name);
        return FetchNextFile();
    }
    settled_.insert(name);
    if (result == RESULT_OK) {
        LoadSideFile(CacheFile(name));
    } else {
        logWarn("CStreamingReader::OnFileEnd,CAN'T get file=", name);
        std::remove(CacheFile(name).c_str());
        if (name == index_.Header().chatFile) FetchChatHistory();
        if (pendingItem_ && pendingItem_->text == name) { // another page may stand in for it
            index_.GoBackTo(pendingItem_->start);
            pendingItem_ = nullptr;
        }
    }
    FetchNextFile();
}

// Only the service settles a file: a line that breaks, a server on the way that can't reach it, or
// a network that wants her to sign in first, says nothing of that.
bool CStreamingReader::Settle(int result, int httpStatus, const std::string& name,
                              CTimerWrapper& again) {
    constexpr CTimeValueWrapper longestPause = 60s;
    const std::string path = CacheFile(name);
    if (result == RESULT_OK && isWebPage(path)) {
        result = RESULT_FAILURE;
        httpStatus = 0;
        // A reader that has it open finds the real bytes there later.
        if (truncate(path.c_str(), 0) != 0) std::remove(path.c_str());
    }
    if (result == RESULT_OK) diskPause_ = 1s;
    if (result == RESULT_OK || isRefusal(httpStatus)) return true;

    // What came and couldn't be kept costs its way each time.
    const bool isDiskFull = httpStatus != 0 && httpStatus < 300;
    if (!again.IsScheduled()) again.Schedule(this, isDiskFull ? diskPause_ : 1s, 1);
    if (isDiskFull) diskPause_ = std::min(2 * diskPause_, longestPause);
    return false;
}

void CStreamingReader::OnTimer(CTimerWrapper* timer) {
    const CSmartPointerT self(this);
    if (timer == &filesTimer_) FetchFiles();
    else if (timer == &mediaTimer_) FetchMedia();
    else CRecordReader::OnTimer(timer);
}

void CStreamingReader::HoldLoading(bool hold) {
    if (std::exchange(holdsLoading_, hold) == hold) return;
    if (hold) {
        DropRequests();
        if (fetching_) wanted_.push_front(*std::exchange(fetching_, {}));
    } else {
        FetchFiles();
        FetchMedia();
    }
}

/// What the file has for the page that is shown comes at once; nothing comes twice.
void CStreamingReader::LoadSideFile(const std::string& path) {
    if (index_.NotifyFileDownload(path)) FindItemsAgain();
}

void CStreamingReader::MoveItemsTo(uint32_t time) {
    position_ = time;
    told_.clear();
    pageShown_.reset();
    FindItemsAgain();
    mediaTimer_.Cancel();
    if (const auto page = index_.GetPageContent(time)) {
        failed_.erase(*page);
        WantFile(*page, true);
    }
    FetchFiles();
}

void CStreamingReader::AppendDueItems(PackageList& packages) {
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

/// False while the item waits for its file. A page without one gets neither bytes nor a name, so
/// that nothing is drawn for it.
bool CStreamingReader::AppendItem(const DataItem& item, PackageList& packages) {
    auto package = MediaPackage::Of(item);
    if (item.kind == DataKind::Page) {
        WantFile(item.text, true);
        const bool isSettled = settled_.contains(item.text);
        if (!isSettled && !IsOver(item)) return false;

        const bool isHere = isSettled && !IsLost(item.text);
        if (isHere) pageShown_ = item.start;
        const bool isShown =
            isHere || (isSettled && showsMissingPages_ && pageShown_ != item.start);
        const std::string path = CacheFile(item.text);
        if (!isShown) package.item->text.clear();
        else if (pagesInMemory_) package.data = readWholeFile(path).value_or("");
        else package.item->text = path;
    }
    packages.push_back(std::move(package));
    return true;
}

bool CStreamingReader::IsOver(const DataItem& page) const {
    const auto next = index_.GetNextPageTime(page.start);
    return next && HasCome(*next);
}

bool CStreamingReader::IsLost(const std::string& name) const {
    return settled_.contains(name) && fileSize(CacheFile(name)) == 0;
}
