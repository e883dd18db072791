
/*
 * Sends the data of a joined conference, joins and leaves its channels and keeps its map of rooms.
 * Outgoing data pass through SendData, which tells the sink when sending gets blocked; OnSend
 * tells it when that is over. Incoming data pass through HandleRoomData to the receiver that
 * channels_ holds for their channel, or wait in earlyData_ for FlushPendingData. Creating or
 * destroying a room only sends a request, and rooms_ changes when the server's answer arrives in
 * the matching handler.
 */
#include "kit/base/core/TextUtil.h"
#include "kit/conference/conf/CArmConf.h"
#include "kit/conference/room/CArmRoom.h"

namespace {

constexpr uint32_t poorBandwidthReport = 0x40000;

} // namespace

int CArmConf::SendData(CDataPackage& package, SendFlags flags) {
    // CONF_LEAVING is the one state after CONF_OPEN. A refusal here leaves sendFailureTime_ and
    // sendBlocked_ untouched, so the sink hears nothing of it.
    if (!net_ || status_ > CONF_OPEN) return RESULT_NOT_INITIALIZED;
    const int result = net_->SendData(package, flags);
    if (result == RESULT_OK) {
        sent_.Add(net_->TakeSentBytes());
        LogBandwidth();
        return RESULT_OK;
    }
    sendFailureTime_ = steadyNow();
    // The exchange turns a run of failures into one report: the first finds false and reports, the
    // later ones find true and stay silent until OnSend has cleared the flag. It is set before the
    // sink is called, so a failing send from inside that call doesn't report again.
    const bool wasBlocked = std::exchange(sendBlocked_, true);
    if (!wasBlocked && sink_) sink_->OnNetworkReport(true, true);
    return result;
}

void CArmConf::OnSend(bool) {
    const bool wasBlocked = std::exchange(sendBlocked_, false);
    if (wasBlocked && sink_) sink_->OnNetworkReport(false, true);
}

void CArmConf::LogBandwidth() {
    const auto now = steadyNow();
    if (now - bandwidthLoggedAt_ < 5s) return;
    bandwidthLoggedAt_ = now;
    logInfo("CConf::CalBW, m_dwRecvBW=", received_.Last(), ", m_dwSendBW=", sent_.Last(),
            " this=", this);
}

void CArmConf::HandleBWReport(const CVmSvrMcuBWReport& report) {
    // Only reports for target 0xFFFF count, and none while noPace_ is set. A bandwidth of 0x40000
    // gives true, which SendData also passes for blocked sending; 0x3FFFF gives false.
    if (noPace_ || report.target != 0xFFFF) return;
    logInfo("CArmConf::HandleBWReport,dwBW=", report.bandwidth, " this=", this);
    if (sink_) sink_->OnNetworkReport(report.bandwidth >= poorBandwidthReport, false);
}

void CArmConf::SetSpeakerChannelNum(uint32_t count) {
    if (net_) net_->SetSpeakerCount(count);
}

int CArmConf::SetOpt(uint32_t option, const void* value) {
    switch (option) {
        case CONF_OPT_DIRECT_SERVER:
            if (*static_cast<const uint8_t*>(value)) UseAlbAsServer();
            return RESULT_OK;
        case CONF_OPT_NO_PACE:
            noPace_ = *static_cast<const uint8_t*>(value);
            logInfo("CConf::SetOpt, m_bNoPaceList=", noPace_, " this=", this);
            if (!net_) return RESULT_OK;
            net_->SetVoiceOnCommand(noPace_);
            if (noPace_) std::ignore = net_->SetBW(0xFFFFFFFF, true);
            else net_->ClearSaved();
            return RESULT_OK;
        case CONF_OPT_HINT:
            return RESULT_OK;
        default:
            return RESULT_NOT_SUPPORTED;
    }
}

// The caller's pointer has to fit the option: a uint32_t for the bandwidths, a std::string for the
// setting. The bandwidth is 0 without a connection or with a fake server.
int CArmConf::GetOpt(uint32_t option, void* value) {
    switch (option) {
        case CONF_OPT_SEND_BW:
        case CONF_OPT_RECV_BW: {
            BandwidthMeter& meter = option == CONF_OPT_SEND_BW ? sent_ : received_;
            *static_cast<uint32_t*>(value) = net_ && !net_->IsFakeServer() ? meter.Get() : 0;
            return RESULT_OK;
        }
        case CONF_OPT_SETTING:
            *static_cast<std::string*>(value) = server_.setting;
            return RESULT_OK;
        default:
            return RESULT_NOT_SUPPORTED;
    }
}

