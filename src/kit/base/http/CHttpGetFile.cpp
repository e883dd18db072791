#include "kit/base/http/CHttpGetFile.h"

#include <unistd.h>

#include <cerrno>

#include "kit/base/core/TextUtil.h"
#include "kit/base/http/CHttpFactory.h"
#include "kit/base/http/Resuming.h"

namespace {

constexpr size_t writeSize = 32768;
// How much waits in memory for a file that can't be opened at the moment.
constexpr size_t waitLimit = 1 << 20;
constexpr int64_t memoryLimit = 1 << 28;
constexpr auto silenceLimit = 60s;
constexpr int stallLimit = 10;
constexpr int setbackLimit = 10;

int64_t sizeOf(int file) { return lseek(file, 0, SEEK_END); }

} // namespace

CSmartPointerT<IHttpGetFile> CreateHttpGetFile() { return makeCounted<CHttpGetFile>(); }

CHttpGetFile::~CHttpGetFile() { DropClient(); }

int CHttpGetFile::Download(const std::string& url, IHttpGetFileSink* sink,
                           const std::string& saveFile, bool keepRetrying, bool restartOn404) {
    if (url.empty()) return assertFailed("strURL.length() > 0", RESULT_INVALID_ARGUMENT);
    Request request{url, {}, sink, saveFile, keepRetrying, restartOn404};
    if (!busy_) return Start(std::move(request));
    queue_.push_back(std::move(request));
    return RESULT_OK;
}

int CHttpGetFile::DownloadViaProxy(const std::string& url, const std::string& proxyUrl,
                                   IHttpGetFileSink* sink, const std::string& saveFile,
                                   bool keepRetrying, bool restartOn404) {
    if (url.empty() || proxyUrl.empty())
        return assertFailed("!strURL.empty() && !strProxyURL.empty()", RESULT_INVALID_ARGUMENT);
    if (busy_) return Download(proxyUrl, sink, saveFile, keepRetrying, restartOn404);
    return Start({proxyUrl, url, sink, saveFile, keepRetrying, restartOn404});
}

int CHttpGetFile::Start(Request request) {
    logInfo("CHttpGetFile::Init, strSaveFile=", request.saveFile,
            ", strURL=", loggableUrl(request.url), ",b404ForceGet=", request.restartOn404,
            ",realurl=", loggableUrl(request.alternative), " this=", this);
    request_ = std::move(request);
    onAlternative_ = haveReply_ = false;
    canContinue_ = true;
    stored_ = start_ = 0;
    end_ = -1;
    stalls_ = setbacks_ = 0;
    unwritten_.clear();
    memory_ = {};
    if (!CHttpUrl().Initialize(request_.url)) {
        logWarn("CHttpGetFile::Downlaod, wrong url, strURL=", loggableUrl(request_.url));
        return RESULT_INVALID_ARGUMENT;
    }
    if (!IsInMemory()) {
        const int file = openForAppending(request_.saveFile);
        if (file < 0) {
            logWarn("CHttpGetFile::Init, can't open, strSaveFile=", request_.saveFile);
            return RESULT_OPEN_FAILED;
        }
        stored_ = start_ = sizeOf(file);
        close(file);
        if (stored_ > 0) logInfo("CHttpGetFile::Init, have get size=", stored_, " this=", this);
    }
    const int result = Connect();
    if (result != RESULT_OK)
        logWarn("CHttpGetFile::Downlaod, can't open, strURL=", loggableUrl(request_.url));
    busy_ = result == RESULT_OK;
    return result;
}

int CHttpGetFile::Connect() {
    if (client_) return assertFailed("!m_httpclient.Get()", RESULT_NOT_INITIALIZED);
    CSmartPointerT<CHttpUrl> url;
    auto& factory = CHttpFactory::Instance();
    int result = factory.CreateHttpUrl(url, onAlternative_ ? request_.alternative : request_.url);
    if (result == RESULT_OK) result = factory.CreateHttpClient(client_, url, 0);
    if (result == RESULT_OK) result = client_->AsyncOpen(this);
    if (result != RESULT_OK) DropClient();
    return result;
}

void CHttpGetFile::OnConnect(int result, IHttpClient*) {
    logInfo("CHttpGetFile::OnConnect, inResult=", result, ", m_dwRecved=", stored_, " this=", this);
    if (result == RESULT_OK) return SendRequest();

    DropClient();
    logWarn("CHttpGetFile::OnConnect, can't create connect, url=", loggableUrl(request_.url));
    if (stored_ == 0) DiscardData();
    onAlternative_ = !onAlternative_ && !request_.alternative.empty();
    if (!onAlternative_ && !request_.keepRetrying) return End(result);
    reconnectTimer_.Schedule(this, onAlternative_ ? 0s : 1s, 1);
}

