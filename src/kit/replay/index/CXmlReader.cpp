/*
 * Loads the index of a record into memory: the attributes of its conf element, then the modules
 * behind it, then the annotation and chat files beside it. ParseHeader has to run first, as
 * ParseModules starts where headerText_ ends and the side files are named in the header. What
 * happens in the class goes through Add into one map ordered by time, and other members keep
 * pointers to its items. Side files that aren't there yet can be handed in later through
 * NotifyFileDownload.
 */
#include "kit/replay/index/CXmlReader.h"

#include <algorithm>
#include <cstdio>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/files/Paths.h"
#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordPaths.h"
#include "kit/replay/index/XmlScan.h"

namespace {

constexpr auto none = std::string_view::npos;

// An empty name matches nothing, so a side file whose name was emptied after reading no longer
// matches by it.
bool names(const std::string& path, const std::string& file) {
    return !file.empty() && nameOf(path) == nameOf(file);
}

} // namespace

int CXmlReader::Init(const std::string& path, bool withVotes, bool pageContent,
                     bool chatFromHeader) {
    if (path.empty()) return assertFailed("filename.length() > 0", RESULT_NOT_INITIALIZED);
    // Clear resets the two flags as well, so they are set after it.
    Clear();
    withVotes_ = withVotes;
    pageContent_ = pageContent;

    const auto text = readWholeFile(path);
    if (!text || text->empty()) {
        logWarn("CXmlReader::Init, ", text ? "file length is 0" : "can't open the file",
                ", filename=", path);
        return RESULT_INVALID_ARGUMENT;
    }
    if (const int result = ParseHeader(*text, chatFromHeader); result != RESULT_OK) return result;
    if (header_.normal) return RESULT_OK;
    if (const int result = ParseModules(*text); result != RESULT_OK) return result;

    const std::string folder = folderOf(path);
    if (folder.empty()) return RESULT_OK;
    NotifyFileDownload(recordFile(folder, header_.annoFile));
    NotifyFileDownload(recordFile(folder, header_.chatFile));
    // IsSideFile knows chat.xml without this name, so a later download of it is still taken.
    if (!chatFromHeader) header_.chatFile.clear();
    return RESULT_OK;
}

void CXmlReader::Clear() {
    logInfo("CXmlReader::Clear");
    *this = {};
}

int CXmlReader::ParseHeader(std::string_view text, bool chatFromHeader) {
    const size_t start = text.find("<conf");
    const size_t end = text.find('>', start);
    // Without a conf element start is npos, and the search from there gives npos too, so one test
    // covers both.
    if (end == none) {
        logInfo("CXmlReader::ParseHeader, can't find header");
        return RESULT_NOT_FOUND;
    }
    headerText_ = text.substr(0, end + 1);
    const Attributes conf{text.substr(start, end + 1 - start)};
    if (conf.Has("normal")) {
        header_.normal = conf.Text("normal");
        return RESULT_OK;
    }
    if (!conf.Has("duration")) return RESULT_NOT_FOUND;

    const double seconds = static_cast<float>(decimalOf(conf.Value("duration")));
    header_.duration = wholeMilliseconds(seconds * 1000 + 0.5);
    header_.noVideo = conf.Value("novideo") == "true";
    if (conf.Has("starttime")) {
        header_.startTime = GetTime(conf.Text("starttime"));
        // Without an end time, the whole seconds of the duration are added: 90500 ms add 90.
        header_.endTime = conf.Has("endtime") ? GetTime(conf.Text("endtime"))
                                              : header_.startTime + header_.duration / 1000;
    }
    header_.videoHeight = conf.Integer("videoheight");
    header_.videoWidth = conf.Integer("videowidth");
    header_.version = static_cast<uint8_t>(conf.Integer("ver"));
    if (header_.version != 2 && header_.version != 5) header_.flv = conf.Text("flv");
    // Version 0 can't do without the name of its media file, and only there is the start of that
    // file read.
    if (header_.version == 0) {
        if (header_.flv.empty()) return assertFailed("!m_flvfilename.empty()", RESULT_FAILURE);
        header_.flvStart = conf.MediaTime("flvstarttimestamp");
    }
    header_.audioCodec = static_cast<int>(conf.Integer("audiocodec", 2));
    if (!conf.Value("livetextfile").empty()) texts_.insert(conf.Text("livetextfile"));
    header_.annoFile = conf.Text("annofile");
    header_.chatFile = chatFromHeader ? conf.Text("chatfile") : "chat.xml";
    header_.namesChatFile = chatFromHeader && !header_.chatFile.empty();
    header_.sideFiles = {header_.annoFile, header_.chatFile, "chat.xml"};
    header_.hls = conf.Text("hls");
    header_.hlsAudioOnly = conf.Text("hlsaudioonly");
    header_.continues = conf.Value("continue") != "false";
    header_.subFlv = conf.Text("subflv");
    header_.subFlvStart = conf.MediaTime("subflvstarttimestamp");
    return RESULT_OK;
}

