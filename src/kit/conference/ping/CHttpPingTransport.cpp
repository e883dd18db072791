#include "kit/conference/ping/CHttpPingTransport.h"

#include "kit/base/core/TextUtil.h"
#include "kit/base/http/CHttpFactory.h"
#include "kit/conference/common/Addresses.h"
#include "kit/conference/net/Connections.h"

namespace {

constexpr auto none = std::string::npos;

std::string idcFields(const std::string& text) {
    if (text.empty()) return {};
    const size_t joint = text.find('_') != none ? text.find('_') : text.find('+');
    std::string fields = "&idc=" + queryValue(text.substr(0, joint));
    if (joint == none || joint + 1 == text.size()) return fields;
    return fields + (text[joint] == '_' ? "&excepthostid=" : "&sethostid=") +
           queryValue(text.substr(joint + 1));
}

std::string requestPath(const PingRequest& request) {
    std::string path = "/albcmd/createping?";
    path += "siteid=" + std::to_string(static_cast<int64_t>(request.siteId));
    path += "&userid=" + std::to_string(static_cast<int64_t>(request.userId));
    path += "&confid=" + queryValue(request.confId);
    path += "&servicetype=" + std::to_string(request.serviceType);
    path += idcFields(request.idc);
    if (request.ipOwner != 0)
        path += "&ipowner=" + std::to_string(static_cast<int32_t>(request.ipOwner));
    if (!request.mainIdc.empty()) path += "&mainidc=" + queryValue(request.mainIdc);
    if (request.host) path += "&ishost=true";
    if (request.failover) path += "&failover=true";
    return path + "&ver=1&port=true&public=false&getconfig=true";
}

CSmartPointerT<CHttpUrl> urlOf(const std::string& address, const std::string& path) {
    auto url = makeCounted<CHttpUrl>();
    if (!url->Initialize(address)) return nullptr;
    url->SetPath(path);
    return url;
}

/// From the first `from` up to the first `to`; empty when either is missing.
std::string between(const std::string& text, std::string_view from, std::string_view to) {
    const size_t start = text.find(from);
    const size_t end = text.find(to);
    return start == none || end == none || end < start ? "" : text.substr(start, end - start);
}

PingResult readAnswer(const std::string& xml, std::string& otherServers) {
    PingResult answer;
    const std::string element = xmlElement(xml, "PingResult");
    if (xmlAttribute(element, "result") != "succeeded") {
        const int reason = leadingNumber(xmlAttribute(element, "reason"));
        // A failure stays one, whatever it gives as its reason.
        answer.result = reason != RESULT_OK ? reason : RESULT_FAILURE;
        return answer;
    }
    answer.connectServer = xmlAttribute(element, "connectsvr");
    if (!answer.connectServer.empty()) answer.topServer = xmlAttribute(element, "topsvr");
    answer.ipOwner = leadingNumber(xmlAttribute(element, "ipowner"));
    answer.idcId = xmlAttribute(element, "idcid");
    answer.hostId = xmlAttribute(element, "hostid");
    if (!answer.hostId.empty()) otherServers = between(xml, "<other", "</PingResult>");
    answer.setting = between(xml, "<conf", "</conf>");
    if (!answer.setting.empty()) answer.setting += "</conf>";
    return answer;
}

/// Blanks what follows every name that ends in "password", be it an element's or an attribute's.
std::string withoutPasswords(std::string xml) {
    constexpr std::string_view name = "password";
    for (size_t at = xml.find(name); at != none; at = xml.find(name, at + 1)) {
        const size_t open = xml.find_first_of(">\"'", at);
        const size_t tag = xml.rfind('<', at);
        if (open == none) break;
        if (xml[open] == '>' && tag != none && xml[tag + 1] == '/') continue;
        const size_t end = xml[open] == '>' ? xml.find("</", open) : xml.find(xml[open], open + 1);
        xml.erase(open + 1, end == none ? none : end - open - 1);
    }
    return xml;
}

} // namespace

CHttpPingTransport::CHttpPingTransport(CArmPing& ping, const PingRequest& request,
                                       const std::string& address, const std::string& backupAddress)
    : CPingTransport(ping, 1s) {
    const std::string path = requestPath(request);
    routes_[0].url = urlOf(address, path);
    if (!backupAddress.empty() && backupAddress != address)
        routes_[1].url = urlOf(backupAddress, path);
    logInfo("CHttpPingTransport::Connect,addr=", loggableUrl(address),
            ",strBackup=", loggableUrl(backupAddress), " this=", this);
}

int CHttpPingTransport::Connect() {
    const int result = Open(routes_[0]);
    const bool hasBackup = routes_[1].url && Open(routes_[1]) == RESULT_OK;
    return result == RESULT_OK || hasBackup ? RESULT_OK : assertFailed("RV_SUCCEEDED(rv)", result);
}

int CHttpPingTransport::Open(Route& route) {
    const bool mayUseProxy = route.url && isWebPort(route.url->GetPort());
    int result = CHttpFactory::Instance().CreateHttpClient(route.client, route.url, mayUseProxy);
    if (result == RESULT_OK) result = route.client->AsyncOpen(this);
    if (result != RESULT_OK) route.client = nullptr;
    return result;
}

void CHttpPingTransport::Close() {
    for (Route& route : routes_) hangUp(route.client);
}

// The attempt goes on for as long as one of the routes does.
void CHttpPingTransport::Drop(ITransport* client) {
    for (Route& route : routes_)
        if (route.client.get() == client) hangUp(route.client);
    if (!routes_[0].client && !routes_[1].client) RetrySoon();
}

void CHttpPingTransport::OnConnect(int result, IHttpClient* client) {
    logInfo("CHttpPingTransport::OnConnect, inResult=", result, " this=", this);
    if (result != RESULT_OK) return Drop(client);

    tune<int32_t>(*client, TP_OPT_TRANSPORT_TCP_NODELAY, 0);
    CDataPackage noBody;
    if (client->SendData(noBody) != RESULT_OK) return Drop(client);
    GiveUpAttemptAfter(60s);
}

void CHttpPingTransport::OnDisconnect(int, ITransport* client) {
    logInfo("CHttpPingTransport::OnDisconnect this=", this);
    Drop(client);
}

void CHttpPingTransport::OnReceive(CDataPackage& data, ITransport* client) {
    int status = 0;
    if (static_cast<IHttpClient*>(client)->GetResponseStatus(status) != RESULT_OK ||
        status != 200) {
        logWarn("CHttpPingTransport::OnReceive,wrong status=", status, " this=", this);
        return HandleAnswer({.result = RESULT_FAILURE}, {});
    }
    const std::string xml = data.FlattenPackage();
    logInfo("CHttpPingTransport::OnReceive, strXML=", withoutPasswords(xml.substr(0, 4096)),
            " this=", this);
    std::string otherServers;
    PingResult answer = readAnswer(xml, otherServers);
    HandleAnswer(std::move(answer), otherServers);
}
