// How CHttpClient answers "401" and "407".

#include "kit/base/http/CHttpClient.h"
#include "kit/base/proxy/CProxyManager.h"

namespace {

const HttpAtom authorization = httpAtom("Authorization");
const HttpAtom proxyAuthorization = httpAtom("Proxy-Authorization");
const HttpAtom wwwAuthenticate = httpAtom("WWW-Authenticate");
const HttpAtom proxyAuthenticate = httpAtom("Proxy-Authenticate");

} // namespace

int CHttpClient::AnswerChallenge() {
    // The user may close the client while he is asked.
    inCredentialDialog_ = true;
    const int result = ProcessAuthorization();
    inCredentialDialog_ = false;
    if (!sink_) {
        logWarn("CHttpClient::ParserHttpProtocol_t, channel is closed when dialog. this=", this);
        return RESULT_NO_ROOM;
    }
    if (result == RESULT_OK) {
        const int sent = DoAuthorizationOpen_i();
        return sent == RESULT_OK ? RESULT_NO_ROOM : sent;
    }
    if (result == RESULT_PENDING) {
        inCredentialDialog_ = true;
        return RESULT_NO_ROOM;
    }
    if (proxyInfo_) proxyInfo_->SetUser({}, {});
    return result;
}

int CHttpClient::ProcessAuthorization() {
    if (!proxyInfo_) {
        logError(
            "CHttpClient::ProcessAuthorization, there is no proxy, should be www "
            "authorization, url=",
            loggableUrl(url_->GetText()), " this=", this);
        proxyInfo_ = makeCounted<CHttpProxyInfo>();
        proxyInfo_->Set(url_->GetHost(), url_->GetPort(), 1);
        wwwMode_ = true;
    }
    if (authenticator_ && authenticator_->HaveAuthenticateComplete()) {
        // The last answer was refused.
        proxyInfo_->SetUser({}, {});
        authenticator_.reset();
        request_.SetHeader(AuthorizationHeader(), {});
        if (authTries_ == 0) {
            logWarn("CHttpClient::ProcessAuthorization, exceed auth times. this=", this);
            return RESULT_FAILURE;
        }
        --authTries_;
    }

    const auto* challenges = response_.GetHeader(wwwMode_ ? wwwAuthenticate : proxyAuthenticate);
    std::string_view rest = challenges ? std::string_view(*challenges) : std::string_view();
    while (!authenticator_ && !rest.empty()) {
        savedChallenge_ = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(savedChallenge_.size() + 1, rest.size()));
        authenticator_ =
            IAuthenticator::GetAuthenticatorFromScheme(GetChallengeScheme(savedChallenge_));
    }
    if (!authenticator_) {
        logError("CHttpClient::ProcessAuthorization, unknown strChallengeAll=",
                 challenges ? *challenges : "", " this=", this);
        return RESULT_NOT_FOUND;
    }
    if (authenticator_->CanRememberScheme()) proxyInfo_->SetScheme(authenticator_->GetSchemeName());

    int result = RESULT_OK;
    if (proxyInfo_->GetCredentials().user.empty()) {
        logWarn("CHttpClient::ProcessAuthorization, need input user name and password. this=",
                this);
        const auto answer =
            CProxyManager::Instance().GetAuthInfoFromDialog(savedChallenge_, *proxyInfo_, this);
        if (answer == AuthAnswer::Cancelled) authTries_ = 0;
        result = answer == AuthAnswer::Given       ? RESULT_OK
                 : answer == AuthAnswer::Cancelled ? RESULT_PROXY_REFUSED
                 : answer == AuthAnswer::Later     ? RESULT_PENDING
                                                   : RESULT_FAILURE;
    }
    if (result == RESULT_OK) result = SetAuthorizationHeader(savedChallenge_);
    if (result != RESULT_OK && result != RESULT_PENDING) authenticator_.reset();
    logInfo("CHttpClient::ProcessAuthorization() rv = ", result, " this=", this);
    return result;
}

int CHttpClient::SetAuthorizationHeader(std::string_view challenge) {
    if (!authenticator_)
        authenticator_ = IAuthenticator::GetAuthenticatorFromScheme(GetChallengeScheme(challenge));
    if (!authenticator_) return RESULT_NOT_FOUND;
    const auto credentials = proxyInfo_->GetCredentials();
    const auto value = authenticator_->GenerateCredentials(*this, challenge, credentials.user,
                                                           credentials.password);
    return value.empty() ? RESULT_FAILURE : SetRequestHeader(*AuthorizationHeader(), value);
}

HttpAtom CHttpClient::AuthorizationHeader() const {
    return wwwMode_ ? authorization : proxyAuthorization;
}

// The credentials for one server are not for the next.
void CHttpClient::ForgetAuthorization() {
    request_.SetHeader(authorization, {});
    if (!wwwMode_) return;
    wwwMode_ = false;
    proxyInfo_.reset();
    authenticator_.reset();
}

// An answer that holds for one request only isn't sent with the next.
void CHttpClient::ForgetUsedAnswer() {
    if (!authenticator_ || authenticator_->CanRememberScheme()) return;
    authenticator_.reset();
    request_.SetHeader(AuthorizationHeader(), {});
}

int CHttpClient::DoAuthorizationOpen_i() {
    logInfo("CHttpClient::DoAuthorizationOpen_i() this=", this);
    // What is left of the refusal would be taken for the next reply.
    const bool reusable = parser_.IsFinished() && IsKeptAlive();
    headPending_ = resetParser_ = true;
    uint8_t alive = 0;
    if (reusable && transport_) transport_->GetOption(TP_OPT_TRANSPORT_SOCK_ALIVE, &alive);
    if (alive) {
        const int result = SendSavedRequest();
        logInfo("CHttpClient::DoAuthorizationOpen_i() Send Data rv = ", result, " this=", this);
        return result;
    }
    return CHttpClient::AsyncOpen(sink_); // the same way as before
}

void CHttpClient::OnObserve(const std::string& topic, int result, const std::string& text) {
    if (topic != "AuthInfoGetter" || !inCredentialDialog_) return;
    const CSmartPointerT<CHttpClient> self(this);
    inCredentialDialog_ = false;
    logInfo("CHttpClient::OnObserve, Result=", result, " this=", this);

    int reason = RESULT_FAILURE;
    if (result == static_cast<int>(AuthAnswer::Given)) {
        authenticator_.reset();
        const auto userEnd = text.find('\n');
        proxyInfo_->SetUser(text.substr(0, userEnd),
                            userEnd == text.npos ? "" : text.substr(userEnd + 1));
        reason = SetAuthorizationHeader(savedChallenge_);
        if (reason == RESULT_OK) reason = DoAuthorizationOpen_i();
        if (reason == RESULT_OK) return;
    }
    Fail(reason, reason);
}

void CHttpClient::OnDisconnect(int reason, ITransport* transport) {
    if (!inCredentialDialog_) return CHttpBase::OnDisconnect(reason, transport);
    logWarn("CHttpClient::OnDisconnect, dialog auth, don't callback OnDisconnect(). this=", this);
    CancelConnect();
    DropTransport(reason);
}
