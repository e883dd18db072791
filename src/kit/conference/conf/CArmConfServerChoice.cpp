/*
 * Finds the server to join and looks for a new one when the network changes or the server asks for
 * that. A CCheckIDC probe may choose an IDC first; OnIDCResult stores it in currentIdc_, and Ping
 * then asks the load balancer through a CArmPing. The answer arrives in OnPingResult, which fills
 * server_ and tells the sink or, when the conference is open, moves it to another server.
 * SetISPNet and HandleReconnect start the search again. A ping waits for a running probe, and both
 * objects are dropped once they have answered.
 */
#include <algorithm>

#include "kit/base/core/TextUtil.h"
#include "kit/conference/conf/CArmConf.h"

namespace {

constexpr auto none = std::string::npos;

// The kinds of reconnect notice.
enum Reconnect : uint32_t { Anywhere, ToOtherHost, AwayFromHost, ToAssigned };

/// An attribute that is missing or empty changes nothing.
void readNumber(const std::string& element, std::string_view name, uint32_t& number) {
    if (const std::string text = xmlAttribute(element, name); !text.empty())
        number = leadingNumber(text);
}

} // namespace

void CArmConf::SetPingInfo(std::vector<IdcInfo> idcs) {
    idcs_ = std::move(idcs);
    const bool needed =
        std::ranges::any_of(idcs_, [](const IdcInfo& idc) { return !idc.url.empty(); });
    logInfo("CArmConf::SetPingInfo,bNeedPing=", needed, ", idc size=", idcs_.size(),
            " this=", this);
    probe_.reset();
    if (!needed) return;
    // IIDCCheckResult is a private base, so the pointer has to be converted here, where the base
    // is accessible; make_unique couldn't do it.
    probe_ = std::make_unique<CCheckIDC>(static_cast<IIDCCheckResult*>(this), 15000, 2);
    probe_->CheckIDC(idcs_, param_.mainIdc);
}

void CArmConf::OnPingInfo(std::vector<IdcInfo> idcs) {
    ping_.reset();
    if (net_) return;
    if (idcs.empty()) return OnPingResult({.result = RESULT_FAILURE});
    // This has to be set before the check starts, because OnIDCResult repeats the ping only in
    // CONF_PINGING.
    status_ = CONF_PINGING;
    SetPingInfo(std::move(idcs));
}

void CArmConf::OnIDCResult(std::string idcId, uint32_t ipOwner, uint32_t bestTime) {
    logInfo("CConf::OnIDCResult, strIDC=", idcId, ", nIPOwner=", ipOwner, " this=", this);
    probe_.reset();
    // For service types 7 to 9 a probed main IDC is replaced by the first of idcs_, along with its
    // owner. For the other types a slow best time falls back to the main IDC: 2000 keeps the
    // probed one, 2001 doesn't.
    const bool avoidsMainIdc = param_.serviceType >= 7 && param_.serviceType <= 9;
    if (avoidsMainIdc && !idcId.empty() && idcId == param_.mainIdc && !idcs_.empty()) {
        idcId = idcs_.front().id;
        ipOwner = idcs_.front().ipOwners;
        logInfo("CConf::OnIDCResult, get mainidc, it is wrong, should use other idc, strMyIDC=",
                idcId, " this=", this);
    } else if (!avoidsMainIdc && bestTime > 2000) {
        idcId = param_.mainIdc;
    }
    currentIdc_ = std::move(idcId);
    param_.ipOwner = ipOwner;
    if (status_ == CONF_PINGING) PingAgain();
}

int CArmConf::Ping(uint8_t host) {
    if (status_ == CONF_NONE || status_ > CONF_GETSVR)
        return assertFailed("m_status <= CONF_GETSVR && m_status != CONF_NONE",
                            RESULT_NOT_INITIALIZED);
    logInfo("CConf::Ping, bHost=", host, ",m_bCheckIDC=", !probe_,
            ",ping address=", loggableUrl(param_.albAddress), ",m_strCurrentSvr=", currentServer_,
            ",m_strSetting=", assignment_, " this=", this);

    // An assignment is good for one ping, so it is taken out here. A known server, or an
    // assignment that contains "://", needs no ping: server_ is replayed as the result with that
    // address, and the sink can get its OnPingConfirm before Ping returns. When both are there,
    // currentServer_ wins.
    std::string assignment = std::exchange(assignment_, {});
    if (!currentServer_.empty() || assignment.find("://") != none) {
        PingResult known = server_;
        known.connectServer = currentServer_.empty() ? assignment : currentServer_;
        OnPingResult(std::move(known));
        return RESULT_OK;
    }

    // Zero makes GetIPOwner fall back to param_.ipOwner until an answer has set the owner again.
    server_.ipOwner = 0;
    host_ = host;
    if (host) param_.confFlags |= flagHost;
    status_ = CONF_PINGING;
    if (probe_) return RESULT_OK;
    if (ping_) return RESULT_NOT_INITIALIZED;
    StartPing(IdcText(std::move(assignment)), {});
    return RESULT_OK;
}

