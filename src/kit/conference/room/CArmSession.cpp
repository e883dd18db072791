/*
 * Runs one session of a room: it registers with the server, then exchanges the session's data,
 * resources, tokens and cached file blocks. Register sends the request, with a timer to send it
 * again, and HandleSessionRegister takes from the answer the me_ and serverId_ that later messages
 * carry. Requests go out through Send to the conference; answers come in at OnChannelData, pass
 * through a handler and mostly end at the sink. SendData may start on another thread, but its work
 * is done on the main one. A sink call may lead to Close, so code that needs conf_ after one
 * checks it again.
 */
#include "kit/conference/room/CArmSession.h"

#include "kit/base/thread/CThreadManager.h"
#include "kit/conference/common/NodeIds.h"
#include "kit/conference/room/CArmRoom.h"
#include "kit/conference/room/SharedData.h"

namespace {

constexpr uint16_t sendsUnregistered = 19; // the type of session that needn't register first

} // namespace

// The thread that creates the session becomes mainThread_, to which SendData posts, so create it
// on the thread where its work is to run.
CArmSession::CArmSession(uint16_t type, uint32_t rootServerId, uint32_t serverId, CArmRoom& room)
    : type_(type),
      rootServerId_(rootServerId),
      serverId_(serverId),
      room_(&room),
      conf_(room.GetConference()),
      mainThread_(CThreadManager::GetCurrentThread()) {
    logInfo("CSession::CSession, nSessionType=", type, " this=", this);
}

CArmSession::~CArmSession() { logInfo("CSession::~CSession this=", this); }

// Everything is cleared before the sink hears of it, so a sink that calls back finds no conference
// and gets RESULT_NOT_INITIALIZED from Send. The status goes back to INIT, yet Register still
// fails because it also wants a room.
void CArmSession::Close(int reason) {
    if (conf_) conf_->ForgetReceiver(this);
    room_ = nullptr;
    conf_ = nullptr;
    monitor_ = nullptr;
    status_ = SESS_STATUS_INIT;
    // Must go together with clearing room_, which SendRegistration uses without a check when the
    // timer fires.
    registerTimer_.Cancel();
    if (sink_) sink_->OnUnregister(reason);
}

// A null sink detaches the present one; a second sink is refused while one is set. Either accepted
// call puts the status back to INIT, so even an open session has to register again before
// UpdateResource or AllocFileHandle will work.
int CArmSession::Init(IVMSessionSink* sink) {
    // A session whose sink has gone is free for the next sink.
    if (sink && sink_)
        return assertFailed("m_status == SESS_STATUS_NONE || !pSink", RESULT_NOT_INITIALIZED);
    sink_ = sink;
    status_ = SESS_STATUS_INIT;
    return RESULT_OK;
}

int CArmSession::Register() {
    if (status_ != SESS_STATUS_INIT || !room_)
        return assertFailed("m_status == SESS_STATUS_INIT", RESULT_NOT_INITIALIZED);
    logInfo("CSession::Register,SESSION type=", type_, ", m_dwSvrID=", serverId_,
            ", rootsvrid=", rootServerId_, ", userid=", room_->GetMyNode(), " this=", this);
    // Status and timer are set before the request goes out. If this first send fails, the caller
    // gets the error, but the session stays in REGISTERING and the timer still makes another
    // attempt.
    status_ = SESS_STATUS_REGISTERING;
    registerTimer_.Schedule(this, 30s);
    return SendRegistration();
}

// Carries the room's own node as the sender, since me_ is known only once the server has
// confirmed.
int CArmSession::SendRegistration() {
    return Send(CVmSvrSessRegistRqst{room_->GetMyNode(), serverId_, rootServerId_});
}

int CArmSession::Unregister(int reason) {
    // Relies on the order of Status: NONE and INIT are refused, REGISTERING and OPEN go on. The
    // status itself changes only when HandleSessionUnRegister gets the answer.
    if (status_ < SESS_STATUS_REGISTERING) return RESULT_NOT_INITIALIZED;
    logInfo("CSession::Unregister, TYPE=", type_, " this=", this);
    monitor_ = nullptr;
    registerTimer_.Cancel();
    return Send(CVmSvrSessUnRegisterRqst{me_, serverId_, rootServerId_, reason});
}