void CHttpGetFile::SendRequest() {
    tune<uint8_t>(*client_, HTTP_OPT_NO_CONTENT_LENGTH, true);
    tune<uint8_t>(*client_, HTTP_OPT_RESPONSE_IN_PARTS, true);
    // The small buffer of other connections would hold a distant server back.
    tune<int32_t>(*client_, TP_OPT_TRANSPORT_RCVBUF, 1 << 20);
    // After a redirect the same client sends again, and would join a second range to the first.
    client_->SetRequestHeader("RANGE", "");
    if (stored_ > 0) {
        const auto range = "bytes=" + std::to_string(stored_) + "-";
        client_->SetRequestHeader("RANGE", range);
        logInfo("CHttpGetFile::OnConnect,set range=", range, " this=", this);
    }
    askedFrom_ = stored_;
    expectStatus_ = true;
    lastData_ = steadyNow();
    watchdogTimer_.Schedule(this, 30s);
    CDataPackage nothing;
    const int sent = client_->SendData(nothing);
    if (sent != RESULT_OK) Dropped(sent);
}

void CHttpGetFile::OnReceive(CDataPackage& data, ITransport*) {
    lastData_ = steadyNow();
    const bool ended = getFlag(*client_, HTTP_OPT_RESPONSE_ENDED);
    const bool begins = std::exchange(expectStatus_, false);
    if (begins && !TakeHead()) return;

    int result = RESULT_OK;
    data.VisitUnread([&](std::string_view piece) {
        if (result == RESULT_OK) result = SaveData(piece, false);
    });
    if (result == RESULT_OK && ended) result = SaveData({}, true);
    if (result != RESULT_OK) return End(result);

    if (end_ >= 0 && GetReceived() > end_) {
        logInfo("CHttpGetFile::OnReceive, recv complemented, m_dwRecved=", GetReceived(),
                ",file reallen=", end_, " this=", this);
        DiscardData();
        return Dropped(RESULT_FAILURE);
    }
    if (ended && (end_ < 0 || stored_ == end_)) return End(RESULT_OK);
    if (ended) return Dropped(RESULT_END_OF_DATA); // a server may send less than it was asked for
    const bool saved = data.GetPackageLength() > 0 && unwritten_.empty();
    if (saved && request_.sink) request_.sink->OnDownloadProgress(GetProgress(), this);
}

// False when the data of this reply isn't wanted.
bool CHttpGetFile::TakeHead() {
    int status = 0;
    client_->GetResponseStatus(status);
    const bool notYet = status == 404 && request_.restartOn404;
    if (notYet || (status == 416 && stored_ > 0)) {
        logInfo("CHttpGetFile::OnReceive, get 416, try get it from begin this=", this);
        if (notYet) setbacks_ = 0;
        Restart();
        return false;
    }
    if (status != 200 && status != 206) {
        logInfo("CHttpGetFile::OnReceive, get wrong status, nStatus=", status, " this=", this);
        End(status == 404 ? RESULT_NOT_FOUND : RESULT_FAILURE);
        return false;
    }
    if (!TakeLength(status == 206)) {
        Restart();
        return false;
    }
    const bool isFirst = !std::exchange(haveReply_, true);
    if (!isFirst || !request_.sink) return true;
    // The sink may stop the download or release this object. The client is disconnected then.
    const auto client = client_;
    request_.sink->OnDownloadProgress(0, this);
    return client->GetSink() != nullptr;
}

// False when the reply doesn't fit what is stored: the file on the server is another one by now.
bool CHttpGetFile::TakeLength(bool continues) {
    if (continues) {
        const auto range = contentRange(*client_);
        logInfo("CHttpGetFile::OnReceive, CONTINUE range=", range.first, "-/", range.total,
                " this=", this);
        if (range.first >= 0 && range.first != stored_) return false;
        if (end_ < 0) end_ = range.total;
        if (range.total >= 0 && range.total != end_) return false;
    } else {
        if (stored_ > 0) DiscardData(); // the whole file comes, whatever was asked for
        end_ = -1;
    }
    std::string text;
    if (end_ < 0 && client_->GetResponseHeader("Content-Length", text) == RESULT_OK)
        end_ = stored_ + leadingNumber(text);
    canContinue_ = continues || client_->GetResponseHeader("Accept-Ranges", text) == RESULT_OK;
    logInfo("CHttpGetFile::OnReceive, content length=", end_ < 0 ? end_ : end_ - stored_,
            ", m_bSupportContinue=", canContinue_, " this=", this);
    return true;
}

