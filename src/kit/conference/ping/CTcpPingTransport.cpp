/*
 * Sends the ping request over a connection and turns the replies into a PingResult. Connect hands
 * the parsed addresses to a detection connector; its indication leads to SendRequest, and
 * OnReceive passes the decoded answer to HandleAnswer in the base. A failed connection or send
 * goes through RetrySoon, so the next attempt begins from Close with nothing left of this one.
 */
#include "kit/conference/ping/CTcpPingTransport.h"

#include "kit/base/tp/CDetectionConnector.h"
#include "kit/base/tp/CTPMgr.h"
#include "kit/conference/messages/AlbMessages.h"
#include "kit/conference/net/Connections.h"
#include "kit/conference/ping/CArmPing.h"

namespace {

CAlbUserPingCreateRequest messageOf(const PingRequest& request) {
    CAlbUserPingCreateRequest message;
    message.siteId = request.siteId;
    message.confId = request.confId;
    message.confName = request.confName;
    message.confPassword = request.confPassword;
    message.serviceType = request.serviceType;
    message.userId = request.userId;
    message.idc = request.idc;
    message.ipOwner = request.ipOwner;
    message.failover = request.failover;
    message.mainIdc = request.mainIdc;
    message.siteSeats = request.siteSeats;
    message.startTime = request.startTime;
    message.endTime = request.endTime;
    message.host = request.host;
    return message;
}

PingResult resultOf(const CAlbPingResponse& answer) {
    return {.result = answer.result,
            .connectServer = answer.connectServer,
            .topServer = answer.topServer};
}

} // namespace

CTcpPingTransport::CTcpPingTransport(CArmPing& ping, PingRequest request,
                                     const std::string& address, const std::string& backupAddress)
    : CPingTransport(ping, 5s), request_(std::move(request)) {
    // Keeps the main address ahead of the backup. An empty text or one that doesn't parse is
    // dropped, so the list may hold two, one or no addresses.
    for (const std::string& text : {address, backupAddress})
        if (CNetAddress parsed; !text.empty() && parsed.Set(text) == RESULT_OK)
            addresses_.push_back(parsed);
}

int CTcpPingTransport::Connect() {
    if (addresses_.empty()) return assertFailed("m_address", RESULT_FAILURE);
    CSmartPointerT<CDetectionConnector> routes;
    int result = CTPMgr::Instance().CreateDetectionConnector(routes);
    // After the first failure the remaining addresses are skipped, and that failure is what the
    // check below returns.
    for (const CNetAddress& address : addresses_)
        if (result == RESULT_OK)
            result = routes->AddConnection(connectionTypeFor(address), address);
    if (result != RESULT_OK) {
        logWarn("CPing::TrySendRequest, can't create the connector this=", this);
        return result;
    }
    connector_ = routes;
    return routes->StartConnect(this, {}, {});
}

void CTcpPingTransport::Close() { hangUp(connector_, transport_); }

void CTcpPingTransport::OnConnectIndication(int result, ITransport* transport,
                                            IAcceptorConnectorId*) {
    // Stored before the result is looked at, because SendRequest works on the member and Close
    // hangs up whatever it holds.
    transport_ = transport;
    if (result != RESULT_OK || SendRequest() != RESULT_OK) RetrySoon();
}

int CTcpPingTransport::SendRequest() {
    tune<int32_t>(*transport_, TP_OPT_TRANSPORT_TCP_NODELAY, 0);
    CDataPackage package;
    int result = transport_->Open(this);
    // Encodes only once the transport is open; the first step that fails decides the result, and
    // the caller then retries.
    if (result == RESULT_OK) result = CAlbPingBase::Encode(messageOf(request_), package);
    return result == RESULT_OK ? transport_->SendData(package) : result;
}

// A package that is no answer is ignored: the attempt runs out of time, and the next one follows.
void CTcpPingTransport::OnReceive(CDataPackage& package, ITransport*) {
    CAlbPingBase pdu;
    if (CAlbPingBase::DecodePdu(package, pdu) != RESULT_OK) {
        logWarn(" CTcpPingTransport::OnReceive, CAN'T DECODE PDU this=", this);
    } else if (const auto* plain = pdu.As<CAlbPingResponse>()) {
        // The plain answer carries no list of other servers, hence the empty text. HandleAnswer
        // comes last in each branch, since this object may be gone when it returns.
        HandleAnswer(resultOf(*plain), {});
    } else if (const auto* answer = pdu.As<CAlbPingResponseEx>()) {
        PingResult result = resultOf(*answer);
        result.ipOwner = answer->ipOwner;
        result.idcId = answer->idcId;
        result.hostId = answer->hostId;
        result.setting = answer->setting;
        HandleAnswer(std::move(result), answer->otherServers);
    } else if (const auto* info = pdu.As<CAlbPingInfo>()) {
        ping_.HandlePingInfo(info->text);
    } else {
        logWarn("CTcpPingTransport::OnReceive, wrong pdu type=", pdu.GetType(), " this=", this);
    }
}
