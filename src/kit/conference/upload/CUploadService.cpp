/*
 * Works through a queue of files with one upload at a time. Upload only queues; the timer then
 * takes the front file, either straight to the server or after an HTTP request for a node, and the
 * CUploadFile in current_ reports back to OnUploadStatus. A file stays at the front while its node
 * is asked for and leaves the queue when it starts or is dropped. Code that clears current_ or
 * nodeRequest_ while files wait must set the timer again, or the queue stands still.
 */
#include "kit/conference/upload/CUploadService.h"

#include <algorithm>

#include "kit/base/files/Paths.h"
#include "kit/base/http/CNetHttpRequest.h"

namespace {

constexpr auto none = std::string::npos;

std::string nodePickUrl(const std::string& server) {
    CHttpUrl url;
    // Only a bare host gets the query; a server with a path of its own is asked as it stands.
    if (!url.Initialize(server) || url.GetPath().size() > 1) return server;
    return withSlash(server) + "nodes/pick?role=ul";
}

/// The value of "upload_url", without quotes, blanks and the escapes of slashes.
std::string addressIn(const std::string& json) {
    // Without the key, each search starts at npos and fails as well, so the result is empty.
    const size_t colon = json.find(':', json.find("\"upload_url\""));
    const size_t end = json.find('}', colon);
    const size_t start = json.find_first_not_of(": \t\r\n\"'", colon);
    if (end == none || start >= end) return {};
    std::string address = json.substr(start, json.find_first_of("\"', \t\r\n}", start) - start);
    std::erase(address, '\\');
    return address;
}

} // namespace

CUploadService::CUploadService(IUploadServiceSink* sink, UploadIdentity identity,
                               std::string server)
    : sink_(sink),
      identity_(std::move(identity)),
      server_(std::move(server)),
      nodeMode_(server_.find("http://") != none) {
    if (nodeMode_) server_ = nodePickUrl(server_);
    logInfo("CUploadService::CUploadService,strAlbAddress=", loggableUrl(identity_.albAddress),
            ",strUploadSvr=", loggableUrl(server_), " this=", this);
}

int CUploadService::Upload(const std::string& path, uint32_t uploadType, bool urgent,
                           const std::string& description) {
    logInfo("CUploadService::Upload,strFile=", path, ", nUploadType=", uploadType,
            ", bUrgent=", urgent, ", strDescription=", description, " this=", this);
    queue_.push_back({path, uploadType, urgent, description});
    StartNextSoon();
    return RESULT_OK;
}

int CUploadService::Cancel(const std::string& path) {
    // With the path both running and queued, only the running one stops. During a node request the
    // file is still in the queue, and the answer then serves the next one.
    if (current_ && current_->GetPath() == path) {
        current_ = nullptr;
        StartNextSoon();
    } else if (const auto queued = std::ranges::find(queue_, path, &UploadTask::path);
               queued != queue_.end()) {
        queue_.erase(queued);
    }
    return RESULT_OK;
}

// From a timer, so that a file that fails at once is never reported from inside another call.
void CUploadService::StartNextSoon() { startTimer_.Schedule(this, 0s, 1); }

void CUploadService::OnTimer(CTimerWrapper*) {
    if (queue_.empty() || current_ || nodeRequest_) return;
    if (nodeMode_) AskForNode();
    else StartFirst(server_);
}

void CUploadService::AskForNode() {
    nodeRequest_ = CNetHttpRequest::Create();
    if (nodeRequest_->Get(server_, this, 3) == RESULT_OK) return;
    nodeRequest_ = nullptr;
    DropFirst();
}

void CUploadService::OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) {
    const std::string json = data.FlattenPackage();
    nodeRequest_ = nullptr;
    if (queue_.empty()) return;
    // The file keeps its place and the node is asked for again, without a limit; an answer with no
    // address drops the file instead.
    if (result != RESULT_OK) return StartNextSoon();

    logInfo("CUploadService::OnRequestEnd,strJason=", json, " this=", this);
    if (const std::string address = addressIn(json); !address.empty()) return StartFirst(address);
    logWarn("CUploadService::OnRequestEnd,wrong return-", json, " this=", this);
    DropFirst();
}

void CUploadService::StartFirst(const std::string& address) {
    current_ = makeCounted<CUploadFile>(address, identity_, static_cast<IUploadServiceSink*>(this));
    if (current_->UploadFile(queue_.front()) != RESULT_OK) return DropFirst();
    queue_.pop_front();
}

void CUploadService::DropFirst() {
    // Taken out first, as the pop destroys the task.
    const std::string path = std::move(queue_.front().path);
    queue_.pop_front();
    OnUploadStatus(path, UploadStatus::Failed, 0);
}

void CUploadService::OnUploadStatus(const std::string& path, UploadStatus status,
                                    uint32_t percent) {
    if (status != UploadStatus::Running) {
        current_ = nullptr;
        StartNextSoon();
    }
    // Comes last, with the state already in order: no member may be touched after it.
    if (sink_) sink_->OnUploadStatus(path, status, percent);
}
