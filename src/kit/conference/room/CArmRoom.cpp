/*
 * Turns the calls of the room's user into messages and hands them to the conference, which does
 * the sending. A room must get its sink through Init, then Register, and counts as open only when
 * the server has confirmed; many requests are refused before that. The return value tells only
 * whether a request went out, while the outcome comes later through the sink. Unregister and the
 * loss of the conference both pass through ShutDown, which ends the timers, the send monitor and
 * the sessions together.
 */
#include "kit/conference/room/CArmRoom.h"

#include <charconv>

#include "kit/conference/room/SharedData.h"

namespace {

constexpr uint16_t rememberedResource = 1;

/// The digits as one number; 0 when that doesn't fit a user id.
UserId userOfNumber(std::string phoneNumber) {
    // Leaves only digits, so "+1 (555) 010-0123" becomes 15550100123.
    std::erase_if(phoneNumber, [](char c) { return c < '0' || c > '9'; });
    int64_t number = 0;
    // On no digits or on overflow from_chars leaves number as it was, which is why it must start
    // at 0.
    std::from_chars(phoneNumber.data(), phoneNumber.data() + phoneNumber.size(), number);
    return UserId(number);
}

// Hides the four characters before the last four: "123456789" has 9, so the replacement starts at
// 1 and gives "1****6789". Anything shorter than 9 comes back unchanged.
std::string shownNumber(std::string phoneNumber) {
    if (phoneNumber.size() >= 9) phoneNumber.replace(phoneNumber.size() - 8, 4, "****");
    return phoneNumber;
}

} // namespace

CArmRoom::CArmRoom(uint32_t roomId, uint32_t serverId, CArmConf& conf)
    : roomId_(roomId), serverId_(serverId), conf_(&conf) {
    logInfo("CRoom::CRoom, roomid=", roomId, " this=", this);
}

CArmRoom::~CArmRoom() { logInfo("CRoom::~CRoom this=", this); }

int CArmRoom::Init(IVMRoomSink* sink) {
    // Works once per room, as no later step sets the status back to ROOM_NONE.
    if (status_ != ROOM_NONE) return assertFailed("m_status == ROOM_NONE", RESULT_NOT_INITIALIZED);
    if (!sink) return assertFailed("pSink", RESULT_INVALID_ARGUMENT);
    sink_ = sink;
    status_ = ROOM_INITED;
    return RESULT_OK;
}

void CArmRoom::Detach() {
    sink_ = nullptr;
    if (hongbao_) hongbao_->Detach();
}

int CArmRoom::Register(uint32_t flags, const MeetingUserInfo& me) {
    if (status_ != ROOM_INITED)
        return assertFailed("m_status == ROOM_INITED", RESULT_NOT_INITIALIZED);
    if (!conf_) return RESULT_NOT_INITIALIZED;
    // What the last registration learned is dropped: NotifyRoster fails until Enter finds the
    // channel again, and sessions wait for a new roster.
    channel_ = noChannel;
    registerFlags_ = flags;
    rosterSeen_ = false;
    heldSessions_.reset();
    // The answer may go to the sender, who has no id in the room before it.
    const NodeId sender = conf_->GetMyNode();
    const int result = Send(CVmSvrRegisterRoomRqst{sender, serverId_, roomId_, flags, me});
    // The status is still ROOM_INITED here, so the caller may try again after a failed send.
    if (result != RESULT_OK) return result;
    status_ = ROOM_REGISTERING;
    // If no answer comes within 30 s, OnTimer tells the conference. HandleRegisterConfirm and
    // ShutDown cancel the timer.
    registerTimer_.Schedule(this, 30s, 1);
    return RESULT_OK;
}

int CArmRoom::Unregister(int reason) {
    if (status_ != ROOM_OPEN) return RESULT_NOT_INITIALIZED;
    // The request can follow the shutdown because Send asks only for a conference, not for an open
    // room.
    ShutDown(ROOM_UNREGISTERED);
    return Send(CVmSvrUnRegisterRoomRqst{me_, serverId_, roomId_, reason});
}