int CArmSession::UpdateResource(const std::vector<ResourceUpdateItem>& updates) {
    // An open status also implies a conference, because Close resets both; that is why conf_ is
    // used below without a check.
    if (status_ != SESS_STATUS_OPEN) return RESULT_NOT_INITIALIZED;
    CVmSvrSessUpdateResourceRqst request{.srcId = me_, .channel = rootServerId_};
    for (const auto& [action, resource] : updates) {
        if (resource.type == RESOURCE_CHANNEL) {
            if (action == UpdateAction::Remove) conf_->LeaveChannel(me_, resource.value);
            // A channel update that the conference settles by itself is left out of the request.
            // The others are logged and go to the server along with the resources that are no
            // channels.
            if (conf_->JoinOrLeaveChannel(me_, {action, resource}, this)) continue;
            logInfo("CSession::UpdateResource, type=", action, ", des=", resource.description,
                    " this=", this);
        }
        request.updates.push_back({action, resource});
    }
    // When the conference has settled every update there is nothing to ask, and the call succeeds
    // without a message.
    return request.updates.empty() ? RESULT_OK : Send(request);
}

// The first query for a node goes to the server, and HandleQueryUserId keeps the answer for as
// long as the session lives. Later queries are answered from the map, so the sink is then called
// before this method returns.
int CArmSession::QueryUserId(NodeId node) {
    const auto known = queriedUsers_.find(node);
    if (known == queriedUsers_.end()) return Send(CVmSvrQueryUserIdRqst{me_, serverId_, node});
    if (sink_) sink_->OnQueryUserId(node, known->second);
    return RESULT_OK;
}

NodeId CArmSession::GetUserChannelId(NodeId node) const { return inSession(node, type_); }

int CArmSession::SendData(uint32_t destination, SendFlags flags, CDataPackage data, bool reliable) {
    // Checked on the caller's thread, so that a refusal can still be returned; after the post
    // below, the result of SendData_i is lost.
    if (const int result = limits_.Admit(flags, data.GetPackageLength()); result != RESULT_OK)
        return result;
    if (isVoice(flags) && onlySpeaker_) flags |= SendFlags::Exempt;
    if (mainThread_->IsCurrent()) return SendData_i(destination, flags, std::move(data), reliable);

    // The smart pointer keeps the session alive until the main thread has run the task, and the
    // duplicate gives the task a package of its own. RESULT_OK here means queued, not sent: the
    // session may have closed by the time the task runs.
    std::ignore = mainThread_->GetMsgQueue()->Post(
        [=, self = CSmartPointerT(this), kept = data.DuplicatePackage()]() mutable {
            return self->SendData_i(destination, flags, std::move(kept), reliable);
        });
    return RESULT_OK;
}

int CArmSession::SendData_i(uint32_t destination, SendFlags flags, CDataPackage data,
                            bool reliable) {
    if (status_ != SESS_STATUS_OPEN && type_ != sendsUnregistered) return RESULT_NOT_INITIALIZED;
    // Nobody listens to this channel, so the data is dropped and the sender is told that all went
    // well. The monitor doesn't see it either.
    if (unsubscribed_.contains(destination)) return RESULT_OK;
    if (destination == 0)
        logInfo("CSession::SendData_i, destid is 0, sessiontype=", type_, " this=", this);
    // Comes before the Reliable flag is added, so the monitor gets the flags without it.
    if (monitor_) monitor_->OnSendData(type_, destination, flags, data, 0);
    if (reliable) flags |= SendFlags::Reliable;
    return Send(CVmSvrSessAppData{me_, destination, flags, std::move(data)}, flags);
}