void CArmConf::PingAgain() {
    if (const int result = Ping(host_); result != RESULT_OK)
        logWarn("CArmConf::PingAgain, rv=", result, " this=", this);
}

// Builds what the ping asks for: "+" joins an IDC to the host that is wanted, "_" to the one to
// stay away from. With the IDC "a" in server_, the assignment "b_h" gives "b+h" and a bare "h"
// gives "a+h".
std::string CArmConf::IdcText(std::string assignment) const {
    if (const size_t joint = assignment.find('_'); joint != none)
        return assignment.replace(joint, 1, "+");
    if (!assignment.empty()) return server_.idcId + '+' + assignment;
    // A host that was named three times in a row hasn't worked: any other is asked for.
    if (sameServerTries_ > 2 && !server_.idcId.empty() && !server_.hostId.empty())
        return server_.idcId + '_' + server_.hostId;
    return currentIdc_;
}

void CArmConf::PingEx() {
    // Asks for another host than server_.hostId while the connection stays in use. OnPingResult
    // moves the conference only if the answer names another server than currentServer_.
    if (!probe_ && !ping_) StartPing(server_.idcId + '_' + server_.hostId, currentServer_);
}

void CArmConf::StartPing(const std::string& idcText, const std::string& currentServer) {
    ping_ = std::make_unique<CArmPing>(param_.albAddress, param_.albAddress2,
                                       static_cast<IArmPingSink*>(this));
    ping_->SetCurrentServer(currentServer);
    const int result = ping_->BuildRequest({.siteId = param_.siteId,
                                            .confId = param_.confId,
                                            .confName = param_.confName,
                                            .confPassword = param_.confPassword,
                                            .mainIdc = param_.mainIdc,
                                            .serviceType = param_.serviceType,
                                            .userId = param_.userId,
                                            .idc = idcText,
                                            .siteSeats = param_.siteSeats,
                                            .ipOwner = param_.ipOwner,
                                            .startTime = param_.startTime,
                                            .endTime = param_.endTime,
                                            .host = host_ != 0,
                                            .failover = rejoin_});
    logInfo("CConf::Ping,,m_ping=", ping_.get(), ",m_dwSameSvrTryNum=", sameServerTries_,
            ",strIDC=", idcText, ", rv=", result, " this=", this);
}

int CArmConf::StopPing() {
    ping_.reset();
    probe_.reset();
    return RESULT_OK;
}

void CArmConf::OnPingResult(PingResult result) {
    logInfo("CConf::OnPingResult, nResult=", result.result,
            ", strConnectSvr=", result.connectServer, ", strTopSvr=", result.topServer,
            ", nIPOwner=", result.ipOwner, ",strIDCID=", result.idcId, ",hostid=", result.hostId,
            ",m_status=", status_, " this=", this);
    ping_.reset();
    // With a connection the answer matters only if the conference is open and the server is a
    // different one. Any other answer, a failure included, is dropped without telling the sink.
    if (net_) {
        if (status_ == CONF_OPEN && result.result == RESULT_OK &&
            result.connectServer != currentServer_)
            MoveToServer(std::move(result));
        return;
    }
    // The setting is taken even from a failed ping. The sink is called last, when server_ and
    // status_ already hold the new choice.
    TakeSetting(result.setting);
    if (result.result == RESULT_OK) TakeServer(result);
    if (sink_) sink_->OnPingConfirm(result.result);
}

void CArmConf::TakeServer(const PingResult& result) {
    if (result.ipOwner == 0) {
        server_.ipOwner = param_.ipOwner;
    } else {
        // Counts how often in a row the same host was named. The third time makes it 3, and
        // IdcText then asks for another host.
        const bool same = result.idcId == server_.idcId && result.hostId == server_.hostId;
        sameServerTries_ = same ? sameServerTries_ + 1 : 1;
        server_.ipOwner = result.ipOwner;
        server_.idcId = result.idcId;
        server_.hostId = result.hostId;
        // IP_OWNER_EVERY_LINE is noted in server_ alone. The earlier choice stays in currentIdc_
        // and param_.ipOwner for the next ping.
        if (result.ipOwner != IP_OWNER_EVERY_LINE) {
            currentIdc_ = result.idcId;
            param_.ipOwner = result.ipOwner;
        }
    }
    currentServer_ = server_.connectServer = result.connectServer;
    server_.topServer = result.topServer;
    status_ = CONF_GETSVR;
}