void CArmRoom::OnConferenceGone(int reason) {
    // The pointer is cleared before anything else is called, so a request made from one of the
    // calls below fails instead of reaching the conference.
    if (CArmConf* conf = std::exchange(conf_, nullptr)) conf->ForgetReceiver(this);
    if (sequences_) sequences_->Close();
    if (hongbao_) hongbao_->Detach();
    // Although this status would allow Register, the check for the conference there still refuses
    // it.
    ShutDown(ROOM_INITED);
    if (sink_) sink_->OnRoomClosed(reason, me_);
}

// Takes the monitor and the sessions out of the members before calling them. A call back into the
// room then finds no monitor and an empty map, and the loop runs over a local map that nobody else
// can change and that keeps the sessions alive until all are closed.
void CArmRoom::ShutDown(Status next) {
    status_ = next;
    heldTimer_.Cancel();
    registerTimer_.Cancel();
    heldSessions_.reset();
    ISendMonitor* monitor = std::exchange(monitor_, nullptr);
    const auto sessions = std::exchange(sessions_, {});
    if (monitor) monitor->OnRoomClosed(roomId_);
    for (const auto& [type, session] : sessions) session->Close(0);
}

int CArmRoom::NotifyRoster(const MeetingUserInfo& me) {
    // The roster goes to the channel found in Enter, so a confirmed registration without such a
    // channel fails here too.
    if (channel_ == noChannel) return RESULT_NOT_INITIALIZED;
    return Send(CVmRosterNotifyRoom{me_, channel_, {{UpdateAction::Modify, me}}},
                SendFlags::Command | SendFlags::Reliable);
}

int CArmRoom::SetUserRole(uint32_t role, NodeId user) {
    return SendWhenOpen(CVmSvrSetUserRoleRoomRqst{me_, serverId_, user, role});
}

int CArmRoom::SetUserPrivilege(uint64_t privilege, NodeId user) {
    return SendWhenOpen(CVmSvrSetUserPriRoomRqst{me_, serverId_, user, privilege});
}

int CArmRoom::SetUserStatus(uint32_t status, NodeId user) {
    return Send(CVmUserStatusRoomRqst{me_, serverId_, user, status});
}

int CArmRoom::SetUserSort(uint64_t order, NodeId user) {
    return Send(CVmSvrSetUserSortRoomRqst{me_, serverId_, user, order});
}

int CArmRoom::EjectUser(NodeId user) {
    return SendWhenOpen(CVmRoomEjectUserRqst{me_, toNumber(user), user});
}

int CArmRoom::EjectUserEx(NodeId user, uint32_t value) {
    return SendWhenOpen(CVmSvrRoomEjectUser_rqst{me_, channel_, user, 0, value});
}

int CArmRoom::UpdateResource(const std::vector<ResourceUpdateItem>& updates) {
    if (status_ != ROOM_OPEN) return RESULT_NOT_INITIALIZED;
    CVmUpdateResourceRoomRqst request{.srcId = me_, .channel = roomId_};
    for (const ResourceUpdateItem& update : updates) {
        // Remembered for GetOpt with ROOM_OPT_RESOURCE_VALUE; the update itself still goes on as
        // usual.
        if (update.resource.type == rememberedResource) resourceValue_ = update.resource.value;
        // Joining or leaving a channel is the conference's business. What it takes over is left
        // out of the request to the server.
        if (!conf_->JoinOrLeaveChannel(me_, update, this)) request.updates.push_back(update);
    }
    return Send(request);
}

int CArmRoom::LockRoom(bool lock) {
    if (status_ != ROOM_OPEN) return RESULT_NOT_INITIALIZED;
    // Set before the send, so the wish outlives a send that fails and is repeated after a
    // failover.
    locked_ = lock;
    return Send(CVmSvrRoomLockRqst{me_, roomId_, lock});
}

int CArmRoom::Publish(uint32_t state, uint32_t parameter) {
    return Send(CVmSvrRoomPublish_Rqst{me_, serverId_, state, parameter});
}

int CArmRoom::Record(uint32_t state) {
    if (state == 0) return assertFailed("nType != NONE", RESULT_FAILURE);
    return Send(CVmSvrRoomRecord_Rqst{me_, serverId_, state});
}

