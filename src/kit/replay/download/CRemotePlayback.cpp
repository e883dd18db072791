#include "kit/replay/download/CRemotePlayback.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/SetupConfig.h"
#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/http/CHttpUrl.h"
#include "kit/replay/RecordPaths.h"
#include "kit/replay/flv/CFlvReader.h"
#include "kit/replay/net/WebPage.h"

namespace {

constexpr auto listFile = ".downloadinfo.lst";
constexpr auto totalFile = ".downloadnu.max";
constexpr auto redirectFile = ".download.path";
constexpr size_t longestName = 0x7FFE;
constexpr int mostRedirects = 5;
constexpr int patience = 60; // requests, one a second

std::string baseUrlOf(const std::string& url) {
    const std::string proxy = SetupConfigGet("general", "ProxyURL");
    const size_t scheme = url.find("://");
    if (proxy.empty() || scheme == std::string::npos) return folderOf(url);
    return withSlash(proxy) + folderOf(url.substr(scheme + 3));
}

std::string hostBytes(auto number) {
    return {reinterpret_cast<const char*>(&number), sizeof number};
}

/// Nothing unless the whole list can be read.
std::optional<std::vector<std::string>> namesIn(std::string_view list) {
    std::vector<std::string> names;
    for (uint16_t length; list.size() >= sizeof length; list.remove_prefix(length)) {
        std::memcpy(&length, list.data(), sizeof length);
        list.remove_prefix(sizeof length);
        if (length > list.size()) return {};
        names.emplace_back(list.substr(0, length));
    }
    if (!list.empty() || names.empty()) return {};
    return names;
}

/// Not so an empty answer, or a web page.
bool beginsAsMedia(const std::string& path, bool plain) {
    CFlvReader reader;
    FlvHeader header;
    std::optional<CVMFlvTag> tag;
    return reader.Open(path, plain, true) == RESULT_OK && reader.ReadHeader(header) == RESULT_OK &&
           (reader.IsEof() || reader.GetNextTag(tag) == RESULT_OK);
}

} // namespace

CRemotePlayback::~CRemotePlayback() {
    if (indexKnown_ && (failed_ || IsOutstanding())) SaveDownloadInfo();
}

void CRemotePlayback::Init(Job job) {
    job_ = std::move(job);
    job_.folder = withSlash(job_.folder);
    baseUrl_ = baseUrlOf(job_.url);
    logInfo("CRemotePlayback::Init, strXMLURL=", loggableUrl(job_.url),
            ",strSavePath=", job_.folder, ",bGetIndex=", job_.resume);
    if (job_.resume && RebuildDownloadInfo()) return FetchFiles();
    RemoveDownloadInfo();
    FetchIndex(job_.url, true);
}

int CRemotePlayback::ReadIndex() {
    return index_.Init(job_.indexFile, false, job_.pageSource, !job_.recordId.empty());
}

void CRemotePlayback::FetchIndex(const std::string& url, bool force) {
    if (pageRequest_.Init(url, job_.indexFile, this, force, false) != RESULT_OK)
        Fail("can't get xml file");
}

void CRemotePlayback::OnIndex() {
    const bool read = ReadIndex() == RESULT_OK;
    const auto& other = index_.Header().normal;
    const bool usable = other ? ++redirects_ <= mostRedirects : !index_.MediaFiles().empty();
    if (!read || !usable) {
        std::remove(job_.indexFile.c_str());
        return Fail("analyze xml file wrong");
    }
    if (other) {
        redirectFolder_ += folderOf(*other);
        return FetchIndex(baseUrl_ + redirectFolder_ + nameOf(*other), false);
    }

    missing_ = MediaNames();
    total_ = missing_.size();
    index_.GetAllFiles(missing_);
    // The list comes last and before any file: where it is, the rest can be trusted.
    const bool noted =
        (redirectFolder_.empty() || writeWholeFile(job_.folder + redirectFile, redirectFolder_)) &&
        writeWholeFile(job_.folder + totalFile, hostBytes(total_)) && SaveDownloadInfo();
    if (noted) FetchFiles();
    else Fail("can't write the download file list");
}

/// False when what an earlier run has left is not enough to go on from.
bool CRemotePlayback::RebuildDownloadInfo() {
    if (ReadIndex() != RESULT_OK || index_.Header().normal) return false;
    auto needed = MediaNames();
    total_ = needed.size();
    const std::string redirect = readWholeFile(job_.folder + redirectFile).value_or("");

    if (const auto list = readWholeFile(job_.folder + listFile)) {
        const auto names = namesIn(*list);
        if (!names) return false;
        missing_ = *names;
        redirectFolder_ = redirect.substr(0, redirect.find('\n'));
        return true;
    }
    index_.GetFilesInRange(needed, 0, UINT32_MAX);
    return total_ > 0 && std::ranges::all_of(needed, [this](const std::string& name) {
               return fileSize(PathOf(name)) > 0;
           });
}

bool CRemotePlayback::SaveDownloadInfo() const {
    if (missing_.empty()) {
        RemoveDownloadInfo();
        return true;
    }
    std::string list;
    for (const auto& name : missing_)
        if (name.size() <= longestName)
            list += hostBytes(static_cast<uint16_t>(name.size())) + name;
    return writeWholeFile(job_.folder + listFile, list);
}

void CRemotePlayback::RemoveDownloadInfo() const {
    for (const char* name : {listFile, totalFile, redirectFile})
        std::remove((job_.folder + name).c_str());
}