// The sink hears of a lost connection and joins again, on the server that is set here.
void CArmConf::MoveToServer(PingResult result) {
    TakeSetting(result.setting);
    // server_ is replaced as a whole, so the setting that TakeSetting has accepted or kept is
    // copied over first. Otherwise a text it refused would come in with the result.
    result.setting = server_.setting;
    server_ = std::move(result);
    currentServer_ = server_.connectServer;
    DropNet(CONF_PINGING);
    CloseRooms(CONF_RESULT_CONNECTION_LOST);
    if (sink_) sink_->OnLeaveIndication(CONF_RESULT_CONNECTION_LOST, 0);
}

void CArmConf::UseAlbAsServer() {
    server_.connectServer = param_.albAddress;
    server_.topServer = param_.albAddress2.empty() ? param_.albAddress : param_.albAddress2;
    if (!IsConnected()) status_ = CONF_GETSVR;
}

void CArmConf::TakeSetting(const std::string& text) {
    // ParseSetting stands first because its side effects are wanted for each text. A refused text
    // is stored only while there is no other.
    if (!text.empty() && (ParseSetting(text) || server_.setting.empty())) server_.setting = text;
}

/// Refuses a text that would change the audio codec, but takes its seats and end time even then.
bool CArmConf::ParseSetting(const std::string& text) {
    size_t position = 0;
    std::string element;
    if (GetXmlElementText(text, position, "license", element, true) != RESULT_OK) return true;
    readNumber(element, "site", param_.siteSeats);
    readNumber(element, "conf", param_.confSeats);
    readNumber(element, "panelist", param_.panelistSeats);
    if (param_.serviceType == 3 || param_.serviceType == 7 || param_.serviceType == 8)
        param_.confFlags |= flagWebcast;

    if (GetXmlElementText(text, position, "time", element, true) != RESULT_OK) return true;
    readNumber(element, "end", param_.endTime);

    // Starting from the current codec lets a text pass that names none. The first codec other than
    // 0 is fixed: once 5 is taken, 5 passes and 6 is refused.
    uint32_t codec = audioCodec_;
    readNumber(xmlElement(text, "audio"), "codec", codec);
    if (audioCodec_ == 0) audioCodec_ = codec;
    return audioCodec_ == static_cast<uint16_t>(codec);
}

int CArmConf::SetISPNet(uint32_t ipOwner, const std::string& idcId) {
    if (!idcId.empty()) {
        if (ipOwner == param_.ipOwner || server_.ipOwner == IP_OWNER_EVERY_LINE ||
            idcId == server_.idcId)
            return RESULT_OK;
        // With "a" listed for owner 2, an ipOwner of 2 or 0 is accepted for "a", and 4 fails.
        const bool known = std::ranges::any_of(idcs_, [&](const IdcInfo& idc) {
            return idc.id == idcId && (ipOwner == 0 || idc.ipOwners == ipOwner);
        });
        if (!known) return RESULT_FAILURE;
        currentIdc_ = idcId;
        param_.ipOwner = ipOwner;
        logInfo("CConf::SetISPNet, IDCID=", idcId, ",m_IPBelong= ", ipOwner, ",m_status= ", status_,
                " this=", this);
    }
    probe_.reset();
    if (status_ < CONF_PINGING) return RESULT_OK;

    sameServerTries_ = 0;
    if (IsConnected()) {
        LoseConnection();
    } else {
        DropNet(CONF_INITED);
        PingAgain();
    }
    return RESULT_OK;
}

int CArmConf::GetIDC(uint32_t& ipOwner, std::string& idcId) const {
    ipOwner = GetIPOwner();
    idcId = server_.idcId;
    return RESULT_OK;
}

void CArmConf::HandleReconnect(const CVmUserReconnectNotify& notice) {
    logInfo("CArmConf::HandleReconnect,userid=", notice.userId, ",type=", notice.kind,
            ",idc=", notice.target, " this=", this);
    const auto ignore = [](std::string_view condition) { assertFailed(condition, RESULT_FAILURE); };
    if (me_ && me_->userId != notice.userId)
        return ignore("!m_userinfo || m_userinfo->m_dwUserID == llUserID");

    switch (notice.kind) {
        case Anywhere:
            return LoseConnection();
        case ToOtherHost:
            if (notice.target.empty() || notice.target == server_.hostId)
                return ignore("m_strHostID != strIDC && !strIDC.empty()");
            assignment_ = notice.target;
            return LoseConnection();
        // The connection stays up while PingEx looks for another host. Without a target it is the
        // present host that is avoided.
        case AwayFromHost:
            sameServerTries_ = 0;
            if (!notice.target.empty()) server_.hostId = notice.target;
            return PingEx();
        case ToAssigned:
            sameServerTries_ = 0;
            assignment_ = notice.target;
            if (assignment_.empty()) return ignore("!m_strSetting.empty()");
            // With the old IDC cleared, IdcText asks for a bare host "h" as "+h", while after
            // ToOtherHost it is still tied to that IDC.
            server_.idcId.clear();
            return LoseConnection();
        default:
            return ignore("FALSE");
    }
}
