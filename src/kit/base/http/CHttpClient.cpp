#include "kit/base/http/CHttpClient.h"

#include "kit/base/net/CTlsConnector.h"
#include "kit/base/proxy/CProxyManager.h"
#include "kit/base/tp/CTPMgr.h"

namespace {

const HttpAtom contentLength = httpAtom("Content-Length");
const HttpAtom connection = httpAtom("Connection");
const HttpAtom proxyConnection = httpAtom("Proxy-Connection");
const HttpAtom host = httpAtom("Host");
const HttpAtom location = httpAtom("Location");
const HttpAtom connectMethod = httpAtom("CONNECT");

// The table of names that SetMethod searches holds headers, too.
bool isMethod(HttpAtom name) {
    for (const auto* method :
         {"OPTIONS", "HEAD", "POST", "PUT", "GET", "INDEX", "DELETE", "TRACE", "CONNECT", "M-POST"})
        if (name == httpAtom(method)) return true;
    return false;
}

bool endsHeaderLine(char c) { return c == '\r' || c == '\n' || c == '\0'; }

} // namespace

CHttpClient::CHttpClient(CSmartPointerT<CHttpUrl> url, CSmartPointerT<CHttpProxyInfo> proxy)
    : url_(std::move(url)), proxyInfo_(std::move(proxy)) {
    request_.method = httpAtom("GET");
    request_.version = 11;
    request_.SetHeader(host, url_->GetHostText());
    request_.SetHeader(httpAtom("Accept"), "*/*");
    request_.SetHeader(
        httpAtom("User-Agent"),
        "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_10_5) AppleWebKit/600.8.9 (KHTML, "
        "like Gecko) Version/8.0.8 Safari/600.8.9");
    UpdateUri();
    if (proxyInfo_)
        logInfo("CHttpClient::CHttpClient, URL=", loggableUrl(url_->GetText()),
                " proxy=", proxyInfo_->GetHost(), ":", proxyInfo_->GetPort(), " this=", this);
}

CHttpClient::~CHttpClient() {
    sink_ = nullptr;
    CHttpClient::Disconnect_i(RESULT_OK);
}

int CHttpClient::AsyncOpen(IHttpClientSink* sink) {
    if (!sink) return assertFailed("inSink", RESULT_INVALID_ARGUMENT);
    if (sink != sink_) {
        sink_ = sink;
        // A scheme that the proxy has accepted before is answered without being asked.
        authenticator_.reset();
        if (proxyInfo_) SetAuthorizationHeader(proxyInfo_->GetCredentials().scheme);
    }
    headPending_ = true;
    ReplaceRequestHeader(proxyConnection, IsThroughProxy() ? "keep-alive" : "");
    ReplaceRequestHeader(connection, IsThroughProxy() ? "" : "keep-alive");
    return IsThroughProxy() ? Connect_i(proxyInfo_->GetHost(), proxyInfo_->GetPort())
                            : Connect_i(url_->GetHost(), url_->GetPort());
}

int CHttpClient::Connect_i(const std::string& serverHost, uint16_t port) {
    const CNetAddress address(serverHost, port);
    logInfo("CHttpClient::Connect_i, addr=", address.ToString(), " this=", this);
    CancelConnect();
    DropTransport(RESULT_OK);

    // Through a proxy, an "https" address only asks for a tunnel, and whoever uses that encrypts.
    const bool encrypted = url_->GetScheme() == "https" && !IsThroughProxy();
    const int result =
        encrypted ? CTlsConnector::Create(connector_)
                  : CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TCP, connector_);
    return result == RESULT_OK ? connector_->AsyncConnect(this, address, 60s) : result;
}

void CHttpClient::OnConnectIndication(int result, ITransport* transport, IAcceptorConnectorId*) {
    const CSmartPointerT<CHttpClient> self(this);
    connector_.reset();
    if (result != RESULT_OK)
        logWarn("CHttpClient::OnConnectIndication, reason=", result, " this=", this);
    else result = UseTransport(transport);
    if (sink_) sink_->OnConnect(result, this);
    else assertFailed("m_sink", RESULT_NULL_OBJECT);
}

int CHttpClient::SendData(CDataPackage& data) {
    if (!transport_) return assertFailed("m_transport", RESULT_NOT_AVAILABLE);
    if (headPending_) {
        answered_ = false;
        savedBody_ = data.FlattenPackage();
        return SendSavedRequest();
    }
    if (data.GetPackageLength() == 0) return RESULT_INVALID_ARGUMENT;
    const auto part = data.FlattenPackage();
    const int result = SendData_i(data);
    if (result == RESULT_OK) savedBody_ += part;
    return result;
}

int CHttpClient::SendSavedRequest() {
    if (!noContentLength_) request_.SetHeader(contentLength, std::to_string(savedBody_.size()));
    parser_.opensTunnel = request_.method == connectMethod;
    auto package = CDataPackage::Copy(request_.HeadText() + "\r\n");
    package.Append(CDataPackage::View(savedBody_.data(), savedBody_.size()));
    const int result = SendData_i(package);
    if (result != RESULT_OK)
        logError("CHttpClient::SendData, it's impossible that sending first packet failed! rv=",
                 result, " this=", this);
    else headPending_ = !bodyInParts_;
    return result;
}

int CHttpClient::Disconnect(int reason) {
    sink_ = nullptr;
    savedBody_.clear();
    return Disconnect_i(reason);
}

