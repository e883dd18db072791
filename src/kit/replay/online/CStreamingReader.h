#pragma once

#include <set>

#include "kit/replay/net/CVodChat.h"
#include "kit/replay/net/Loader.h"
#include "kit/replay/reader/CRecordReader.h"
#include "kit/replay/reader/FrameGroup.h"

struct OnlineRecord {
    std::string url; // of its index
    std::string cacheFolder;
    std::string recordId; // empty when no chat is wanted
};

/// What the readers of records on the service share: they bring the media into the cache and,
/// beside them, pages, annotations and chat, and hand each item out when its time and its file have
/// come.
class CStreamingReader : public CRecordReader, private ILoaderSink, private IVodChatGetSink {
public:
    int Init(uint32_t position, bool playFlag, bool pageSource) override;
    int Pause(bool pause) override;
    int Stop() override;
    void HoldLoading(bool hold) override;

protected:
    CStreamingReader(IDFlvReaderSink* sink, OnlineRecord record);

    /// A file has come that opening the record needs. Its failures are reported.
    virtual int OnOpeningFile(const std::string& path) = 0;
    /// A media file is here, or not to be had.
    virtual void OnMediaFile(const std::string&) {}
    virtual size_t FirstNeeded() const { return m_dwCurIndex; }

    virtual void AddVideo(size_t segment, FrameGroup& group) = 0;
    /// What leads to the picture of the time, when that has been passed from the given segment on.
    PackageList TakeFrames(FrameGroup& passed, size_t segment, uint32_t time);

    void FetchIndex(const std::string& url);
    int ReadIndex();
    /// For a record without a chat file.
    void FetchChatHistory();
    /// A file whose name can't be one counts as here, and is passed when its turn comes.
    bool IsHere(size_t segment) const {
        return media_.IsSettled(CacheFile(segments_[segment].file));
    }
    /// Brings the next media file that is needed.
    void FetchMedia();

    /// Appends the items up to the position, or to where the clock is, that are ready.
    void AppendDueItems(PackageList& packages);
    /// Whether the next media have come. The items before them come first, each in its time; they
    /// are looked for only where the clock has to go on, not with each package.
    bool IsDue(uint32_t mediaTime, PackageList& packages) {
        return (clock_.HasReached(mediaTime) || HaveItemsCome(mediaTime, packages)) &&
               clock_.IsDue(mediaTime);
    }
    /// Whether nothing is left behind the last media. What was written after the class is no part
    /// of it.
    bool IsAllOver(PackageList& packages) {
        return !HasMedia() || HaveItemsCome(index_.GetDuration(), packages);
    }
    void MoveItemsTo(uint32_t time);
    /// Behind the last media. Without any of them the record hasn't ended, but can't be played.
    void ReportMediaEnd();
    bool HasMedia() const;

    std::string CacheFile(const std::string& name) const;

    const OnlineRecord record_;
    std::string baseUrl_;
    std::string mediaFolder_; // below baseUrl_
    const std::string indexFile_;
    bool pagesInMemory_ = true;
    bool showsMissingPages_ = true;
    std::vector<CSubRecord> segments_;
    size_t segmentsAhead_ = 0xffff; // how many are loaded ahead; the default is all
    size_t m_dwCurIndex = 0;        // of the segment that plays, or is taken next
    uint32_t position_ = 0;         // of the newest media that were handed out, or of the seek
    Loader media_{*this};           // for the media and what opening needs

private:
    void OnFile(Fetched what, const std::string& path, Loader& loader) override;
    void OnChatGetEnd(const std::string& path) override;
    void Open(const std::string& path);
    bool HaveItemsCome(uint32_t until, PackageList& packages);
    void FetchFiles();
    void LoadSideFile(const std::string& path);
    void FindItemsAgain() { pendingItem_ = index_.SetDataItemTimeStamp(position_); }
    bool HasCome(uint32_t time) const { return time <= position_ || clock_.HasReached(time); }
    bool AppendItem(const DataItem& item, PackageList& packages);
    bool IsOver(const DataItem& page) const; // the next one's time has come
    bool IsLost(const std::string& name) const;

    Loader files_{*this}; // for pages, annotations and chat
    bool pageSource_ = false;
    uint32_t mediaEnd_ = 0;
    CVodChat chat_;
    const DataItem* pendingItem_ = nullptr;
    std::set<const DataItem*> told_;    // handed out since the last seek
    std::optional<uint32_t> pageShown_; // when the newest page that is here came
};