int CArmSession::SetOpt(uint32_t option, const void* value) {
    if (option == CONF_OPT_HINT) return room_ ? room_->SetOpt(option, value) : RESULT_OK;
    if (option != SESS_OPT_MAX_SEND_BW) return RESULT_NOT_SUPPORTED;
    // The value must point to a uint32_t; it is read without a null check.
    const uint32_t kilobits = *static_cast<const uint32_t*>(value);
    logInfo("CSession::SetOpt, set max send bw=", kilobits, " this=", this);
    // A kilobit counts as 1024 bits, thus 128 bytes: 1000 becomes 128000 bytes per second.
    // Widening comes first, as 33554432 * 128 is 2^32 and would wrap to 0 in 32 bits.
    limits_.SetBytesPerSecond(int64_t{kilobits} * 128);
    return RESULT_OK;
}

int CArmSession::GetOpt(uint32_t option, void* value) {
    if (option != SESS_OPT_ROOT_SERVER) return RESULT_NOT_SUPPORTED;
    *static_cast<uint32_t*>(value) = rootServerId_;
    return RESULT_OK;
}

int CArmSession::AllocFileHandle(uint32_t count) {
    if (status_ != SESS_STATUS_OPEN)
        return assertFailed("m_status == SESS_STATUS_OPEN", RESULT_NOT_INITIALIZED);
    return Send(CVmSvrSessAFHandleRqst{me_, serverId_, count});
}

int CArmSession::SendCacheData(FileBlockId block, CDataPackage data) {
    if (!conf_) return RESULT_NOT_INITIALIZED;
    return conf_->GetCache().SendCacheData({me_, type_}, block, std::move(data));
}

int CArmSession::SetFirstCacheData(FileBlockId block) {
    return conf_ ? conf_->GetCache().SetFirstCacheData(block) : RESULT_NOT_INITIALIZED;
}

int CArmSession::CancelCacheData(uint32_t fileHandle) {
    return conf_ ? conf_->GetCache().CancelCacheData(fileHandle) : RESULT_NOT_INITIALIZED;
}

int CArmSession::RequestCacheData(FileBlockId block, uint8_t priority, bool plainRequest) {
    if (!conf_) return RESULT_NOT_INITIALIZED;
    // RESULT_OK from the cache takes the block to the sink at once, within this call. Any other
    // result isn't passed on: the caller gets RESULT_OK, and the block can still come through
    // HandleReceiveCacheData.
    if (conf_->GetCache().RequestCacheData({me_, type_}, block, priority, plainRequest) ==
        RESULT_OK)
        TellBlock(block);
    return RESULT_OK;
}

// The sink may cancel the file while it reads the block.
void CArmSession::TellBlock(FileBlockId block) {
    // Points to the cache's own package, or is null when there is no such block, in which case the
    // sink hears nothing.
    const CDataPackage* data = conf_->GetCache().GetCacheData(block);
    if (sink_ && data) sink_->OnRequestCacheData(block, data->DuplicatePackage());
}

int CArmSession::CancelRequestCacheData(uint32_t fileHandle) {
    return conf_ ? conf_->GetCache().CancelRequestCacheData(fileHandle) : RESULT_NOT_INITIALIZED;
}

int CArmSession::ResetFileHandleOwner(uint32_t fileHandle, bool sender) {
    if (!conf_) return RESULT_NOT_INITIALIZED;
    return conf_->GetCache().ResetFileHandleOwner(fileHandle, me_, sender, conf_->IsFailover());
}

int CArmSession::SetSessionData(const std::string& key, const std::string& value) {
    return Send(CVmSvrSessUserData_Rqst{me_, serverId_, key, value});
}

int CArmSession::SetSessionDataInt(const std::string& key, uint64_t value) {
    // Numbers travel as text under a prefixed key: 42 is sent as "42". OnChannelData hands the
    // same prefix to tellUserData, so both places must keep using one constant.
    return SetSessionData(SESSION_NUMBER_PREFIX + key, std::to_string(value));
}