void CRemotePlayback::FetchFiles() {
    indexKnown_ = true;
    patience_ = patience;
    baseUrl_ += redirectFolder_;
    const auto names = MediaNames();
    const std::set media(names.begin(), names.end());
    for (const auto& name : missing_)
        (media.contains(name) ? mediaQueue_ : pageList_).push_back(name);
    if (!index_.Header().namesChatFile && fileSize(job_.folder + "chat.xml") == 0)
        FetchChatHistory();
    StartMedia(mainRequest_);
    StartMedia(secondRequest_);
    StartDown();
}

/// The record was published anew since an earlier run, so its old files don't fit the new ones.
void CRemotePlayback::StartOver() {
    logInfo("CRemotePlayback::StartOver, the record has changed");
    startedOver_ = true;
    for (auto* getter : {&pageRequest_, &mainRequest_, &secondRequest_}) getter->Destroy();
    for (const auto& name : MediaNames()) std::remove(PathOf(name).c_str());
    mediaQueue_.clear();
    pageList_.clear();
    redirectFolder_.clear();
    indexKnown_ = job_.resume = false;
    Init(Job(job_));
}

void CRemotePlayback::StartMedia(CHttpSimpleGet& getter) {
    if (mediaQueue_.empty() || failed_) return;
    const std::string name = std::move(mediaQueue_.front());
    mediaQueue_.pop_front();
    if (getter.Init(baseUrl_ + name, PathOf(name), this, true, true) != RESULT_OK)
        Fail("can't get flv file");
}

void CRemotePlayback::StartDown() {
    for (; !failed_ && !pageRequest_.IsBusy() && !pageList_.empty(); pageList_.pop_front()) {
        const std::string& name = pageList_.front();
        // A title that reads like the index's name must not replace it.
        if (job_.indexFile.starts_with(PathOf(name)) ||
            pageRequest_.Init(baseUrl_ + name, PathOf(name), this, true, false) != RESULT_OK)
            logWarn("CRemotePlayback::StartDown, can't init request, url=", name);
    }
    if (!failed_ && !IsOutstanding()) RemoveDownloadInfo();
}

void CRemotePlayback::FetchChatHistory() {
    if (!job_.recordId.empty())
        chat_.Init(job_.recordId, job_.folder + "chat.xml", index_.Header(), this);
}

void CRemotePlayback::OnInit(int result, CHttpSimpleGet& getter) {
    if (result == RESULT_OK) {
        if (getter.HasChanged() && !startedOver_) StartOver();
        return;
    }
    if (!indexKnown_) return Fail("can't get xml file");
    if (&getter != &pageRequest_) return Fail("can't get flv file");

    logInfo("CRemotePlayback::OnInit, can't init http get, rv=", result);
    const std::string& file = getter.GetSaveFile();
    std::remove(file.c_str());
    if (!isRefusal(getter.GetStatus()) && patience_-- > 0) {
        std::ranges::copy_if(missing_, std::back_inserter(pageList_),
                             [&](const std::string& name) { return PathOf(name) == file; });
        pause_.Schedule(this, 1s, 1);
        return;
    }
    if (file == PathOf(index_.Header().chatFile)) FetchChatHistory();
    StartDown();
}

void CRemotePlayback::OnEnd(int result, CHttpSimpleGet& getter) {
    if (result != RESULT_OK) return Fail("can't save a file"); // else it would still be trying
    if (!indexKnown_) return OnIndex();
    const bool media = &getter != &pageRequest_;
    const std::string& file = getter.GetSaveFile();
    if (media ? !beginsAsMedia(file, index_.Header().HasPlainFlv()) : isWebPage(file)) {
        std::remove(file.c_str()); // or the next run would go on behind it
        return Fail("something else came in place of a file");
    }
    Finished(file);
    if (media) {
        SaveDownloadInfo();
        StartMedia(getter);
    }
    StartDown();
}

void CRemotePlayback::OnChatGetEnd(const std::string& path) {
    logInfo("CRemotePlayback::OnChatGetEnd,strChatFile=", path);
    StartDown();
}

void CRemotePlayback::Finished(const std::string& path) {
    patience_ = patience;
    std::erase_if(missing_, [&](const std::string& name) { return PathOf(name) == path; });
}

void CRemotePlayback::Fail(std::string_view why) {
    logWarn("CRemotePlayback, ", why);
    failed_ = true;
    for (auto* getter : {&pageRequest_, &mainRequest_, &secondRequest_}) getter->Destroy();
}

CRemotePlayback::State CRemotePlayback::GetState() const {
    if (failed_) return State::Failed;
    if (!indexKnown_) return State::FetchingIndex;
    return mainRequest_.IsBusy() || secondRequest_.IsBusy() ? State::MediaUnderWay
                                                            : State::MediaComplete;
}

int CRemotePlayback::DownloadPercent() const {
    if (failed_) return failedPercent;
    if (!indexKnown_) return 0;
    if (!IsOutstanding()) return 100;
    if (total_ < 2) return mainRequest_.IsBusy() ? std::min(mainRequest_.GetPercent(), 99) : 99;
    const int percent = 100 - static_cast<int>(mediaQueue_.size() * 100 / total_);
    return percent < 100 ? percent : mediaQueue_.empty() ? 99 : 98;
}

std::vector<std::string> CRemotePlayback::MediaNames() const {
    std::vector<std::string> names;
    std::set<std::string> known;
    const auto add = [&](const std::string& name) {
        if (!name.empty() && known.insert(name).second) names.push_back(name);
    };
    for (const auto& part : index_.MediaFiles()) add(part.file);
    add(index_.Header().subFlv);
    return names;
}

std::string CRemotePlayback::PathOf(const std::string& name) const {
    return recordFile(job_.folder, downloadedName(name));
}

bool CRemotePlayback::IsOutstanding() const {
    return !mediaQueue_.empty() || !pageList_.empty() || pageRequest_.IsBusy() ||
           mainRequest_.IsBusy() || secondRequest_.IsBusy() || chat_.IsBusy();
}