HongbaoIdentity CArmConf::GetHongbaoIdentity() const {
    return {.confId = param_.confId,
            .siteId = param_.siteId,
            .userId = param_.userId,
            .serviceType = param_.serviceType,
            .albAddress = param_.albAddress,
            .userName = me_ ? me_->name : ""};
}

void CArmConf::JoinOwnChannel(NodeId user, IChannelCallback* receiver) {
    if (IsJoined()) std::ignore = channels_.Register(user, toNumber(user), receiver, false);
}

void CArmConf::JoinChannel(NodeId user, const ResourceItem& channel, IChannelCallback* receiver) {
    // Registering comes first, so the receiver is in place when the answer or the data arrive. A
    // channel that is already joined gets the new receiver but no second request; one that is just
    // being left is asked for again.
    if (!IsJoined() || channels_.Register(user, channel.value, receiver, true) != RESULT_OK) return;
    const int result =
        SendUnreported(CVmSvrMcuJoinChannRqst{.userId = user, .joinedChannel = channel.value});
    logInfo("CConf::JoinChannel, dwChannel=", channel.value, ",des=", channel.description,
            ", rv=", result, " this=", this);
}

void CArmConf::JoinChannels(NodeId user, const ResourceList& resources,
                            const std::vector<std::string_view>& names, IChannelCallback* receiver,
                            std::string_view warning) {
    for (const ResourceItem& item : resources) {
        if (item.type != RESOURCE_CHANNEL) continue;
        if (item.description.empty()) logInfo(warning, item.value, " this=", this);
        for (const std::string_view name : names)
            if (equalWithoutCase(item.description, name)) JoinChannel(user, item, receiver);
    }
}

void CArmConf::LeaveChannel(NodeId user, uint32_t channel) {
    // The entry stays, marked as leaving, until the server confirms, and data that arrive
    // meanwhile still reach the receiver. For an unknown channel nothing is sent.
    if (channels_.BeginLeaving(channel)) RequestLeaveChannel(user, channel);
}

bool CArmConf::JoinOrLeaveChannel(NodeId user, const ResourceUpdateItem& update,
                                  IChannelCallback* receiver) {
    if (update.resource.type != RESOURCE_CHANNEL) return false;
    switch (update.action) {
        case UpdateAction::JoinChannel:
            JoinChannel(user, update.resource, receiver);
            return true;
        case UpdateAction::LeaveChannel:
            LeaveChannel(user, update.resource.value);
            return true;
        default:
            return false;
    }
}

void CArmConf::LeaveUserChannels(NodeId user) {
    // Unlike in LeaveChannel the entries are gone at once, so later data find no receiver and the
    // confirmations find nothing to remove. Channels registered without a request are dropped
    // without telling the server.
    for (const uint32_t channel : channels_.RemoveUser(user)) RequestLeaveChannel(user, channel);
}

void CArmConf::RequestLeaveChannel(NodeId user, uint32_t channel) {
    const int result = SendUnreported(CVmSvrMcuLeaveChannRqst{.srcId = user, .channel = channel});
    logInfo("CConf::LeaveChannel, dwChannel=", channel, ", dwUserID=", user, ", rv=", result,
            " this=", this);
}

void CArmConf::HandleChannelJoinConfirm(const CVmSvrMcuJoinChannRspn& confirm) {
    logInfo("CConf::HandleChannelJoinConfirm, channelid=", confirm.joinedChannel,
            ", userid=", confirm.channel, ", result=", confirm.result, " this=", this);
    channels_.Confirm(confirm.joinedChannel, confirm.result);
}

void CArmConf::HandleChannelLeaveConfirm(const CVmSvrMcuLeaveChannRspn& confirm) {
    logInfo("CConf::HandleChannelLeaveConfirm, channelid=", confirm.channel,
            ", result=", confirm.result, " this=", this);
    channels_.ConfirmLeaving(confirm.channel);
}

void CArmConf::HandleRoomData(const CVmPduBase& pdu, uint32_t length) {
    if (IChannelCallback* receiver = channels_.Find(pdu.GetChannelId()))
        return receiver->OnChannelData(pdu);
    if (!earlyData_.Keep(pdu, length))
        logWarn("CConf::HandleRoomData, can't find the channel, id=", pdu.GetChannelId(),
                ", type=", pdu.GetType(), " this=", this);
}

// Messages that still have no receiver are kept again, in their order, unless the connection has
// ended.
void CArmConf::FlushPendingData() {
    // The original length goes along, so a message that is kept a second time counts the same as
    // before.
    for (const auto& [pdu, length] : earlyData_.Take()) HandleRoomData(pdu, length);
}

