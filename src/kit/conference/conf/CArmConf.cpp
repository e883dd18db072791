/*
 * Takes one user through a conference: join over a command transport, bind a data transport,
 * exchange data, leave. Each step starts when the answer to the last one arrives, and status_
 * decides which answers still count, so a late one is dropped. Join opens the command transport,
 * OnTransportReady sends the request, HandleJoinResponse enters the conference and connects the
 * data transport, and HandleBindDataResponse opens it for sending. Endings go through DropNet,
 * mostly by way of Disconnect, which settles the state before the sink is told. OnReceive feeds
 * the handlers and passes what they don't take to the rooms.
 */
#include "kit/conference/conf/CArmConf.h"

#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/conference/common/Addresses.h"
#include "kit/conference/room/CArmRoom.h"

namespace {

constexpr int reasonBindFailed = 258;

// The first token that reaches a conference stays there, and every join is answered with it:
// another value than last time means that the conference was set up anew.
ResourceItem failoverToken() {
    return {.type = RESOURCE_TOKEN,
            .description = "ConfToken_ID_FOR_failOVER",
            .value = secondsSince1970()};
}

// If several items carry the type, the last one wins; without one the result is 0.
uint32_t rootTimeIn(const ResourceList& resources) {
    uint32_t time = 0;
    for (const ResourceItem& item : resources)
        if (item.type == RESOURCE_ROOT_TIME) time = item.value;
    return time;
}

} // namespace

CArmConf::CArmConf() { CRelativeTimeStamp::Instance(); }

CArmConf::~CArmConf() { logInfo("CConf::~CConf this=", this); }

void CArmConf::OnLastRelease() {
    // Cleared first, so that the teardown below has no sink to report to.
    sink_ = nullptr;
    probe_.reset();
    cache_.Close();
    Disconnect(CONF_NONE, RESULT_OK);
}

int CArmConf::Init(IGCCSink* sink, const ConfParam& param, const std::vector<IdcInfo>& idcs) {
    if (!sink) return assertFailed("pSink", RESULT_INVALID_ARGUMENT);
    // A conference that has gone back to CONF_INITED or CONF_NONE can be set up again, but not one
    // that is further along.
    if (status_ > CONF_INITED) return assertFailed("m_status<=CONF_INITED", RESULT_NOT_INITIALIZED);
    logInfo("CConf::Init, m_strConfID=", param.confId, ", userid=", param.userId,
            ", alb=", loggableUrl(param.albAddress), ", seats=", param.siteSeats, "/",
            param.confSeats, "/", param.panelistSeats, ", servicetype=", param.serviceType,
            ", flag=", param.confFlags, ", mainidc=", param.mainIdc, " this=", this);

    sink_ = sink;
    param_ = param;
    if (param_.mainIdc.empty()) param_.mainIdc = param.defaultIdc;
    // With a list to choose from, the current one stays empty here; without a list the default is
    // taken at once.
    currentIdc_ = idcs.empty() ? param.defaultIdc : "";
    server_.ipOwner = 0;
    status_ = CONF_INITED;
    SetPingInfo(idcs);
    return RESULT_OK;
}

// Needs CONF_GETSVR. The request itself can't go out before the command transport is ready, so the
// resources and the user are kept in members for SendJoinRequest. A failure in here is told by the
// return value alone, without OnJoinConfirm.
int CArmConf::Join(const ResourceList& resources, const ResourceList& roomResources,
                   const MeetingUserInfo* me) {
    if (status_ != CONF_GETSVR)
        return assertFailed("RV_SUCCEEDED(CheckStatus(CONF_GETSVR))", RESULT_NOT_INITIALIZED);
    logInfo("CConf::Join, dwResourceNum=", resources.size(),
            ", dwDefaultRomResourceNum=", roomResources.size(), " this=", this);
    ping_.reset();

    const bool longVoiceLimit = param_.serviceType == 0 || param_.serviceType == 9;
    net_ = makeCounted<CArmNet>(param_.confId, static_cast<IArmNetSink*>(this), longVoiceLimit);
    net_->SetVoiceOnCommand(noPace_);
    CNetAddress server;
    int result = server.Set(server_.connectServer);
    // An address that can't be parsed ends in the same branch as a transport that can't be
    // created.
    if (result == RESULT_OK) result = net_->CreateCmdTransport(server, {});
    if (result != RESULT_OK) {
        logInfo("CConf::Join, can't create cmd transport this=", this);
        Disconnect(CONF_GETSVR, result);
        return result;
    }

    resources_ = resources;
    roomResources_ = roomResources;
    roomResources_.push_back(failoverToken());
    logInfo("CConf::Join, tokn=", roomResources_.back().value, " this=", this);
    // Without a user, the one from an earlier join stays in place.
    if (me) me_ = *me;
    status_ = CONF_CONNECTING;
    AwaitAnswer();
    return RESULT_OK;
}

