#include "kit/conference/ping/CArmPing.h"

#include <algorithm>

#include "kit/base/core/TextUtil.h"
#include "kit/conference/common/Addresses.h"
#include "kit/conference/ping/CHttpPingTransport.h"
#include "kit/conference/ping/CTcpPingTransport.h"

namespace {

bool isWebAddress(const std::string& address) {
    const size_t end = address.find("://");
    if (end == std::string::npos) return false;
    const std::string scheme = address.substr(0, end);
    return equalWithoutCase(scheme, "http") || equalWithoutCase(scheme, "https");
}

std::string labelOf(const PingResult& server) {
    return server.hostId.empty() ? server.idcId : server.idcId + '_' + server.hostId;
}

/// Adds the servers, each with the top server and settings of the answer, and gives the name of the
/// file by which they are timed.
std::string addOtherServers(const std::string& xml, const PingResult& answer,
                            std::vector<PingResult>& servers) {
    std::string fileName;
    std::string element;
    for (size_t at = 0; GetXmlElementText(xml, at, "other", element, true) == RESULT_OK;) {
        if (fileName.empty()) fileName = xmlAttribute(element, "filename");
        if (fileName.empty()) break;
        PingResult server = answer;
        server.connectServer = xmlAttribute(element, "svr");
        server.idcId = xmlAttribute(element, "idcid");
        server.hostId = xmlAttribute(element, "hostid");
        server.ipOwner = leadingNumber(xmlAttribute(element, "ipowner"));
        if (!server.connectServer.empty()) servers.push_back(std::move(server));
    }
    return fileName;
}

IdcInfo probeOf(const PingResult& server, const std::string& confId, const std::string& fileName) {
    const std::string address = withoutScheme(server.connectServer);
    const std::string now = std::to_string(secondsSince1970());
    return {.url = "http://" + address.substr(0, address.find(':')) + "/routing/" +
                   queryValue(confId) + '_' + now + '/' + fileName,
            .id = labelOf(server),
            .ipOwners = static_cast<uint16_t>(server.ipOwner)};
}

} // namespace

CArmPing::CArmPing(std::string address, std::string backupAddress, IArmPingSink* sink)
    : address_(std::move(address)), backupAddress_(std::move(backupAddress)), sink_(sink) {}

CArmPing::~CArmPing() { logInfo("CArmPing::~CArmPing this=", this); }

int CArmPing::BuildRequest(const PingRequest& request) {
    if (std::exchange(requested_, true)) return RESULT_NOT_INITIALIZED;
    confId_ = request.confId;
    if (isWebAddress(address_)) {
        transport_ = std::make_unique<CHttpPingTransport>(*this, request, address_, backupAddress_);
    } else {
        transport_ = std::make_unique<CTcpPingTransport>(*this, request, address_, backupAddress_);
    }
    return transport_->Start();
}

void CArmPing::Stop(bool all) {
    logInfo("CArmPing::Stop this=", this);
    transport_.reset();
    if (!all) return;
    probe_.reset();
    candidates_.clear();
}

void CArmPing::HandleResponse(PingResult answer, const std::string& otherServers) {
    if (answer.result != RESULT_OK || otherServers.empty()) return Report(std::move(answer));
    logInfo("CArmPing::HandleResponse,strConnectSvr=", answer.connectServer,
            ",strOtherSvrXML=", otherServers.substr(0, otherServers.find("<conf")), " this=", this);

    std::vector<PingResult> servers{answer};
    if (!currentServer_.empty())
        servers.push_back({.connectServer = currentServer_,
                           .topServer = answer.topServer,
                           .setting = answer.setting});
    const std::string fileName = addOtherServers(otherServers, answer, servers);
    if (servers.size() < 2 || fileName.empty()) return Report(std::move(answer));

    std::vector<IdcInfo> probes;
    probes.reserve(servers.size());
    for (const PingResult& server : servers) probes.push_back(probeOf(server, confId_, fileName));
    Stop(true);
    candidates_ = std::move(servers);
    probe_ = std::make_unique<CCheckIDC>(static_cast<IIDCCheckResult*>(this), 15000, 1);
    probe_->CheckIDC(probes, {});
}

void CArmPing::OnIDCResult(std::string label, uint32_t, uint32_t time) {
    logInfo("CArmPing::OnIDCResult,strIDC=", label, ", dwSpendTime=", time, " this=", this);
    const auto fastest = std::ranges::find(candidates_, label, labelOf);
    Report(label.empty() || fastest == candidates_.end() ? candidates_.front() : *fastest);
}

void CArmPing::HandlePingInfo(const std::string& xml) {
    const std::string info = xmlElement(xml, "pinginfo");
    if (info.empty()) return;

    std::vector<IdcInfo> idcs;
    std::string element;
    size_t at = std::string_view("<pinginfo>").size();
    while (GetXmlElementText(info, at, "ping", element, true) == RESULT_OK) {
        IdcInfo idc{.url = xmlAttribute(element, "url"), .id = xmlAttribute(element, "idc")};
        if (idc.url.empty() || idc.id.empty() || xmlAttribute(element, "ipowner").empty()) return;
        idcs.push_back(std::move(idc));
    }
    Stop(true);
    sink_->OnPingInfo(std::move(idcs));
}

void CArmPing::Report(PingResult result) {
    Stop(true);
    sink_->OnPingResult(std::move(result));
}
