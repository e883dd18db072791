#include "kit/replay/online/CStreamingReader.h"

#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordPaths.h"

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
    if (settled_.contains(name) || name == fetching_) return;
    if (!first) wanted_.push_back(name);
    else if (wanted_.empty() || wanted_.front() != name) wanted_.push_front(name);
    FetchNextFile();
}

void CStreamingReader::FetchNextFile() {
    while (!fetching_ && !wanted_.empty()) {
        std::string name = std::move(wanted_.front());
        wanted_.pop_front();
        if (settled_.contains(name)) continue; // it was wanted more than once
        if (!CacheFile(name).empty() && FetchFile(name)) fetching_ = std::move(name);
        else settled_.insert(std::move(name));
    }
}

void CStreamingReader::OnFileEnd(bool fetched) {
    const std::string name = *std::exchange(fetching_, {});
    settled_.insert(name);
    if (fetched) {
        LoadSideFile(CacheFile(name));
    } else {
        logWarn("CStreamingReader::OnFileEnd,CAN'T get file=", name);
        std::remove(CacheFile(name).c_str());
        if (name == index_.Header().chatFile) FetchChatHistory();
    }
    FetchNextFile();
}

/// What the file has for the page that is shown comes at once; nothing comes twice.
void CStreamingReader::LoadSideFile(const std::string& path) {
    if (index_.NotifyFileDownload(path)) pendingItem_ = index_.SetDataItemTimeStamp(position_);
}

void CStreamingReader::MoveItemsTo(uint32_t time) {
    position_ = time;
    told_.clear();
    pendingItem_ = index_.SetDataItemTimeStamp(time);
    if (const auto page = index_.GetPageContent(time)) WantFile(*page, true);
}

void CStreamingReader::AppendDueItems(PackageList& packages) {
    for (;; pendingItem_ = nullptr) {
        if (!pendingItem_) pendingItem_ = index_.GetNextDataItem();
        if (!pendingItem_) return;
        if (told_.contains(pendingItem_)) continue;
        const uint32_t start = pendingItem_->start;
        if (start > position_ && !clock_.HasReached(start)) return;
        if (!AppendItem(*pendingItem_, packages)) return;
        told_.insert(pendingItem_);
    }
}

/// False while the item waits for its file.
bool CStreamingReader::AppendItem(const DataItem& item, PackageList& packages) {
    auto package = MediaPackage::Of(item);
    if (item.kind == DataKind::Page) {
        WantFile(item.text, true);
        if (!settled_.contains(item.text)) return false;
        const std::string path = CacheFile(item.text);
        if (!showsMissingPages_ && fileSize(path) == 0) return true;
        if (pagesInMemory_) package.data = readWholeFile(path).value_or("");
        else package.item->text = path;
    }
    packages.push_back(std::move(package));
    return true;
}