int CArmSession::SetToken(const MeetingToken& token, bool clientOwner) {
    logInfo("CArmSession::SetToken,strTokenName=", token.name, ", set=", token.set,
            ", desc=", token.description, ", clientOwner=", clientOwner, ", userid=", me_,
            " this=", this);
    return Send(CVmSvrSessToken_Rqst{me_, serverId_, clientOwner ? me_ : NO_OWNER, token.name,
                                     token.description, token.set});
}

void CArmSession::OnChannelData(const CVmPduBase& pdu) {
    // The larger handlers are tried first; only a message that none of them takes reaches the
    // lambdas below.
    if (pdu.Dispatch(this, &CArmSession::HandleAppData, &CArmSession::HandleSessionRegister,
                     &CArmSession::HandleSessionUnRegister, &CArmSession::HandleResourceUpdate,
                     &CArmSession::HandleQueryUserId, &CArmSession::HandleSendCacheData,
                     &CArmSession::HandleReceiveCacheData, &CArmSession::HandleSpeakerChannelNum))
        return;
    pdu.Dispatch(
        [&](const CVmSvrSessAFHandleRspn& m) {
            if (sink_) sink_->OnAllocFileHandle(m.firstHandle, m.count);
        },
        [&](const CVmSvrRequestCacheDataRspnEx& m) {
            conf_->GetCache().HandleCacheURL({m.fileHandle, m.blockId}, m.url, m.channel);
        },
        [&](const CVmSvrSessionVideoSubChangNotify& m) {
            SetSubscribed(m.videoChannel, m.subscribed);
        },
        [&](const CVmSvrSessToken_Rspn& m) {
            tellTokenAnswer(sink_, me_, m.requesterId, m.result,
                            {m.tokenName, m.desc, m.setOrRemove});
        },
        [&](const CVmSvrSessTokenListNotify& m) { tellTokens(sink_, m.tokens); },
        [&](const CVmSvrSessUserData_Rspn& m) {
            tellUserData(sink_, SESSION_NUMBER_PREFIX, {{m.key, m.value}});
        },
        [&](const CVmSvrSessUserDataListNotify& m) {
            tellUserData(sink_, SESSION_NUMBER_PREFIX, m.entries);
        });
}

void CArmSession::HandleAppData(const CVmSvrSessAppData& message) {
    if (sink_) sink_->OnReceiveData({message.srcId, message.channel, message.flags}, message.data);
}

void CArmSession::HandleSessionRegister(const CVmSvrSessRegisterRspn& confirm) {
    logInfo("CSession::HandleSessionRegister, SESSTYPE=", type_, ", result=", confirm.result,
            ",resource size=", confirm.resources.size(), ", userid=", confirm.userId,
            " this=", this);
    registerTimer_.Cancel();
    // A repeated confirmation with the same user id stops here, so channels aren't joined again
    // and the sink isn't told twice. One with another id is handled in full, even when the session
    // is open.
    if (status_ == SESS_STATUS_OPEN && confirm.userId == me_) return; // it was asked for twice
    // Read once at the start, so that the cache and the sink below work with the same answer.
    const bool failover = conf_->IsFailover();
    if (isJoinSuccess(confirm.result)) {
        // The ids must be in place before the channels are joined with them, and the status must
        // be OPEN before the sink is told, so that it can send from within OnRegisterConfirm.
        me_ = confirm.userId;
        serverId_ = confirm.groupId;
        status_ = SESS_STATUS_OPEN;
        conf_->JoinOwnChannel(me_, this);
        conf_->JoinChannels(me_, confirm.resources, {"GEN_SESS_DEF_CHANN_A"}, this,
                            "CSession::HandleSessionRegister,wrong channel description, id=");
        conf_->GetCache().ResetSessionFileHandles({me_, type_}, failover);
    }
    if (sink_)
        sink_->OnRegisterConfirm(confirm.result | (failover ? CONF_RESULT_FAILOVER : 0),
                                 confirm.userId, confirm.groupId, confirm.resources);
    // The sink may have closed the session in the call above, which leaves conf_ null.
    if (conf_) conf_->FlushPendingData();
}

