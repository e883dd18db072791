#pragma once

#include <deque>
#include <set>

#include "kit/replay/net/CVodChat.h"
#include "kit/replay/reader/CRecordReader.h"

struct OnlineRecord {
    std::string url; // of its index
    std::string cacheFolder;
    std::string recordId; // empty when no chat is wanted
};

/// What the readers of records on the service share: they bring pages, annotations and chat into
/// the cache, one file after the other, and hand each item out when its time and its file have
/// come.
class CStreamingReader : public CRecordReader, private IVodChatGetSink {
public:
    int Pause(bool pause) override;
    int Stop() override;
    void HoldLoading(bool hold) override;

protected:
    CStreamingReader(IDFlvReaderSink* sink, OnlineRecord record);

    /// Begins to bring a file of the record into the cache, which ends in OnFileEnd.
    virtual bool FetchFile(const std::string& name) = 0;
    void OnFileEnd(int result, int httpStatus);
    /// Goes on with the media, unless that is under way.
    virtual void FetchMedia() = 0;
    virtual void DropRequests() = 0;
    bool HoldsLoading() const { return holdsLoading_; }

    /// After a request for media. False when it has to be made again, for which FetchMedia comes.
    bool SettleMedia(int result, int httpStatus, const std::string& name) {
        return Settle(result, httpStatus, name, mediaTimer_);
    }
    bool WaitsToAskAgain() const { return mediaTimer_.IsScheduled(); }

    void OnTimer(CTimerWrapper* timer) override;

    int ReadIndex(bool pageSource);
    /// For a record without a chat file.
    void FetchChatHistory();
    void WantFilesOf(uint32_t from, uint32_t to);
    void WantFile(const std::string& name, bool first = false);

    /// Appends the items up to the position, or to where the clock is, that are ready.
    void AppendDueItems(PackageList& packages);
    void MoveItemsTo(uint32_t time);

    std::string CacheFile(const std::string& name) const;

    const OnlineRecord record_;
    std::string baseUrl_;
    const std::string indexFile_;
    bool pagesInMemory_ = true;
    bool showsMissingPages_ = true;
    uint32_t position_ = 0; // of the newest media that were handed out, or of the seek

private:
    void OnChatGetEnd(const std::string& path) override;
    bool Settle(int result, int httpStatus, const std::string& name, CTimerWrapper& again);
    void FetchFiles();
    void FetchNextFile();
    void LoadSideFile(const std::string& path);
    void FindItemsAgain() { pendingItem_ = index_.SetDataItemTimeStamp(position_); }
    bool HasCome(uint32_t time) const { return time <= position_ || clock_.HasReached(time); }
    bool AppendItem(const DataItem& item, PackageList& packages);
    bool IsOver(const DataItem& page) const; // the next one's time has come
    bool IsLost(const std::string& name) const;

    std::deque<std::string> wanted_;
    std::optional<std::string> fetching_;
    std::set<std::string> failed_;  // and to be asked for again
    std::set<std::string> settled_; // here, or not to be had
    CTimerWrapper filesTimer_;
    CTimerWrapper mediaTimer_;
    CTimeValueWrapper diskPause_ = 1s; // until the next try on a full disk
    bool holdsLoading_ = false;
    CVodChat chat_;
    const DataItem* pendingItem_ = nullptr;
    std::set<const DataItem*> told_;    // since the last seek
    std::optional<uint32_t> pageShown_; // when the newest page that is here came
};