int CXmlReader::ParseModules(std::string_view text) {
    constexpr std::string_view closing = "</module>";
    size_t position = headerText_.size();
    for (size_t start; (start = text.find("<module", position)) != none;) {
        const size_t tagEnd = text.find('>', start);
        if (tagEnd == none) break;
        const Attributes tag{text.substr(start, tagEnd - start)};
        if (!tag.Has("name")) {
            logInfo("CXmlReader::ParseModule, can't find module name");
            return RESULT_NOT_FOUND;
        }
        // The tag was taken without its closing bracket, so a module without content ends in a
        // slash here.
        if (tag.tag.ends_with('/')) {
            position = tagEnd;
            continue;
        }
        const std::string name = tag.Text("name");
        // An index may be cut off, and plays up to there.
        const size_t end = std::min(findMarkup(text, closing, tagEnd), text.size());
        // When the closing tag is missing in a text of 1000 characters, end is 1000 and this gives
        // 1000 instead of 1009, so the search ends and substr stays in range.
        position = std::min(end + closing.size(), text.size());
        if (name == "document") documentText_ = text.substr(start, position - start);
        // A failure ends the loading, but items that were added before it stay.
        const int result = ParseModule(name, text.substr(tagEnd + 1, end - tagEnd - 1));
        if (result == RESULT_OK) continue;
        logWarn("CXmlReader::ParseModule, modulename=", name, ", rv=", result);
        return result;
    }
    return RESULT_OK;
}

bool CXmlReader::IsSideFile(const std::string& path) const {
    return names(path, header_.annoFile) || names(path, header_.chatFile) ||
           names(path, "chat.xml");
}

bool CXmlReader::NotifyFileDownload(const std::string& path) {
    if (!IsSideFile(path)) return false;
    const bool annotations = names(path, header_.annoFile);
    // The name is emptied only after a successful read, so a failed one can be tried again.
    if (!LoadSideFile(path, annotations ? "annotation" : "chat")) return false;
    logInfo("CXmlReader::NotifyFileDownload, download ", annotations ? "anno" : "chat", " file");
    (annotations ? header_.annoFile : header_.chatFile).clear();
    return true;
}

/// What stands before a fault in the file is kept: a class is still worth watching without the
/// rest.
bool CXmlReader::LoadSideFile(const std::string& path, const std::string& module) {
    const auto text = readWholeFile(path);
    if (!text || text->empty()) return false;
    if (const int result = ParseCommModule(module, *text); result != RESULT_OK)
        logWarn("CXmlReader::NotifyFileDownload, file=", path, ", rv=", result);
    // A stroke left open at the end of this file mustn't go on with pieces from another.
    pendingAnnotation_.clear();
    return true;
}

std::time_t CXmlReader::GetTime(const std::string& text) {
    if (text.empty()) return 0;
    std::tm time{};
    std::sscanf(text.c_str(), "%04d-%02d-%02d %02d:%02d:%02d", &time.tm_year, &time.tm_mon,
                &time.tm_mday, &time.tm_hour, &time.tm_min, &time.tm_sec);
    // The tm structure counts years from 1900 and months from 0: year 2024 becomes 124 and month 3
    // becomes 2.
    time.tm_year -= 1900;
    time.tm_mon -= 1;
    const std::time_t value = std::mktime(&time);
    logInfo("CXmlReader::GetTime,strTime=", text, ",HOUR=", time.tm_hour, ",value=", value);
    return value;
}

std::vector<CSubRecord> CXmlReader::MediaFiles() const {
    if (!subRecords_.empty() || header_.flv.empty()) return subRecords_;
    return {{header_.flvStart, header_.duration, header_.flv, !header_.noVideo}};
}

const DataItem* CXmlReader::Add(DataItem item) {
    item.end = std::max(item.end, item.start);
    // The count of items is the low half of the key. It grows with each call, so items of one
    // start keep their order and none replaces another: the thirteenth item, starting at 5, gets 5
    // * 2^32 + 12. The key is made before the item is moved away.
    const uint64_t key = FirstKeyOf(item.start) + items_.size();
    return &items_.emplace(key, std::move(item)).first->second;
}