void CArmConf::OnTransportReady(int result, bool command) {
    if (!command) return OnDataTransportReady(result);
    if (result == RESULT_OK) return SendJoinRequest();
    // The status is back at CONF_GETSVR before the sink hears of the failure, so its callback
    // finds a conference on which Join is allowed. The sink gets CONF_RESULT_CANT_CONNECT whatever
    // the transport's own result was.
    Disconnect(CONF_GETSVR, result);
    if (sink_) sink_->OnJoinConfirm({.result = CONF_RESULT_CANT_CONNECT});
}

void CArmConf::SendJoinRequest() {
    // The flag goes into param_ itself and so stays for later attempts too.
    if (rejoin_) param_.confFlags |= flagRejoin;
    logInfo("CConf::OnTransportReady,m_bClientRejoin=", rejoin_,
            ", m_param.m_dwConfFlag=", param_.confFlags, " this=", this);
    CVmSvrJoinConfRqst request{.confId = param_.confId,
                               .confName = param_.confName,
                               .confPassword = param_.confPassword,
                               .siteId = param_.siteId,
                               .confSeats = param_.confSeats,
                               .panelistSeats = param_.panelistSeats,
                               .userId = param_.userId,
                               .ipOwner = param_.ipOwner,
                               .serviceType = param_.serviceType,
                               .topServer = withoutScheme(server_.topServer),
                               .connectServer = withoutScheme(server_.connectServer),
                               .startTime = param_.startTime,
                               .endTime = param_.endTime,
                               .confFlags = param_.confFlags,
                               .joinOption = param_.joinOption,
                               .confResources = resources_,
                               .roomResources = roomResources_};
    if (me_) request.SetUser(*me_);
    // Set before sending, as HandleJoinResponse accepts an answer in this status alone, and
    // LoseConnection reports a failed send as a failed join because of it.
    status_ = CONF_JOIN_SENT;
    AwaitAnswer();
    if (SendUnreported(request) != RESULT_OK) LoseConnection();
}

void CArmConf::HandleJoinResponse(const CVmSvrJoinConfRspn& answer) {
    logInfo("CConf::HandleJoinResponse, result=", answer.result, " this=", this);
    if (status_ != CONF_JOIN_SENT) return;
    // Cleared for a refusal too; EnterConference works it out anew from the token.
    failover_ = false;
    if (answer.result == RESULT_OK) {
        EnterConference(answer);
    } else {
        // A refusal leads back to CONF_GETSVR, where Join may be called again.
        Disconnect(CONF_GETSVR, answer.result);
    }
    // The sink is told of success and refusal alike. On success the data transport has merely been
    // asked for by now, and CONF_OPEN follows with the answer to the bind request.
    if (!sink_) return;
    sink_->OnJoinConfirm({.result = answer.result,
                          .node = answer.nodeId,
                          .confChannel = answer.leaveChannel,
                          .roomControlChannel = answer.roomControlChannel,
                          .resources = answer.confResources,
                          .defaultRoomId = answer.roomId,
                          .defaultRoomChannel = answer.roomChannel,
                          .roomResources = answer.roomResources});
}

