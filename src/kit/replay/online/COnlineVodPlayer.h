#pragma once

#include <memory>

#include "kit/replay/flv/FlvPackageMaker.h"
#include "kit/replay/net/CHttpSimpleGet.h"
#include "kit/replay/online/CStreamingReader.h"
#include "kit/replay/reader/FrameGroup.h"

/// Plays the FLV files of a record while it downloads them, one after the other.
class COnlineVodPlayer final : public CStreamingReader, private IHttpSimpleGetSink {
public:
    /// With `indexSaved` the index is in the cache already; otherwise the cache is emptied. Null
    /// when the index can't be asked for.
    static CSmartPointerT<IDFlvReader> Create(IDFlvReaderSink* sink, OnlineRecord record,
                                              bool pageSource, bool indexSaved);

    int Init(uint32_t position, bool playFlag, bool pageSource) override;
    int Start(uint32_t gatherSeconds, bool audioIsAac, bool deliverEverything) override;
    int Skip(uint32_t position, uint32_t& landing) override;
    /// The frames up to the position go to the sink, as soon as they are there.
    int SkipByGetGroupVideo(uint32_t position, uint32_t& landing, PackageList&) override {
        return Skip(position, landing);
    }

private:
    using CStreamingReader::CStreamingReader;

    void GetXML();
    int FollowRedirect();
    void IndexEnded(int result);
    void Report();

    void OnInit(int result, CHttpSimpleGet& getter) override;
    void OnEnd(int result, CHttpSimpleGet& getter) override;
    bool FetchFile(const std::string& name) override;
    void FetchMedia() override { DownloadBehind(current_); }
    void DropRequests() override;
    bool IsHere(size_t segment) const;
    void Download(size_t segment);
    void DownloadBehind(size_t segment);

    void OnTimer(CTimerWrapper* timer) override;
    void OnTick() override;
    void Play(size_t segment);
    void OpenSegment();
    bool ReadPackage();
    bool SeekAV(PackageList& packages);

    bool pageSource_ = false;
    int redirects_ = 0;
    std::optional<int> indexResult_;
    bool initCalled_ = false;

    std::vector<CSubRecord> segments_;
    std::set<size_t> downloaded_; // or not to be had
    size_t m_nIndex = 0;          // the segment of the main request
    CHttpSimpleGet mainRequest_;
    CHttpSimpleGet pageRequest_;

    size_t current_ = 0;
    std::unique_ptr<CFlvReader> m_reader; // none while the current segment is waited for
    FlvPackageMaker maker_;
    std::optional<MediaPackage> pending_; // read, and not yet due
    std::optional<uint32_t> seekTarget_;
    FrameGroup passed_;
    CTimerWrapper openTimer_;
    CTimerWrapper endTimer_;
};
