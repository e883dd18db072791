#pragma once

#include "kit/replay/index/CXmlReader.h"
#include "kit/replay/net/CVodChat.h"
#include "kit/replay/net/Loader.h"

/// Brings a whole record into a folder: its index, the media files, and then the pages. What is
/// still missing stands in files of that folder, so that another run can go on.
class CRemotePlayback final : private ILoaderSink, private IVodChatGetSink {
public:
    enum class State { FetchingIndex, MediaUnderWay, MediaComplete, Failed };
    static constexpr int failedPercent = 255;

    struct Job {
        std::string url; // of the index
        std::string indexFile;
        std::string folder;
        bool resume = false; // the index file may be of an earlier run
        bool pageSource = true;
        std::string recordId{}; // empty when no chat is wanted
    };

    ~CRemotePlayback() override;

    void Init(Job job);
    State GetState() const;
    /// 100 only when nothing is missing that can be had.
    int DownloadPercent() const;

private:
    int ReadIndex();
    void FetchIndex(const std::string& url);
    void OnIndex();
    bool RebuildDownloadInfo();
    bool SaveDownloadInfo() const;
    void RemoveDownloadInfo() const;
    void FetchFiles();
    void WantMissing();
    void StartOver();

    void OnFile(Fetched what, const std::string& path, Loader& loader) override;
    void OnChatGetEnd(const std::string&) override {}
    void FetchChatHistory();
    void Fail(std::string_view why);

    std::vector<std::string> MediaNames() const;
    size_t MissingMedia() const;
    std::string PathOf(const std::string& name) const;

    Job job_;
    std::string baseUrl_;
    std::string redirectFolder_;
    int redirects_ = 0;
    CXmlReader index_;
    bool indexKnown_ = false;
    bool failed_ = false;
    bool startedOver_ = false;

    std::vector<std::string> missing_; // media first
    uint32_t total_ = 0;               // of the media files
    Loader loader_{*this, 120};
    CVodChat chat_;
};