void CArmConf::EnterConference(const CVmSvrJoinConfRspn& answer) {
    status_ = CONF_JOINED;
    // From here on, join requests carry flagRejoin.
    rejoin_ = true;
    node_ = answer.nodeId;
    leaveChannel_ = answer.leaveChannel;
    roomControlChannel_ = answer.roomControlChannel;
    logInfo("CConf::HandleJoinResponse, m_nodeID=", node_,
            ", resource num=", answer.confResources.size(), " this=", this);
    for (const ResourceItem& item : answer.roomResources) {
        if (item.type != RESOURCE_TOKEN) continue;
        // A first join has no earlier token and is no failover. After that, 1000 followed by 1000
        // is the same conference, and 1000 followed by 2000 a new one.
        failover_ = lastToken_ && lastToken_ != item.value;
        logInfo("CConf::HandleJoinResponse, dwToken=", item.value,
                ", lasttoken=", lastToken_.value_or(0), ", m_bFailover=", failover_,
                " this=", this);
        lastToken_ = item.value;
    }

    earlyData_.Open();
    // Kept as the yardstick by which VerifyRootTime2Svr later judges whether an answer was slow.
    joinHalfRtt_ = net_->GetRtt() / 2;
    // Forced, so the clock is set from the join answer however long it took. This also sends the
    // first check and starts the exchange that HandleRootTime continues.
    VerifyRootTime2Svr(rootTimeIn(answer.confResources), joinHalfRtt_, true);
    JoinOwnChannel(node_, this);
    JoinChannels(node_, answer.confResources, {"GEN_CONF_DEF_CHANN"}, this,
                 "CConf::HandleJoinResponse,wrong channel description, id=");
    AddDefaultRoom(answer.roomId, answer.roomChannel);

    // Must come before ConnectData, because OnDataTransportReady ignores a result in any other
    // status, and a failure may reach it within that very call.
    status_ = CONF_BINDING;
    dataTries_ = 0;
    ConnectData();
}

void CArmConf::ConnectData() {
    // Counts the first try as well as the repeats that dataRetryTimer_ starts.
    ++dataTries_;
    AwaitAnswer();
    CNetAddress server;
    int result = server.Set(server_.connectServer);
    if (result == RESULT_OK) result = net_->CreateDataTransport(server, {});
    // A try that fails at once is treated like one that fails later, so both share the limit and
    // the pause.
    if (result != RESULT_OK) OnDataTransportReady(result);
}

void CArmConf::OnDataTransportReady(int result) {
    if (status_ != CONF_BINDING) return;
    if (result == RESULT_OK) {
        logInfo("CConf::OnTransportReady, m_status=", status_, " this=", this);
        // The new transport has to be tied to the node that the join answer assigned. The status
        // stays CONF_BINDING until the server confirms this.
        const CVmSvrBindDataChannRqst bind{.nodeId = node_, .confId = param_.confId};
        if (SendUnreported(bind, CArmNet::commandOnData) != RESULT_OK) LoseConnection();
    } else if (dataTries_ < 3) {
        dataRetryTimer_.Schedule(this, 1s, 1);
    } else {
        logWarn("CConf::OnTransportReady,can't create data transport, try number=", dataTries_,
                " this=", this);
        // Goes to CONF_INITED, not CONF_GETSVR, so Join is refused until a server has been asked
        // for again.
        Disconnect(CONF_INITED, CONF_RESULT_CANT_CONNECT);
        if (sink_) sink_->OnLeaveIndication(CONF_RESULT_CANT_CONNECT, 0);
    }
}

void CArmConf::HandleBindDataResponse(const CVmSvrBindDataChannRspn& answer) {
    if (status_ != CONF_BINDING) return;
    if (answer.result != RESULT_OK) {
        logWarn("CConf::HandleBindDataResponse,can't bind the data this=", this);
        // A reason other than 0 makes Leave drop the connection at once, without a request to the
        // server, and LoseConnection informs the sink.
        std::ignore = Leave(reasonBindFailed, false);
        return;
    }
    logInfo("CConf::HandleBindDataResponse, BIND the data transport,m_sttatus=", status_,
            " this=", this);
    status_ = CONF_OPEN;
    answerTimer_.Cancel();
    dataRetryTimer_.Cancel();
    // What was refused for want of a data transport can be sent from here on.
    OnSend(false);
}

