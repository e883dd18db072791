#pragma once

#include <deque>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/replay/index/CXmlReader.h"
#include "kit/replay/net/CHttpSimpleGet.h"
#include "kit/replay/net/CVodChat.h"

/// Brings a whole record into a folder: its index, then two media files at a time, and beside them
/// the pages. What is still missing stands in files of that folder, so that another run can go on.
class CRemotePlayback final : private IHttpSimpleGetSink,
                              private IVodChatGetSink,
                              private CTimerWrapperSink {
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
    void FetchIndex(const std::string& url, bool force);
    void OnIndex();
    bool RebuildDownloadInfo();
    bool SaveDownloadInfo() const;
    void RemoveDownloadInfo() const;
    void FetchFiles();
    void StartOver();

    void OnInit(int result, CHttpSimpleGet& getter) override;
    void OnEnd(int result, CHttpSimpleGet& getter) override;
    void OnChatGetEnd(const std::string& path) override;
    void OnTimer(CTimerWrapper*) override { StartDown(); }
    void StartMedia(CHttpSimpleGet& getter);
    void StartDown();
    void FetchChatHistory();
    void Finished(const std::string& path);
    void Fail(std::string_view why);

    std::vector<std::string> MediaNames() const;
    std::string PathOf(const std::string& name) const;
    bool IsOutstanding() const;

    Job job_;
    std::string baseUrl_;
    std::string redirectFolder_;
    int redirects_ = 0;
    CXmlReader index_;
    bool indexKnown_ = false;
    bool failed_ = false;
    bool startedOver_ = false;

    std::vector<std::string> missing_; // all that isn't complete
    std::deque<std::string> mediaQueue_;
    std::deque<std::string> pageList_;
    uint32_t total_ = 0; // of the media files
    int patience_ = 0;   // with a busy server, until a file comes
    CTimerWrapper pause_;

    CHttpSimpleGet pageRequest_; // fetches the index, too
    CHttpSimpleGet mainRequest_;
    CHttpSimpleGet secondRequest_;
    CVodChat chat_;
};
