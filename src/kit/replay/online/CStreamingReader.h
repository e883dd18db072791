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

protected:
    CStreamingReader(IDFlvReaderSink* sink, OnlineRecord record);

    /// Begins to bring a file of the record into the cache, which ends in OnFileEnd.
    virtual bool FetchFile(const std::string& name) = 0;
    void OnFileEnd(bool fetched);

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
    void FetchNextFile();
    void LoadSideFile(const std::string& path);
    bool AppendItem(const DataItem& item, PackageList& packages);

    std::deque<std::string> wanted_;
    std::optional<std::string> fetching_;
    std::set<std::string> settled_; // fetched or given up
    CVodChat chat_;
    const DataItem* pendingItem_ = nullptr;
    std::set<const DataItem*> told_; // since the last seek
};