int CArmRoom::SetToken(const MeetingToken& token, bool clientOwner) {
    logInfo("CArmRoom::SetToken,strTokenName=", token.name, ", set=", token.set,
            ", desc=", token.description, ", clientOwner=", clientOwner, ", userid=", me_,
            " this=", this);
    // A token set for the client carries my id as owner, any other one NO_OWNER.
    return Send(CVmSvrRoomToken_Rqst{me_, serverId_, clientOwner ? me_ : NO_OWNER, token.name,
                                     token.description, token.set});
}

int CArmRoom::SetRoomData(const std::string& key, const std::string& value) {
    return Send(CVmSvrRoomUserData_Rqst{me_, serverId_, key, value});
}

int CArmRoom::SetRoomDataInt(const std::string& key, uint64_t value) {
    // The prefix marks the value as a number; the receiving side gives the same prefix to
    // tellUserData.
    return SetRoomData(ROOM_NUMBER_PREFIX + key, std::to_string(value));
}

int CArmRoom::SendData(uint32_t destination, SendFlags flags, CDataPackage data, bool reliable,
                       uint32_t extra) {
    if (status_ != ROOM_OPEN) return RESULT_NOT_INITIALIZED;
    // The monitor must come first: it sees the flags without the Reliable bit added below, and the
    // data before it is moved into the message.
    if (monitor_) monitor_->OnSendData(ISendMonitor::roomData, destination, flags, data, extra);
    if (reliable) flags |= SendFlags::Reliable;
    // The flags are passed twice, once inside the message for the receiver and once to steer the
    // sending.
    return Send(CVmSvrRoomappData{me_, destination, flags, std::move(data)}, flags);
}

int CArmRoom::CreateSession(uint16_t type, const ResourceList& resources) {
    // For a session that exists already nothing is sent, so no confirmation will follow this
    // success.
    if (status_ == ROOM_OPEN && sessions_.contains(type)) return RESULT_OK;
    return SendWhenOpen(CVmSvrRoomCreateSessRqst{me_, roomId_, type, resources});
}

int CArmRoom::DestroySession(uint16_t type, int reason) {
    return SendWhenOpen(CVmSvrRoomDestorySessRqst{me_, roomId_, type, reason});
}

int CArmRoom::GetSession(uint16_t type, CSmartPointerT<IVMSession>& session) {
    const auto found = sessions_.find(type);
    if (found == sessions_.end()) return RESULT_NOT_FOUND;
    // AddSession gives a new session no monitor, and ShareMonitor reaches only those that exist at
    // the time. One that was added later gets it here.
    found->second->SetSendMonitor(monitor_);
    session = found->second;
    return RESULT_OK;
}

// The option decides how value is read: the two cache options need a valid pointer to a uint32_t,
// while the hint goes to the conference as it is. The file and the block are set one by one and
// together name the entry that GetOpt fetches.
int CArmRoom::SetOpt(uint32_t option, const void* value) {
    switch (option) {
        case ROOM_OPT_CACHE_FILE:
            cacheBlock_.fileHandle = *static_cast<const uint32_t*>(value);
            return RESULT_OK;
        case ROOM_OPT_CACHE_BLOCK:
            cacheBlock_.blockId = *static_cast<const uint32_t*>(value);
            return RESULT_OK;
        case CONF_OPT_HINT:
            return conf_ ? conf_->SetOpt(option, value) : RESULT_OK;
        default:
            return RESULT_NOT_SUPPORTED;
    }
}

int CArmRoom::GetOpt(uint32_t option, void* value) {
    switch (option) {
        case ROOM_OPT_RESOURCE_VALUE:
            *static_cast<uint32_t*>(value) = resourceValue_;
            return RESULT_OK;
        // Hands out a pointer to the package rather than a copy; without a conference it is null.
        case ROOM_OPT_CACHE_DATA:
            *static_cast<const CDataPackage**>(value) =
                conf_ ? conf_->GetCache().GetCacheData(cacheBlock_) : nullptr;
            return RESULT_OK;
        default:
            return RESULT_NOT_SUPPORTED;
    }
}

int CArmRoom::SetSendMonitor(ISendMonitor* monitor) {
    // A second monitor is refused until ClearSendMonitor or ShutDown has removed the first.
    if (monitor_) return RESULT_NOT_INITIALIZED;
    ShareMonitor(monitor);
    return RESULT_OK;
}

