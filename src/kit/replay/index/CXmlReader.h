#pragma once

#include <ctime>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "kit/replay/index/DataItem.h"

struct Attributes;

/// Where a key frame lies in a media file.
struct VideoKey {
    uint32_t timestamp = 0;
    uint32_t position = 0;
    uint8_t isConfig = 0; // 2 when the index doesn't say
};

/// One of the media files of a record.
struct CSubRecord {
    uint32_t start = 0;
    uint32_t stop = 0;
    std::string file;
    bool hasVideo = false;
    std::vector<VideoKey> keys{};
};

struct ScreenRange {
    uint32_t start = 0;
    uint32_t end = 0;
    uint32_t width = 0;
    uint32_t height = 0;
};

struct DocumentRecord {
    uint32_t id = 0;
    std::string name;
    uint16_t type = 0;
    std::map<uint32_t, const DataItem*> pages{}; // by id: where each is shown first
};

struct RecordHeader {
    std::optional<std::string> normal; // the index to read instead: this one holds nothing else
    uint32_t duration = 0;
    bool noVideo = true;
    std::time_t startTime = 0;
    std::time_t endTime = 0;
    uint32_t videoWidth = 0;
    uint32_t videoHeight = 0;
    uint8_t version = 0;
    int audioCodec = 2;
    std::string flv;
    uint32_t flvStart = 0;
    std::string subFlv; // sound that is kept apart
    uint32_t subFlvStart = 0;
    std::string hls;
    std::string hlsAudioOnly;
    bool continues = true;
    std::string annoFile; // both are emptied once the file is read
    std::string chatFile;
    bool namesChatFile = false;
    std::vector<std::string> sideFiles; // with annotations or chats, read or not

    /// Version 3 has a block of its own behind the header of each media file.
    bool HasPlainFlv() const { return version != 3; }
};

/// The index of a record: its media files, and all that happened in the class on one time line.
/// Items stay where they are until the reader is cleared.
class CXmlReader {
public:
    /// With `pageContent` pages are the documents' own files, otherwise pictures of them. Without
    /// `chatFromHeader` the chat is what "chat.xml" beside the index holds.
    int Init(const std::string& path, bool withVotes, bool pageContent, bool chatFromHeader);
    void Clear();

    /// Reads the file when it is the one with the annotations or the chat, and says whether it did.
    bool NotifyFileDownload(const std::string& path);
    bool IsSideFile(const std::string& path) const;
    /// Whether the file is plain text: the words of a page, or what was said in the class.
    bool IsText(const std::string& name) const { return texts_.contains(name); }

    /// Of a local date and time; 0 for an empty text.
    static std::time_t GetTime(const std::string& text);

    const RecordHeader& Header() const { return header_; }
    uint32_t GetDuration() const { return header_.duration; }
    const std::vector<VideoKey>& VideoKeys() const { return keys_; }
    const std::vector<CSubRecord>& SubRecords() const { return subRecords_; }
    /// The sub-records or, of a record in one file, that file.
    std::vector<CSubRecord> MediaFiles() const;

    /// Says of the file of a page that it can't be had.
    using IsLost = std::function<bool(const std::string&)>;

    /// Null when none is left. Of the pages of one moment, only the last is ever seen: the others
    /// are passed over, here as in what is fetched ahead, unless its file is lost.
    const DataItem* GetNextDataItem(const IsLost& isLost = {});
    /// Gives the items from that time on again.
    void GoBackTo(uint32_t time) { cursor_ = FirstKeyOf(time); }
    /// When the first page behind that time is shown.
    std::optional<uint32_t> GetNextPageTime(uint32_t time) const;
    /// When something is seen or heard of the class, from that time on and before `until`, or else
    /// that. What students write is neither.
    uint32_t GetNextEventTime(uint32_t time, uint32_t until) const;
    /// Goes to what has to be delivered again to show the class at that time. When that is a page,
    /// gives the document that was opened last.
    const DataItem* SetDataItemTimeStamp(uint32_t time);

    void GetFilesInRange(std::vector<std::string>& names, uint32_t from, uint32_t to) const;
    void GetAllFiles(std::vector<std::string>& names) const;
    std::string GetDocumentXml(bool withHeader) const;
    std::vector<DocumentRecord> BuildDocuments() const;

    /// The page that is shown at the time and those behind it; at 0, all.
    std::vector<const DataItem*> GetPageList(uint32_t time) const;
    std::vector<const DataItem*> GetPageAndAnnotations(uint32_t time) const;
    std::optional<std::string> GetPageContent(uint32_t time) const;

    const ScreenRange* IsScreenTime(uint32_t time) const;
    bool HasVideo() const { return !screens_.empty() || !header_.noVideo; }
    bool HasVideoAt(uint32_t time) const;

private:
    // By start, and then in the order in which they came.
    using TimeLine = std::map<uint64_t, DataItem>;
    static constexpr uint64_t FirstKeyOf(uint32_t start) { return uint64_t{start} << 32; }
    static constexpr uint64_t LastKeyOf(uint32_t start) { return FirstKeyOf(start) + UINT32_MAX; }

    int ParseHeader(std::string_view text, bool chatFromHeader);
    int ParseModules(std::string_view text);
    int ParseModule(const std::string& name, std::string_view content);
    void ParseDocument(std::string_view element);
    void ParseAnimation(std::string_view element);
    void ParseScreen(Attributes screen);
    void ParsePhoto(Attributes photo);
    void ParseVideoParams(std::string_view content);
    void ParseSubRecord(std::string_view element);
    void ParseBrowser(std::string_view element);
    int ParseCommModule(const std::string& name, std::string_view content);
    void ParseAnnotationCommand(std::string_view command, uint32_t time);
    void ClosePendingAnnotation(uint32_t time);
    bool LoadSideFile(const std::string& path, const std::string& module);
    const DataItem* Add(DataItem item);
    TimeLine::const_iterator FindPage(uint32_t time) const;
    TimeLine::const_iterator PageThatStays(TimeLine::const_iterator page,
                                           const IsLost& isLost) const;

    bool withVotes_ = false;
    bool pageContent_ = false;
    RecordHeader header_;
    std::string headerText_;
    std::string documentText_;

    TimeLine items_;
    std::vector<VideoKey> keys_;
    std::vector<CSubRecord> subRecords_;
    std::vector<ScreenRange> screens_;
    std::vector<const DataItem*> photos_;
    std::vector<const DataItem*> videoParams_;
    std::set<std::string> texts_;
    std::map<std::pair<uint32_t, uint32_t>, std::string> animations_; // by document and page
    std::string pendingAnnotation_; // a stroke that was begun and not ended
    uint32_t lastMadeId_ = 0;

    uint64_t cursor_ = 0; // the next item is the first with such a key or a higher one
    const DataItem* pendingVideoParam_ = nullptr;
    const DataItem* pendingPhoto_ = nullptr;
};