void CArmConf::OnChannelData(const CVmPduBase& pdu) {
    logWarn("CConf::OnChannelData,WARONG PDU=", pdu.GetType(), " this=", this);
}

int CArmConf::AddRoom(uint32_t roomId, uint32_t roomChannel) {
    if (!IsJoined() || rooms_.contains(roomId)) return RESULT_NOT_INITIALIZED;
    rooms_[roomId] = makeCounted<CArmRoom>(roomId, roomChannel, *this);
    return RESULT_OK;
}

void CArmConf::AddDefaultRoom(uint32_t roomId, uint32_t roomChannel) {
    defaultRoomId_ = roomId;
    // The lock that CloseRooms has saved is handed over once: the exchange resets it, so a later
    // default room starts unlocked unless CloseRooms saves it again. When AddRoom refuses, the
    // saved value stays.
    if (AddRoom(roomId, roomChannel) == RESULT_OK)
        rooms_[roomId]->SetLocked(std::exchange(defaultRoomWasLocked_, false));
}

void CArmConf::CloseRooms(int reason) {
    // The channels go first, so a room that leaves them while it closes finds no entry and sends
    // no request.
    channels_.Clear();
    // The map is emptied before the rooms are told. A call back from OnConferenceGone finds no
    // rooms and can't disturb the loop, which runs over the map that was taken out.
    for (const auto& [id, room] : std::exchange(rooms_, {})) {
        if (id == defaultRoomId_) defaultRoomWasLocked_ = room->IsLocked();
        room->OnConferenceGone(reason);
    }
}

int CArmConf::CreateRoom(const ResourceList& resources) {
    // Asking for a room needs CONF_OPEN, although AddRoom accepts one from CONF_JOINED on. The
    // room itself is made by HandleRoomCreatConfirm.
    if (status_ != CONF_OPEN)
        return assertFailed("RV_SUCCEEDED(CheckStatus(CONF_OPEN))", RESULT_NOT_INITIALIZED);
    return SendUnreported(CVmSvrCreateRoomRqst{
        .srcId = node_, .channel = roomControlChannel_, .owner = node_, .resources = resources});
}

int CArmConf::DestroyRoom(uint32_t roomId) {
    if (!rooms_.contains(roomId)) return RESULT_NOT_FOUND;
    return SendUnreported(CVmSvrDestoryRoomRqst{
        .srcId = node_, .channel = roomControlChannel_, .nodeId = node_, .roomId = roomId});
}

int CArmConf::GetRoom(uint32_t roomId, CSmartPointerT<IVMRoom>& room) {
    const auto found = rooms_.find(roomId);
    if (found == rooms_.end()) return RESULT_NOT_FOUND;
    room = found->second;
    return RESULT_OK;
}

void CArmConf::HandleRoomCreatConfirm(const CVmSvrCreateRoomRspn& confirm) {
    if (confirm.result != RESULT_OK || AddRoom(confirm.roomId, confirm.roomChannel) != RESULT_OK)
        logWarn("CConf::HandleRoomCreatConfirm, can't create the room this=", this);
    if (sink_) sink_->OnRoomCreateConfirm(confirm.result, confirm.roomId, confirm.resources);
}

void CArmConf::HandleRoomCreateNotify(const CVmCreateRoomNotify& notice) {
    for (const CRoomInfo& room : notice.rooms)
        if (AddRoom(room.roomId, room.roomChannel) == RESULT_OK && sink_)
            sink_->OnRoomCreateIndication(room.owner, room.roomId, room.resources);
}

void CArmConf::HandleRoomDestroyConfirm(const CVmSvrDestoryRoomRspn& confirm) {
    // The room leaves the map first, so a call back from OnConferenceGone no longer finds it. The
    // extracted node still holds its reference to the room until the method ends.
    const auto removed = rooms_.extract(confirm.roomId);
    if (!removed) return;
    removed.mapped()->OnConferenceGone(confirm.result);
    if (!sink_) return;
    // The sink gets a confirmation when this node destroyed the room, and an indication when
    // another one did.
    if (confirm.nodeId == node_)
        sink_->OnRoomDestroyConfirm(confirm.roomId, confirm.result, confirm.nodeId);
    else sink_->OnRoomDestroyIndication(confirm.roomId, confirm.result, confirm.nodeId);
}

void CArmConf::HandleRoomRegister(const CVmSvrRegisterRoomRspn& confirm) {
    const auto found = rooms_.find(confirm.roomId);
    if (found != rooms_.end()) return found->second->HandleRegisterConfirm(confirm);
    logWarn("CConf::HandleRoomRegister, can't find the room, id=", confirm.roomId, " this=", this);
}
