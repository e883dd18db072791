/*
 * Downloads a record in stages that OnFile drives. Init either goes on from the notes of an
 * earlier run or fetches the index. OnIndex follows redirects, notes what is needed and hands over
 * to FetchFiles, and each arriving file is then struck off missing_. indexKnown_ decides whether
 * an arriving file is taken as the index or as part of the record, and failed_ overrides all other
 * progress. The notes in the folder follow missing_, so that a later run can resume.
 */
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

namespace {

constexpr auto listFile = ".downloadinfo.lst";
constexpr auto totalFile = ".downloadnu.max";
constexpr auto redirectFile = ".download.path";
constexpr size_t longestName = 0x7FFE;
constexpr int mostRedirects = 5;

// With a proxy set, the scheme is cut off and host and folder are put behind the proxy's address.
// A URL without a scheme bypasses the proxy.
std::string baseUrlOf(const std::string& url) {
    const std::string proxy = SetupConfigGet("general", "ProxyURL");
    const size_t scheme = url.find("://");
    if (proxy.empty() || scheme == std::string::npos) return folderOf(url);
    return withSlash(proxy) + folderOf(url.substr(scheme + 3));
}

// The bytes keep the machine's own order, and the type of the argument decides how many there are.
// Reader and writer must therefore agree on that type.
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

/// False for the picture that some servers on the way send for every file.
bool beginsAsMedia(const std::string& path, bool plain) {
    CFlvReader reader;
    FlvHeader header;
    std::optional<CVMFlvTag> tag;
    return reader.Open(path, plain, true) == RESULT_OK && reader.ReadHeader(header) == RESULT_OK &&
           (reader.IsEof() || reader.GetNextTag(tag) == RESULT_OK);
}

} // namespace

CRemotePlayback::~CRemotePlayback() {
    // Before the index is known, missing_ may be empty or belong to the old index, and saving it
    // would spoil the notes.
    if (indexKnown_) SaveDownloadInfo();
}

void CRemotePlayback::Init(Job job) {
    job_ = std::move(job);
    job_.folder = withSlash(job_.folder);
    baseUrl_ = baseUrlOf(job_.url);
    logInfo("CRemotePlayback::Init, strXMLURL=", loggableUrl(job_.url),
            ",strSavePath=", job_.folder, ",bGetIndex=", job_.resume);
    if (job_.resume && RebuildDownloadInfo()) return FetchFiles();
    // Notes of an older run must not be mistaken for those of the index that is fetched now.
    RemoveDownloadInfo();
    FetchIndex(job_.url);
}

int CRemotePlayback::ReadIndex() {
    return index_.Init(job_.indexFile, false, job_.pageSource, !job_.recordId.empty());
}

void CRemotePlayback::FetchIndex(const std::string& url) {
    // Every index of a chain of redirects is saved to the same path, so the one before is
    // forgotten first.
    loader_.Forget(job_.indexFile);
    loader_.Want({{url, job_.indexFile}});
}

void CRemotePlayback::OnIndex() {
    const bool read = ReadIndex() == RESULT_OK;
    const auto& other = index_.Header().normal;
    // An index either points to another one or must name media. Five redirects are followed and
    // the sixth fails, which also ends a circle.
    const bool usable = other ? ++redirects_ <= mostRedirects : !index_.MediaFiles().empty();
    if (!read || !usable) {
        // An index left behind would make the next run try to resume from it.
        std::remove(job_.indexFile.c_str());
        return Fail("analyze xml file wrong");
    }
    if (other) {
        // Redirects are relative to the index that names them: a/x.xml and then b/y.xml lead to
        // the folder a/b/.
        redirectFolder_ += folderOf(*other);
        return FetchIndex(baseUrl_ + redirectFolder_ + nameOf(*other));
    }

    missing_ = MediaNames();
    // Counted before the other files are added, because the percentage is based on media files
    // alone.
    total_ = missing_.size();
    index_.GetAllFiles(missing_);
    // The list of missing files is written last, and before any of them is fetched: where it
    // exists, the other notes are whole.
    const bool noted =
        (redirectFolder_.empty() || writeWholeFile(job_.folder + redirectFile, redirectFolder_)) &&
        writeWholeFile(job_.folder + totalFile, hostBytes(total_)) && SaveDownloadInfo();
    if (noted) FetchFiles();
    else Fail("can't write the download file list");
}

/// False when what an earlier run has left is not enough to go on from.
bool CRemotePlayback::RebuildDownloadInfo() {
    // An index that only redirects doesn't describe the record, so it must be fetched again from
    // the start.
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
    // Without a list, either the earlier run finished or it never got to writing one. Only if all
    // these files exist with content is the record taken as complete, and missing_ then stays
    // empty.
    index_.GetFilesInRange(needed, 0, UINT32_MAX);
    return total_ > 0 && std::ranges::all_of(needed, [this](const std::string& name) {
               return fileSize(PathOf(name)) > 0;
           });
}

