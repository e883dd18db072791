#pragma once

#include "kit/base/core/TimeValue.h"
#include "kit/replay/download/CRemotePlayback.h"
#include "kit/replay/local/CLocalPlayback.h"
#include "kit/replay/reader/CRecordReader.h"

/// Plays a record on disk, or one that it first brings there.
class CDFlvReaderImp final : public CRecordReader {
public:
    struct Request {
        std::string file;      // the index, as a path or an address
        std::string baseUrl{}; // where the records on this machine are served
        bool vod = false;      // a stretch of the record with each loop, whatever the clock says
        uint32_t secondsPerLoop = 0;
        bool onlyGetData = false;
        std::string tempPath{};
        bool pageSource = true;
        std::string recordId{};
    };

    /// Null when the record can't be opened.
    static CSmartPointerT<IDFlvReader> Create(IDFlvReaderSink* sink, Request request);

    int Init(uint32_t position, bool playFlag, bool pageSource) override;
    /// Without VOD the first argument is added to every time that is handed on.
    int Start(uint32_t gatherSeconds, bool audioIsAac, bool deliverEverything) override;
    int Skip(uint32_t position, uint32_t& landing) override;
    int SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList& group) override;
    int GetNearKeyFrames(uint32_t position, uint32_t& before, uint32_t& after) override;
    int GetDocumentXml(std::string& text, bool bare) override;
    int GetPageAndAnnotations(uint32_t position, PackageList& packages) override;

private:
    CDFlvReaderImp(IDFlvReaderSink* sink, Request request)
        : CRecordReader(sink), request_(std::move(request)) {}

    int InitPrepare();
    int Open(const std::string& path);
    int RemotePlay();
    void LookAtDownload();
    void CallbackInitParameter();

    void OnTimer(CTimerWrapper* timer) override;
    void OnTick() override;
    bool Read();
    void GetPackages();
    bool IsDue(const MediaPackage& next);
    bool GetStretch(uint32_t length);
    bool HandOn(PackageList packages, bool ended);
    int MoveTo(uint32_t position, uint32_t& landing, PackageList* group);

    const Request request_;
    CLocalPlayback local_{index_};
    std::optional<int> openResult_;
    std::optional<uint32_t> initPosition_; // once Init was called

    std::unique_ptr<CRemotePlayback> remote_;
    std::string remoteIndex_;
    CTimerWrapper startTimer_;

    std::optional<MediaPackage> pending_; // read, and not yet due
    uint32_t m_dwLastTimeStamp = 0;       // of the newest media that were read
    uint32_t startOffset_ = 0;
    CTimeValueWrapper started_{};
    uint32_t gathered_ = 0; // the length of the first stretch of VOD
};
