#pragma once

#include <functional>

#include "kit/base/http/IHttpGetFile.h"
#include "kit/base/thread/CTimerWrapper.h"

/// Fetches an address into memory, every second anew until that works or this is deleted.
class CHttpDownload final : private IHttpGetFileSink, private CTimerWrapperSink {
public:
    /// The callback may delete this.
    CHttpDownload(std::string url, std::function<void(CDataPackage body)> done);
    ~CHttpDownload() override;

    /// Holds from the next attempt on.
    void SetUrl(std::string url) { url_ = std::move(url); }

private:
    void Start();
    void OnDownloadResult(int result, IHttpGetFile* getter) override;
    void OnTimer(CTimerWrapper*) override { Start(); }

    std::string url_;
    std::function<void(CDataPackage body)> done_;
    CSmartPointerT<IHttpGetFile> getter_;
    CTimerWrapper retry_;
};
