/*
 * Sends one HTTP request at a time over a connection that is kept where possible, and reports the
 * end to the sink. SendRequest stores the body; SendRequest_i then either opens a connection,
 * after which OnConnect calls it again, or sends the body and leaves the rest to OnReceive. The
 * stored body marks a request that is owed an answer: it survives broken connections, so that the
 * resend timer can start over, until End or Reset clears it.
 */
#include "kit/room/web/CWebRequest.h"

#include "kit/base/http/CHttpFactory.h"

bool CWebRequest::SetUrl(const std::string& address) {
    const auto url = makeCounted<CHttpUrl>();
    const bool understood = url->Initialize(address);
    address_ = address;
    path_ = url->GetPath();
    // "/app/send?x=1" gives the base path "/app/send"; without a query or fragment the whole path
    // is kept.
    basePath_ = path_.substr(0, path_.find_first_of("?#"));
    // A request under way keeps its connection; OnReceive closes it afterwards if the new address
    // leads to another server.
    if (!IsBusy()) Close();
    return understood;
}

void CWebRequest::SetPath(const std::string& path) {
    // Below "/" the path replaces the base, so "/a" doesn't become "//a"; below "/app" it gives
    // "/app/a". An empty path restores the base path.
    path_ = basePath_ == "/" && !path.empty() ? path : basePath_ + path;
}

int CWebRequest::SendRequest(std::string body) {
    // The body isn't logged: that of a launch carries the student's credentials.
    logInfo("CWebRequest::SendRequest, length=", body.size(), ",m_status=", m_status,
            " this=", this);
    if (IsBusy()) return RESULT_NOT_INITIALIZED;
    body_ = std::move(body);
    begun_ = steadyNow();
    // A kept connection still has the path of the request before; a new one gets its path in
    // Connect.
    if (client_) client_->SetPath(path_);
    SendRequest_i();
    return RESULT_OK;
}

void CWebRequest::RetryAfter(CTimeValueWrapper limit) {
    const bool underWay = m_status == Connecting || m_status == Waiting;
    // OnDisconnect keeps the body and schedules the next attempt, so a timeout here doesn't end
    // the request.
    if (underWay && steadyNow() - attemptBegun_ >= limit) OnDisconnect(RESULT_TIMEOUT, nullptr);
}

void CWebRequest::Reset() {
    Close();
    body_.reset();
    resendTimer_.Cancel();
    failureTimer_.Cancel();
}

void CWebRequest::SendRequest_i() {
    logInfo("CWebRequest::SendRequest_i,m_status=", m_status, ",m_bSendData=", IsBusy(),
            " this=", this);
    attemptBegun_ = steadyNow();
    if (m_status == Idle) {
        if (const int result = Connect(); result != RESULT_OK) {
            assertFailed("RV_SUCCEEDED(rv)", result);
            Close();
            failureTimer_.Schedule(this, 0s, 1);
        }
        return;
    }
    m_status = Waiting;
    client_->SetMethod(body_->empty() ? "GET" : "POST");
    // Sends a copy, because body_ must outlast this attempt in case it has to be repeated.
    CDataPackage body = CDataPackage::Copy(*body_);
    if (client_->SendData(body) != RESULT_OK) OnDisconnect(RESULT_SOCKET_FAILED, nullptr);
}

int CWebRequest::Connect() {
    const auto url = makeCounted<CHttpUrl>();
    if (!url->Initialize(address_)) return RESULT_INVALID_ARGUMENT;
    url->SetPath(path_);
    const bool viaProxy = url->GetPort() == 80 || url->GetPort() == 443 || url->GetPort() == 8080;
    const int result = CHttpFactory::Instance().CreateHttpClient(client_, url, viaProxy);
    if (result != RESULT_OK) return result;
    m_status = Connecting;
    return client_->AsyncOpen(this);
}

void CWebRequest::OnConnect(int result, IHttpClient*) {
    logInfo("CWebRequest::OnConnect, inResult=", result, ", m_status=", m_status, " this=", this);
    if (result != RESULT_OK) {
        Close();
        return End(WEB_RESULT_CANT_CONNECT);
    }
    tune<int32_t>(*client_, TP_OPT_TRANSPORT_TCP_NODELAY, 0);
    m_status = Connected;
    if (IsBusy()) SendRequest_i();
}

void CWebRequest::OnReceive(CDataPackage& data, ITransport*) {
    int status = 0;
    client_->GetResponseStatus(status);
    const int result = m_status == Waiting && status == 200 ? RESULT_OK : WEB_RESULT_BAD_ANSWER;
    const bool keepAlive = getFlag(*client_, HTTP_OPT_KEEP_ALIVE);
    const std::string answer = data.FlattenPackage();
    logInfo("CWebRequest::OnReceive,bKeepAlive=", keepAlive, ", RV=", result, ", nStatus=", status,
            ", datalen=", answer.size(), " this=", this);

    // After a redirect, or with a new address, the connection leads to another server.
    const auto url = makeCounted<CHttpUrl>();
    const bool sameServer = url->Initialize(address_) && url->IsSameServer(*client_->GetUrl());
    // The state must be settled before End, which comes last: the sink may send the next request
    // over this connection, or delete this object.
    m_status = Connected;
    if (result != RESULT_OK || !keepAlive || !sameServer) Close();
    End(result, answer);
}

void CWebRequest::OnDisconnect(int reason, ITransport*) {
    logInfo("CWebRequest::OnDisconnect,inReason=", reason, ",m_bSendData=", IsBusy(),
            " this=", this);
    Close();
    // The end of data finishes the request as a bad answer; other reasons lead to a new attempt.
    if (reason == RESULT_END_OF_DATA) return End(WEB_RESULT_BAD_ANSWER);
    if (IsBusy()) resendTimer_.Schedule(this, 1s, 1);
}

void CWebRequest::OnTimer(CTimerWrapper* timer) {
    if (timer == &failureTimer_) return End(WEB_RESULT_CANT_CONNECT);
    SendRequest_i();
}

void CWebRequest::Close() {
    m_status = Idle;
    // The member is already empty when Disconnect runs, and the local pointer keeps the client
    // alive during the call.
    if (const auto client = std::exchange(client_, nullptr)) client->Disconnect(RESULT_OK);
}

void CWebRequest::End(int result, const std::string& answer) {
    if (!body_) return;
    // Cleared before the call, so that the sink can send again from inside it. Nothing may touch
    // the members afterwards.
    body_.reset();
    sink_.OnResponse(result, answer);
}
