/*
 * Runs one GET or POST at a time and reports its outcome to the sink. Start sends at once on a
 * kept connection to the same server, or else opens a new one, whose OnConnect sends. OnReceive
 * hands the reply on through End, while lost connections go through TryAgain, which waits a second
 * before it opens anew. url_ is set exactly while a request runs: it refuses a second one, and
 * without it the client's calls only lead to dropping the connection.
 */
#include "kit/base/http/CNetHttpRequest.h"

#include "kit/base/http/CHttpFactory.h"

namespace {

constexpr auto silenceLimit = 60s;

} // namespace

CNetHttpRequest::~CNetHttpRequest() { DropClient(); }

int CNetHttpRequest::Get(const std::string& url, IHttpRequestSink* sink, int retries) {
    // Refused before any field changes, because the running request still needs its method and
    // body for a retry.
    if (url_) return RESULT_NOT_INITIALIZED;
    isGet_ = true;
    inParts_ = false;
    body_ = {};
    return Start(url, sink, retries);
}

int CNetHttpRequest::GetInParts(const std::string& url, IHttpRequestSink* sink) {
    if (url_) return RESULT_NOT_INITIALIZED;
    isGet_ = inParts_ = true;
    body_ = {};
    // With one retry a failed connect is repeated once, but Send uses the count up. A reply that
    // breaks off then ends the request, and no piece reaches the sink twice.
    return Start(url, sink, 1);
}

int CNetHttpRequest::Post(const std::string& url, const CDataPackage& body, IHttpRequestSink* sink,
                          int retries) {
    if (url_) return assertFailed("m_url.Get() == NULL", RESULT_NOT_INITIALIZED);
    isGet_ = inParts_ = false;
    body_ = body.DuplicatePackage();
    return Start(url, sink, retries);
}

int CNetHttpRequest::Start(const std::string& text, IHttpRequestSink* sink, int retries) {
    const auto url = makeCounted<CHttpUrl>();
    if (!url->Initialize(text)) return assertFailed("bOK", RESULT_FAILURE);
    url_ = url;
    sink_ = sink;
    retries_ = retries;
    status_ = 0;

    // Whatever came behind the last reply would be read as the start of the next.
    onKeptConnection_ = request_ && request_->GetUrl()->IsSameServer(*url_) &&
                        getFlag(*request_, HTTP_OPT_RESPONSE_ENDED);
    if (onKeptConnection_ && request_->SetPath(url_->GetPath()) == RESULT_OK && Send() == RESULT_OK)
        return RESULT_OK;

    const int result = Open();
    // The caller learns of this failure from the return value, not through the sink. Without the
    // reset the next request would be refused.
    if (result != RESULT_OK) url_.reset();
    return result;
}

int CNetHttpRequest::Open() {
    if (!url_) return assertFailed("m_url.Get()", RESULT_FAILURE);
    DropClient();
    const int result = CHttpFactory::Instance().CreateHttpClient(request_, url_, 1);
    if (result != RESULT_OK) return assertFailed("RV_SUCCEEDED(rv)", result);
    return request_->AsyncOpen(this);
}

int CNetHttpRequest::Send() {
    if (!request_) return assertFailed("m_http_get.Get()", RESULT_NOT_INITIALIZED);
    // Counted before anything can fail. With 3 retries the request goes out up to three times if
    // each connection is made and then lost; a negative count stays as it is.
    if (retries_ > 0) --retries_;
    tune<uint8_t>(*request_, HTTP_OPT_RESPONSE_IN_PARTS, inParts_);
    request_->SetMethod(isGet_ ? "GET" : "POST");
    // A kept client still has the headers of the request before, so a GET after a POST has to
    // remove this one.
    request_->SetRequestHeader("Content-Type", isGet_ ? "" : "application/x-www-form-urlencoded");
    silenceTimer_.Schedule(this, silenceLimit, 1);
    return request_->SendData(body_);
}

void CNetHttpRequest::OnConnect(int result, IHttpClient*) {
    // This connection is new, so losing it later counts as a failed try.
    onKeptConnection_ = false;
    if (result != RESULT_OK) return TryAgain(1);
    if (Send() != RESULT_OK) TryAgain(0); // Send has counted this try
}

void CNetHttpRequest::OnReceive(CDataPackage& data, ITransport*) {
    // A server that speaks unasked can't be asked on this connection any more.
    if (!url_) return DropClient();

    int status = 0;
    request_->GetResponseStatus(status);
    const bool ended = getFlag(*request_, HTTP_OPT_RESPONSE_ENDED);
    if (status == 200 && !ended) {
        // An empty first piece isn't passed on. The last piece goes through End even when it is
        // empty.
        if (sink_ && data.GetPackageLength() > 0)
            sink_->OnRequestEnd(RESULT_MORE_FOLLOWS, this, data);
        return;
    }
    // Done before End, whose sink may start the next request and would find this client. A reply
    // other than 200 ends the request with its first piece, so what is left of it must not arrive
    // any more.
    if (!ended || !getFlag(*request_, HTTP_OPT_KEEP_ALIVE)) DropClient();
    status_ = status;
    End(status == 200 ? RESULT_OK : RESULT_HTTP_STATUS, data);
}

void CNetHttpRequest::OnSend(ITransport*) {
    assertFailed("CNetHttpRequest::OnSend", RESULT_UNEXPECTED);
}

void CNetHttpRequest::OnDisconnect(int, ITransport*) {
    if (!url_) return DropClient();
    // The server had closed the kept connection before it saw the request: that is no try.
    const bool unseen = onKeptConnection_ && !getFlag(*request_, HTTP_OPT_ANSWERED);
    // Opens again without the wait of a second. If that fails too, the ordinary retry takes over.
    if (unseen && Open() == RESULT_OK) return;
    TryAgain(0);
}

void CNetHttpRequest::OnTimer(CTimerWrapper* timer) {
    CDataPackage nothing;
    if (timer == &retryTimer_) {
        if (Open() != RESULT_OK) End(RESULT_FAILURE, nothing);
        return;
    }
    CTimeValueWrapper lastReceived{};
    request_->GetOption(HTTP_OPT_RECEIVED_AT, &lastReceived);
    const auto silent = steadyNow() - lastReceived;
    if (silent < silenceLimit) {
        // Received bytes don't touch the timer; it works out the rest when it fires. If the last
        // bytes came 20 seconds ago, it runs for another 40.
        silenceTimer_.Schedule(this, silenceLimit - silent, 1);
        return;
    }
    DropClient();
    // Silence ends the request even when retries are left.
    End(RESULT_TIMEOUT, nothing);
}

void CNetHttpRequest::TryAgain(int cost) {
    DropClient();
    CDataPackage nothing;
    if (retries_ == 0) return End(RESULT_FAILURE, nothing);
    if (retries_ > 0) retries_ -= cost;
    retryTimer_.Schedule(this, 1s, 1);
}

void CNetHttpRequest::End(int result, CDataPackage& data) {
    silenceTimer_.Cancel();
    // The request is over before the sink hears of it, so the sink may start the next one from
    // within the call. It may also release this object, so nothing may follow the call.
    url_.reset();
    body_ = {};
    if (sink_) sink_->OnRequestEnd(result, this, data);
}

void CNetHttpRequest::DropClient() {
    // OnTimer asks request_ when this timer fires, so the timer must not outlast the client.
    silenceTimer_.Cancel();
    // request_ is emptied first, so a DropClient reached from within Disconnect finds nothing to
    // do, while the local pointer holds the client until the call returns.
    if (const auto client = std::exchange(request_, nullptr)) client->Disconnect(RESULT_OK);
}