int CHttpGetFile::SaveData(std::string_view data, bool last) {
    if (!last && unwritten_.size() + data.size() < writeSize) {
        unwritten_ += data;
        return RESULT_OK;
    }
    if (IsInMemory()) {
        for (const auto part : {std::string_view(unwritten_), data})
            if (!part.empty()) memory_.Append(CDataPackage::Copy(part));
        stored_ += static_cast<int64_t>(unwritten_.size() + data.size());
        unwritten_.clear();
        return stored_ <= memoryLimit ? RESULT_OK : RESULT_NO_ROOM;
    }
    const int file = openForAppending(request_.saveFile);
    if (file < 0) {
        logInfo("CHttpGetFile::SaveData, can't open the file:", request_.saveFile,
                ", errorno =", errno, " this=", this);
        unwritten_ += data;
        return last || unwritten_.size() > waitLimit ? RESULT_OPEN_FAILED : RESULT_OK;
    }
    if (sizeOf(file) != stored_) {
        close(file);
        logWarn("CHttpGetFile::SaveData, somebody else uses the file:", request_.saveFile,
                " this=", this);
        return RESULT_FAILURE;
    }
    const auto wanted = static_cast<int64_t>(unwritten_.size() + data.size());
    int64_t written = writeWhole(file, unwritten_);
    if (written == static_cast<int64_t>(unwritten_.size())) written += writeWhole(file, data);
    const int error = errno;
    const bool closed = close(file) == 0;
    stored_ += written;
    unwritten_.clear();
    if (written == wanted && closed) return RESULT_OK;
    logWarn("CHttpGetFile::SaveData, can't write the file:", request_.saveFile,
            ", errorno =", error, " this=", this);
    return RESULT_FAILURE;
}

void CHttpGetFile::OnDisconnect(int reason, ITransport*) { Dropped(reason); }

void CHttpGetFile::Dropped(int reason) {
    logInfo("CHttpGetFile::OnDisconnect, inReason=", reason, ", m_dwRecved=", GetReceived(),
            ", m_dwLength=", end_, " this=", this);
    DropClient();
    const int saved = unwritten_.empty() ? RESULT_OK : SaveData({}, true);
    if (saved != RESULT_OK) return End(saved);
    if (stored_ == end_ && end_ > 0) {
        logInfo("CHttpGetFile::OnDisconnect, recv complemented, m_dwRecved=", stored_,
                " this=", this);
        return End(RESULT_OK);
    }
    if (end_ < 0 && !request_.keepRetrying) return End(reason);
    if (canContinue_) return TryAgain();
    DiscardData();
    End(RESULT_FAILURE);
}

void CHttpGetFile::Restart() {
    DropClient();
    DiscardData();
    haveReply_ = false;
    end_ = -1;
    TryAgain();
}

// Gives up after some setbacks: a server that is wrong about its file would be asked for ever.
void CHttpGetFile::TryAgain() {
    if (stored_ <= askedFrom_ && !request_.keepRetrying && ++setbacks_ > setbackLimit)
        return End(RESULT_FAILURE);
    reconnectTimer_.Schedule(this, 1s, 1);
}

void CHttpGetFile::DiscardData() {
    memory_ = {};
    unwritten_.clear();
    stored_ = start_ = 0;
    if (!IsInMemory()) unlink(request_.saveFile.c_str());
}

void CHttpGetFile::OnTimer(CTimerWrapper* timer) {
    if (timer == &queueTimer_) return StartNext();
    if (timer == &watchdogTimer_) return CheckForStall();
    const int result = Connect();
    if (result != RESULT_OK) End(result);
}

void CHttpGetFile::StartNext() {
    if (busy_ || queue_.empty()) return;
    Request next = std::move(queue_.front());
    queue_.pop_front();
    const int result = Start(std::move(next));
    if (result != RESULT_OK) End(result);
}

void CHttpGetFile::CheckForStall() {
    if (steadyNow() - lastData_ < silenceLimit) return;
    logInfo("CHttpGetFile::OnTimer, too long don't get data, some wrong, re-connect this=", this);
    if (++stalls_ > stallLimit) request_.keepRetrying = false;
    Dropped(RESULT_TIMEOUT);
}

void CHttpGetFile::End(int result) {
    DropClient();
    reconnectTimer_.Cancel();
    busy_ = false;
    RunQueue();
    if (request_.sink) request_.sink->OnDownloadResult(result, this);
}

int CHttpGetFile::Stop() {
    if (!std::exchange(busy_, false)) return RESULT_OK; // a finished file stays
    DropClient();
    reconnectTimer_.Cancel();
    DiscardData();
    RunQueue();
    return RESULT_OK;
}

void CHttpGetFile::DropClient() {
    watchdogTimer_.Cancel();
    if (const auto client = std::exchange(client_, nullptr)) client->Disconnect(RESULT_OK);
}

void CHttpGetFile::RunQueue() {
    if (!queue_.empty()) queueTimer_.Schedule(this, 500ms, 1);
}

int CHttpGetFile::GetProgress() const {
    if (end_ <= start_) return 0;
    return static_cast<int>((GetReceived() - start_) * 100 / (end_ - start_));
}

std::string CHttpGetFile::GetUrlText(bool whole) const {
    if (whole) return request_.url;
    CHttpUrl url;
    return url.Initialize(request_.url) ? url.GetPath() : std::string();
}
