#pragma once

#include <memory>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/replay/interface/IDownloadService.h"

class CRemotePlayback;

/// Runs one download, tells how far it is, and gives the index its name when all is there.
class CRecordDownloadImp final : public CReferenceControlT<>,
                                 public IDownloadService,
                                 private CTimerWrapperSink {
public:
    CRecordDownloadImp(bool pageSource, bool withChat);
    ~CRecordDownloadImp() override;

    int Downlod(const std::string& url, const std::string& saveFile, const std::string& recordId,
                IDownloadSink* sink) override;
    int Stop() override;

private:
    void OnTimer(CTimerWrapper* timer) override;
    void OnDownloadProgress(int percent);
    std::string UnfinishedIndex() const { return saveFile_ + ".xml"; }

    const bool pageSource_;
    const bool withChat_;
    std::string recordId_;
    std::string saveFile_;
    IDownloadSink* sink_ = nullptr;
    bool m_bDownloading = false;
    bool started_ = false; // the sink was told so
    unsigned run_ = 0;
    std::unique_ptr<CRemotePlayback> source_; // none for a record that is complete already
    CTimerWrapper timer_;
};
