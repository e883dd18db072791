#include "kit/conference/cache/CHttpDownload.h"

CHttpDownload::CHttpDownload(std::string url, std::function<void(CDataPackage)> done)
    : url_(std::move(url)), done_(std::move(done)) {
    Start();
}

CHttpDownload::~CHttpDownload() {
    if (getter_) std::ignore = getter_->Stop();
}

// The getter isn't asked to retry by itself: it would stay with an address that was replaced.
void CHttpDownload::Start() {
    getter_ = CreateHttpGetFile();
    if (getter_->Download(url_, this, {}, false, false) == RESULT_OK) return;
    getter_ = nullptr;
    retry_.Schedule(this, 1s, 1);
}

void CHttpDownload::OnDownloadResult(int result, IHttpGetFile*) {
    const auto getter = std::exchange(getter_, nullptr);
    if (result != RESULT_OK) {
        retry_.Schedule(this, 1s, 1);
        return;
    }
    const CDataPackage* body = getter->GetMemoryData();
    std::exchange(done_, nullptr)(body ? body->DuplicatePackage() : CDataPackage());
}