int CArmRoom::ClearSendMonitor() {
    if (!monitor_) return RESULT_NOT_INITIALIZED;
    ShareMonitor(nullptr);
    return RESULT_OK;
}

void CArmRoom::ShareMonitor(ISendMonitor* monitor) {
    monitor_ = monitor;
    for (const auto& [type, session] : sessions_) session->SetSendMonitor(monitor);
}

// Neither the number, nor the name, nor the id that is made of the number goes into the log.
int CArmRoom::InvitePhone(const std::string& phoneNumber, UserId& user,
                          const std::string& userName) {
    if (phoneNumber.empty()) return assertFailed("!strPhoneNumber.empty()", RESULT_FAILURE);
    // Must stay ahead of the next step, which would otherwise put the id made of the number into
    // the log.
    logInfo("CArmRoom::InvitePhone,strPhoneNumber=***, llGlobalUserID=", user,
            ",strUserName*** this=", this);
    // An id from the caller wins. If there is none, the one made here also goes back to the caller
    // through the reference.
    if (user == UserId{}) user = userOfNumber(phoneNumber);
    if (user == UserId{}) {
        logWarn("CArmRoom::InvitePhone,wrong userid=", user, " this=", this);
        return RESULT_FAILURE;
    }
    // Without a name the invited user is shown under the masked number.
    const std::string name = userName.empty() ? shownNumber(phoneNumber) : userName;
    return Send(CVmSvrRoomInviteTeleUser{me_, serverId_, user, name, phoneNumber});
}

int CArmRoom::CancelInvitePhone(const std::string& phoneNumber) {
    if (phoneNumber.empty()) return assertFailed("!strPhoneNumber.empty()", RESULT_FAILURE);
    return Send(CVmSvrRoomCancelInviteTeleUser{me_, serverId_, {}, phoneNumber});
}

int CArmRoom::GetHongBao(const std::string& url, IHongBaoSink* sink,
                         CSmartPointerT<IHongBao>& hongbao) {
    // One per room: hongbao_ is not cleared again, not even by Detach, so a second call fails.
    if (hongbao_ || !conf_) return assertFailed("m_hongbao.Get() == NULL", RESULT_NOT_INITIALIZED);
    hongbao = hongbao_ = makeCounted<CHongbaoImp>(url, conf_->GetHongbaoIdentity(), sink);
    return RESULT_OK;
}

int CArmRoom::ShutUp(uint32_t first, uint32_t second) {
    return Send(CVmSvrRoomShutUp_rqst{me_, channel_, first, second});
}

int CArmRoom::SetSequenceSink(IRoomSequenceSink* sink, CSmartPointerT<IRoomHelper>& helper) {
    if (sequenceSink_) return RESULT_NOT_INITIALIZED;
    sequenceSink_ = sink;
    helper = this;
    // HandleSequences tells a sink only when the server's notice comes in. A sink that is set
    // later gets the known infos here.
    if (sink && sequences_ && !sequences_->GetInfos().empty())
        sink->OnSequenceInfo(sequences_->GetInfos());
    return RESULT_OK;
}

int CArmRoom::CreateSequence(const std::vector<SequenceInfo>& infos) {
    return SendModuleMessage(CVmRoomModulePduBase(CVmRoomModuleCreateSequenceRqst{infos}));
}

// Module messages travel as encoded bytes inside a carrier message, so one that can't be encoded
// is not sent at all.
int CArmRoom::SendModuleMessage(const CVmRoomModulePduBase& message) {
    CVmRoomAppDataBase carrier{.srcId = me_, .channel = serverId_};
    const int result = message.Encode(carrier.data);
    return result == RESULT_OK ? Send(carrier) : result;
}

int CArmRoom::Attach2SequenceMgr(CSmartPointerT<ISequenceMgr>& manager, ISequenceMgrSink* sink) {
    // There is a manager only after the server's notice has reached HandleSequences; before that
    // the caller has to try again.
    if (!sequences_) {
        logWarn("CArmRoom::Attach2SequenceMgr, have no sequencemgr info this=", this);
        return RESULT_FAILURE;
    }
    sequences_->SetSink(sink);
    manager = sequences_;
    return RESULT_OK;
}