bool CRemotePlayback::SaveDownloadInfo() const {
    // Nothing missing means no notes. A later run then finds no list and checks the files
    // themselves.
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
    // Must happen once per Init, which sets baseUrl_ anew. A second time would add the redirect
    // folder twice.
    baseUrl_ += redirectFolder_;
    // A name without a path in the folder can't be saved, and keeping it would hold the progress
    // below 100 for good.
    std::erase_if(missing_, [this](const std::string& name) { return PathOf(name).empty(); });
    WantMissing();
    // A chat file named by the index comes with the other files. The history is fetched here only
    // if the index names none and no earlier run has saved it.
    if (!index_.Header().namesChatFile && fileSize(job_.folder + "chat.xml") == 0)
        FetchChatHistory();
}

void CRemotePlayback::WantMissing() {
    std::vector<RemoteFile> files;
    for (const auto& name : missing_)
        files.push_back({baseUrl_ + name, PathOf(name), index_.IsText(name)});
    loader_.Want(std::move(files));
}

/// The record was published anew since an earlier run, so its old files don't fit the new ones.
void CRemotePlayback::StartOver() {
    logInfo("CRemotePlayback::StartOver, the record has changed");
    startedOver_ = true;
    loader_.Want({}); // or the file that is on its way would be written once more
    chat_ = {};
    auto names = MediaNames();
    index_.GetAllFiles(names);
    std::ranges::copy(index_.Header().sideFiles, std::back_inserter(names));
    // Pages and side files are forgotten along with the media, since any of them may have changed.
    for (const auto& name : names) loader_.Forget(PathOf(name));
    redirectFolder_.clear();
    // With indexKnown_ false, the next file to arrive is taken as the index. With resume false,
    // Init doesn't read the old one again.
    indexKnown_ = job_.resume = false;
    // Passes a copy, because Init moves its argument into job_ itself.
    Init(Job(job_));
}

void CRemotePlayback::FetchChatHistory() {
    if (!job_.recordId.empty())
        chat_.Init(job_.recordId, job_.folder + "chat.xml", index_.Header(), this);
}

// The index and the media files are essential, so losing one fails the download. Any other file
// that can't be had is struck off, and the rest goes on.
void CRemotePlayback::OnFile(Fetched what, const std::string& path, Loader&) {
    const bool isHere = what == Fetched::Whole;
    if (what == Fetched::NoRoom) return Fail("can't save a file");
    if (what == Fetched::Changed) {
        // Starts over once at most. A second change is ignored, so a record that keeps changing
        // can't cause an endless loop.
        if (indexKnown_ && !startedOver_) StartOver();
        return;
    }
    if (what == Fetched::Unfit) return;
    if (!indexKnown_ && !isHere) return Fail("can't get xml file");
    if (!indexKnown_) return OnIndex();

    const bool isMedia = std::ranges::count(MediaNames(), path, [this](const std::string& name) {
                             return PathOf(name);
                         }) > 0;
    if (isMedia && !isHere) return Fail("can't get flv file");
    if (isMedia && !beginsAsMedia(path, index_.Header().HasPlainFlv())) {
        std::remove(path.c_str()); // or the next run would go on behind it
        return Fail("something else came in place of a file");
    }
    // Compares paths, not names, so every name that is saved to this file is struck off.
    std::erase_if(missing_, [&](const std::string& name) { return PathOf(name) == path; });
    // The list is rewritten after each media file, but for the others only when nothing is
    // missing. After a crash some of those may be fetched again.
    if (isMedia || missing_.empty()) SaveDownloadInfo();
    if (isHere) return;
    removeFetched(path);
    // When the chat file named by the index can't be had, the history is requested in its place.
    if (path == PathOf(index_.Header().chatFile)) FetchChatHistory();
    // Gives the loader the list without the file that was given up.
    WantMissing();
}

void CRemotePlayback::Fail(std::string_view why) {
    logWarn("CRemotePlayback, ", why);
    // Nothing sets this back, so another attempt needs a new object.
    failed_ = true;
    loader_.Want({});
}

size_t CRemotePlayback::MissingMedia() const {
    return std::ranges::count_if(MediaNames(), [this](const std::string& name) {
        return std::ranges::count(missing_, name) > 0;
    });
}

CRemotePlayback::State CRemotePlayback::GetState() const {
    if (failed_) return State::Failed;
    if (!indexKnown_) return State::FetchingIndex;
    return MissingMedia() > 0 ? State::MediaUnderWay : State::MediaComplete;
}

int CRemotePlayback::DownloadPercent() const {
    if (failed_) return failedPercent;
    if (!indexKnown_) return 0;
    if (missing_.empty() && !chat_.IsBusy()) return 100;
    const size_t left = MissingMedia();
    // Only pages or the chat are left.
    if (left == 0) return 99;
    // A single media file is measured by its own bytes, held at 99 until it is struck off.
    if (total_ < 2) return std::min(percentOfFile(PathOf(MediaNames().front())), 99);
    // With 4 files, all missing gives 100 - 3 * 100 / 4 = 25, and two missing gives 75. With 200
    // files and two missing the division yields 0, so 100 is lowered to 98, and for the last file
    // to 99.
    const int percent = 100 - static_cast<int>((left - 1) * 100 / total_); // one is on its way
    return percent < 100 ? percent : left > 1 ? 98 : 99;
}

// Several parts may share one file. It is listed once, at its first place, so that the counts are
// of files and not of parts.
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