int CHttpClient::Disconnect_i(int reason) {
    CancelConnect();
    redirects_ = 0;
    inCredentialDialog_ = false;
    if (auto* getter = CProxyManager::Instance().GetAuthInfoGetter()) getter->Interrupt(this);
    return CHttpBase::Disconnect_i(reason);
}

void CHttpClient::CancelConnect() {
    if (const auto connector = std::exchange(connector_, nullptr)) connector->CancelConnect();
}

CSmartPointerT<ITransport> CHttpClient::DetachTransport() {
    sink_ = nullptr;
    return std::exchange(transport_, nullptr);
}

int CHttpClient::SetRequestHeader(std::string_view name, std::string_view value) {
    const bool endsLine = std::any_of(name.begin(), name.end(), endsHeaderLine) ||
                          std::any_of(value.begin(), value.end(), endsHeaderLine);
    if (endsLine) return RESULT_INVALID_ARGUMENT;
    const auto atom = httpAtom(name);
    if (!atom) return assertFailed("atHead.get()", RESULT_NOT_FOUND);
    request_.SetHeader(atom, value);
    return RESULT_OK;
}

int CHttpClient::SetMethod(std::string_view method) {
    const auto atom = CHttpAtomList::Instance().Lookup(method, false);
    if (!atom) return RESULT_NOT_FOUND;
    if (!isMethod(atom)) return RESULT_FAILURE;
    request_.method = atom;
    UpdateUri();
    return RESULT_OK;
}

int CHttpClient::SetPath(std::string_view path) {
    if (path.empty()) return assertFailed("!inPath.empty()", RESULT_NOT_FOUND);
    if (request_.method == connectMethod)
        logInfo("CHttpClient::SetPath, in connect, it should be wrong this=", this);
    url_->SetPath(path);
    UpdateUri();
    return RESULT_OK;
}

std::string CHttpClient::GetMethod() const { return request_.method ? *request_.method : ""; }

int CHttpClient::GetResponseStatus(int& status) const {
    if (response_.status < 0) return RESULT_FAILURE;
    status = response_.status;
    return RESULT_OK;
}

int CHttpClient::GetResponseHeader(std::string_view name, std::string& value) const {
    const auto atom = httpAtom(name);
    if (!atom) return RESULT_NOT_FOUND;
    const auto* found = response_.GetHeader(atom);
    if (!found) return RESULT_FAILURE;
    value = *found;
    return RESULT_OK;
}

void CHttpClient::ReplaceRequestHeader(HttpAtom name, std::string_view value) {
    request_.SetHeader(name, {});
    if (!value.empty()) request_.SetHeader(name, value);
}

void CHttpClient::UpdateUri() {
    if (request_.method == connectMethod) request_.uri = url_->GetHostText(true);
    else if (IsThroughProxy())
        request_.uri = url_->GetScheme() + "://" + url_->GetHostText() + url_->GetRequestPath();
    else request_.uri = url_->GetRequestPath();
}

void CHttpClient::UseProxy(CSmartPointerT<CHttpProxyInfo> proxy) {
    // The credentials for one proxy are neither for the next nor for the server.
    request_.SetHeader(httpAtom("Proxy-Authorization"), {});
    authenticator_.reset();
    proxyInfo_ = std::move(proxy);
    wwwMode_ = false;
    UpdateUri();
}

int CHttpClient::ParserHttpProtocol_t(std::string_view& data) {
    const int result = parser_.Parse(data);
    if (result != RESULT_OK && result != RESULT_NO_ROOM) return result;
    if (!parser_.HaveHead() || inCredentialDialog_) return RESULT_NO_ROOM;
    surplus_ = !data.empty();

    const int status = response_.status;
    const bool goesOn = result == RESULT_NO_ROOM;
    if (status == 301 || status == 302 || status == 307) return Redirect();
    if (status == 407) return AnswerChallenge();
    if (status == 401 && (!goesOn || parser_.IsUntilClose())) {
        logInfo("CHttpClient::ParserHttpProtocol_t, status=", status, " this=", this);
        return AnswerChallenge();
    }
    if (goesOn) return RESULT_NO_ROOM;

    const bool broken = status == 501 || status == 502 || status == 503 || status == 505;
    if (broken) authTries_ = 0;
    if (status != 101 && status != 200 && status != 206)
        logWarn("CHttpClient::ParserHttpProtocol_t ", broken ? "" : "unhandled ", "status=", status,
                " text=", response_.reason, " this=", this);
    redirects_ = 0;
    ForgetUsedAnswer();
    Deliver();
    return RESULT_OK;
}

int CHttpClient::Redirect() {
    const auto* target = response_.GetHeader(location);
    if (!target) {
        logInfo("CHttpClient::ParserHttpProtocol_t, have no redirect address, status=",
                response_.status, " this=", this);
        return RESULT_FAILURE;
    }
    logInfo("CHttpClient::ParserHttpProtocol_t, redirect to ", loggableUrl(*target),
            " this=", this);
    const auto url = makeCounted<CHttpUrl>();
    if (++redirects_ > redirectLimit || !url->Initialize(url_->Combine(*target)) ||
        url->GetScheme() == "file")
        return RESULT_FAILURE;
    if (!url->IsSameServer(*url_)) ForgetAuthorization();

    url_ = url;
    request_.SetHeader(host, url_->GetHostText());
    UpdateUri();
    const int result = OpenAnew();
    return result == RESULT_OK ? RESULT_NO_ROOM : result;
}