// What happens depends on the reason and on how far the join has come. A reason other than 0 cuts
// the connection, before a join there is nothing to leave, a join under way is dropped without a
// callback, and a joined conference asks the server and waits for HandleLeaveConfirm. A second
// call while leaving changes nothing and returns RESULT_OK.
int CArmConf::Leave(int reason, bool closeConference) {
    logInfo("CConf::Leave, m_status=", status_, ", bClose=", closeConference, ", dwReason=", reason,
            " this=", this);
    if (reason != 0) {
        LoseConnection(CONF_NONE);
    } else if (status_ <= CONF_GETSVR) {
        // With a later status, SetISPNet would ask for a server, and that would join again.
        status_ = std::min(status_, CONF_INITED);
        StopPing();
        return RESULT_NOT_INITIALIZED;
    } else if (status_ < CONF_JOINED) {
        DropNet(CONF_INITED);
    } else if (status_ != CONF_LEAVING) {
        logInfo("CConf::Leave, CVmSvrLeaveConfRqst dwReason ", closeConference, " this=", this);
        // Lets the handlers and LoseConnection tell a leave that was asked for from one that comes
        // from outside.
        status_ = CONF_LEAVING;
        // A pending retry would otherwise connect the data transport again in the middle of
        // leaving.
        dataRetryTimer_.Cancel();
        AwaitAnswer();
        net_->ClearSaved();
        return SendUnreported(CVmSvrLeaveConfRqst{
            .srcId = node_, .channel = leaveChannel_, .closeConference = closeConference});
    }
    return RESULT_OK;
}

void CArmConf::HandleLeaveConfirm(const CVmSvrLeaveConfRspn& confirm) {
    // Confirmations that name another node are ignored.
    if (confirm.nodeId != node_) return;
    logInfo("CConf::HandleLeaveConfirm this=", this);
    // Read before Disconnect, which overwrites the status.
    const bool asked = status_ == CONF_LEAVING;
    Disconnect(CONF_INITED, CONF_RESULT_CONNECTION_LOST);
    // The sink is given up when the leave was asked for or the result is 0. An unasked
    // confirmation with another result keeps it, so it can hear of what follows. The local copy
    // carries the last call, as sink_ may be empty by then.
    IGCCSink* sink = asked || confirm.result == 0 ? std::exchange(sink_, nullptr) : sink_;
    if (!sink) return;
    if (asked) sink->OnLeaveConfirm(confirm.result);
    else sink->OnLeaveIndication(confirm.result, toNumber(confirm.srcId));
}

void CArmConf::HandleConfClosed(const CVmSvrConfCloseNotify& notice) {
    logInfo("CConf::HandleConfClosed this=", this);
    const bool asked = status_ == CONF_LEAVING;
    // Unlike after a leave confirmation, the status falls to CONF_NONE and the sink is given up in
    // every case, since the conference itself has ended.
    Disconnect(CONF_NONE, notice.reason);
    IGCCSink* sink = std::exchange(sink_, nullptr);
    if (!sink) return;
    if (asked) sink->OnLeaveConfirm(notice.reason);
    else sink->OnLeaveIndication(notice.reason, notice.detail);
}

void CArmConf::OnTransportOver(int reason, bool command) {
    logWarn("CConf::OnTransportOver, bCmd=", command, ", nReason=", reason, ", m_status=", status_,
            " this=", this);
    // Losing either transport ends the whole connection; neither is replaced by itself.
    LoseConnection();
}

// The sink hears of the loss in the form that fits what it was waiting for: a failed join up to
// CONF_JOINED, a completed leave while leaving, otherwise an unexpected leave. Up to CONF_GETSVR
// it hears nothing. The old status is saved first because Disconnect replaces it.
void CArmConf::LoseConnection(Status next) {
    const Status was = status_;
    Disconnect(next, CONF_RESULT_CONNECTION_LOST);
    if (!sink_ || was <= CONF_GETSVR) return;
    if (was <= CONF_JOINED) return sink_->OnJoinConfirm({.result = CONF_RESULT_CONNECTION_LOST});
    // The leave counts as done, with or without the server's confirmation.
    if (was == CONF_LEAVING) return sink_->OnLeaveConfirm(RESULT_OK);
    sink_->OnLeaveIndication(CONF_RESULT_CONNECTION_LOST, toNumber(node_));
}