void CArmSession::HandleSessionUnRegister(const CVmSvrSessUnRegisterRspn& confirm) {
    logInfo("CSession::HandleSessionUnRegister this=", this);
    monitor_ = nullptr;
    // Back to INIT, with room_ still set, so the session can be registered anew.
    status_ = SESS_STATUS_INIT;
    conf_->LeaveUserChannels(me_);
    if (sink_) sink_->OnUnregister(confirm.reason);
}

void CArmSession::HandleResourceUpdate(const CVmSvrSessUpdateResourceRspn& notice) {
    for (const auto& [action, resource] : notice.updates) {
        // SetSubscribed calls the sink, which may close the session in the middle of the list; the
        // remaining updates are then dropped.
        if (!conf_) return;
        // The value of any other resource is no channel, whatever number it is.
        if (action == UpdateAction::Remove && resource.type == RESOURCE_CHANNEL)
            conf_->LeaveChannel(me_, resource.value);
        // My video stays at home until somebody asks for it.
        if (action == UpdateAction::Add && resource.owner == me_ &&
            resource.description.find("VIDEO_") != std::string::npos) {
            logInfo("CSession::HandleResourceUpdate, don't send video this=", this);
            // If channel 7 is added as my video, 7 goes into unsubscribed_ and SendData_i drops
            // what is sent there. A CVmSvrSessionVideoSubChangNotify for 7 with subscribed set
            // takes it out again, and sending resumes.
            SetSubscribed(resource.value, false);
        }
    }
    if (sink_) sink_->OnUpdateResource(notice.updates);
}

void CArmSession::SetSubscribed(uint32_t channel, bool subscribed) {
    // True only if the set really changed: erase counts what it removed, and insert reports
    // whether the channel was new. A repeated notice therefore never reaches the sink.
    const bool changed =
        subscribed ? unsubscribed_.erase(channel) > 0 : unsubscribed_.insert(channel).second;
    logInfo("CSession::HandleChannelSubscribe, sub=", subscribed, ", channelid=", channel,
            ", changed=", changed, " this=", this);
    if (changed && sink_) sink_->OnChannelSubscribe(!subscribed, channel);
}

void CArmSession::HandleQueryUserId(const CVmSvrQueryUserIdRspn& answer) {
    queriedUsers_[answer.nodeId] = answer.userId;
    if (sink_) sink_->OnQueryUserId(answer.nodeId, answer.userId);
}

void CArmSession::HandleSendCacheData(const CVmSvrSessSendCacheDataRspn& confirm) {
    if (confirm.result != RESULT_OK) return;
    const FileBlockId block{confirm.fileHandle, confirm.blockId};
    // The cache learns of the confirmation before the sink does, and its own result has no
    // influence on what the sink is told.
    std::ignore = conf_->GetCache().HandleCacheDataSendConfirm(block);
    if (sink_) sink_->OnSendCacheData(block, RESULT_OK);
}

// A refusal has neither bytes nor a length, and so would pass for an empty block.
void CArmSession::HandleReceiveCacheData(const CVmSvrRequestCacheDataRspn& piece) {
    const FileBlockId block{piece.fileHandle, piece.blockId};
    // Starts as the server's result and is replaced by the cache's when the piece is handed over.
    // The sink gets the block only if the final value is RESULT_OK.
    int result = piece.result;
    if (result == RESULT_OK)
        result = conf_->GetCache().HandleCacheDataReveive(block, piece.blockLength, piece.position,
                                                          piece.data);
    logInfo("CArmSession::HandleReceiveCacheData,rv=", result, ", m_pSink=", sink_, " this=", this);
    if (result == RESULT_OK) TellBlock(block);
}

void CArmSession::HandleSpeakerChannelNum(const CVmSvrSpeakerChannNumNotify& notice) {
    logInfo("CArmSession::HandleSpeakerChannelNum,NUM=", notice.speakerChannels, " this=", this);
    // Counts of 0 and 1 give true, 2 and more give false. While it is true, SendData marks voice
    // packets as Exempt.
    onlySpeaker_ = notice.speakerChannels < 2;
    conf_->SetSpeakerChannelNum(notice.speakerChannels);
}
