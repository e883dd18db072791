#pragma once

#include <deque>

#include "kit/base/http/IHttpRequest.h"
#include "kit/conference/upload/CUploadFile.h"

class CUploadService final : public IUploadService,
                             private IHttpRequestSink,
                             private IUploadServiceSink,
                             private CTimerWrapperSink {
public:
    /// A server with a web address is asked for an upload node before each file; any other is the
    /// node itself. The sink may delete this in any call.
    CUploadService(IUploadServiceSink* sink, UploadIdentity identity, std::string server);

    int Upload(const std::string& path, uint32_t uploadType, bool urgent,
               const std::string& description) override;
    int Cancel(const std::string& path) override;

private:
    void StartNextSoon();
    void AskForNode();
    void StartFirst(const std::string& address);
    void DropFirst();

    void OnTimer(CTimerWrapper* timer) override;
    void OnRequestEnd(int result, IHttpRequest* request, CDataPackage& data) override;
    void OnUploadStatus(const std::string& path, UploadStatus status, uint32_t percent) override;

    IUploadServiceSink* const sink_;
    const UploadIdentity identity_;
    std::string server_;
    const bool nodeMode_;
    std::deque<UploadTask> queue_;
    CSmartPointerT<IHttpRequest> nodeRequest_; // while it is unanswered
    CSmartPointerT<CUploadFile> current_;      // while it runs
    CTimerWrapper startTimer_;
};