/// The next join will ask for a server anew.
void CArmConf::Disconnect(Status next, int roomReason) {
    currentServer_.clear();
    DropNet(next);
    CloseRooms(roomReason);
}

// A failover ping goes with its connection: its answer would start a join that nobody asked for.
void CArmConf::DropNet(Status next) {
    status_ = next;
    // net_ is emptied before Close, so that whatever looks at it during that call finds no
    // connection.
    if (const auto net = std::exchange(net_, nullptr)) net->Close();
    ping_.reset();
    answerTimer_.Cancel();
    dataRetryTimer_.Cancel();
    earlyData_.Drop();
    // Interrupted, not closed as in OnLastRelease: the blocks are to survive until a rejoin.
    cache_.Interrupt();
}

void CArmConf::OnTimer(CTimerWrapper* timer) {
    if (timer == &dataRetryTimer_) return ConnectData();
    // Reached for timers other than the retry timer, which means an answer that didn't come in
    // time.
    OnAnswerMissing();
}

void CArmConf::OnReceive(CDataPackage& package, bool) {
    const uint32_t length = package.GetPackageLength();
    // Counted before decoding, so that a package that can't be decoded still adds to the measured
    // bandwidth.
    received_.Add(length);
    LogBandwidth();

    CVmPduBase pdu;
    if (const int result = CVmPduBase::DecodePdu(package, pdu); result != RESULT_OK) {
        logWarn("CConf::OnReceive, can't decode the data,rv =", result, " this=", this);
        return;
    }
    // The handler is chosen by the type of message it takes. Those listed concern the conference
    // as a whole; what none of them accepts is left to the rooms.
    const bool mine = pdu.Dispatch(
        this, &CArmConf::HandleJoinResponse, &CArmConf::HandleBindDataResponse,
        &CArmConf::HandleLeaveConfirm, &CArmConf::HandleLeaveConfirmEx, &CArmConf::HandleConfClosed,
        &CArmConf::HandleRootTime, &CArmConf::HandleReconnect, &CArmConf::HandleRoomCreatConfirm,
        &CArmConf::HandleRoomCreateNotify, &CArmConf::HandleRoomDestroyConfirm,
        &CArmConf::HandleRoomRegister, &CArmConf::HandleChannelJoinConfirm,
        &CArmConf::HandleChannelLeaveConfirm, &CArmConf::HandleBWReport);
    if (!mine) HandleRoomData(pdu, length);
}

// Every answer is followed by a new check: the server paces the exchange.
void CArmConf::HandleRootTime(const CVmSvrRealtimeStampSyncSet& time) {
    // The server returns the tick of the check it answers, so the difference is the round trip:
    // sent at 1000 and answered at 1200 gives 100 each way. Once the conference isn't joined, no
    // further check is sent and the exchange ends.
    if (IsJoined()) VerifyRootTime2Svr(time.rootTime, (GetTickCount() - time.tick) / 2, false);
}

// An answer that was slow says little about the time.
void CArmConf::VerifyRootTime2Svr(uint32_t rootTime, uint32_t halfRtt, bool force) {
    CRelativeTimeStamp& clock = CRelativeTimeStamp::Instance();
    // The limit is four times the half round trip of the join, but at least 500 ms: 50 ms at the
    // join allows 500, 200 ms allows 800. The server's time was read half a round trip ago, so
    // that much is added to it.
    if (force || halfRtt <= std::max(4 * joinHalfRtt_, 500u))
        clock.SetRootTimestamp(rootTime + halfRtt);
    const CVmSvrRealtimeStampSyncCheck check{clock.GetTimeStamp(), GetTickCount()};
    // Sent even when the answer was too slow to set the clock, as the exchange would stop without
    // it. A failed send is merely logged.
    const int result = SendUnreported(check);
    logInfo("CConf::VerifyRootTime2Svr, dwCurrentRTT=", halfRtt, ", nRootTime=", rootTime,
            ", dwCurrentTimeStamp=", check.timeStamp, ", current=", check.tick, ", rv=", result,
            " this=", this);
}
