/*
 * Handles what the server says to the room. The answer to the registration comes in by itself and
 * opens the room through Enter, which joins the channels; from then on messages arrive in
 * OnChannelData. That tries the session's confirmation first, then the handlers that change the
 * room, and last those that only inform the sink. Module messages are unpacked once more and go to
 * the sequences or their sink. Session notices wait for the first roster, so the order of arrival
 * decides whether they are handled at once or by timer.
 */
#include "kit/base/core/TextUtil.h"
#include "kit/conference/room/CArmRoom.h"
#include "kit/conference/room/SharedData.h"

namespace {

// Either of these two names marks the channel that Enter stores in channel_, whatever the case of
// its letters.
constexpr std::string_view serverChannel = "GEN_ROOM_DEF_CHANN_A_SVR";
constexpr std::string_view membersChannel = "GEN_ROOM_DEF_CHANN_GET_A";

} // namespace

void CArmRoom::HandleRegisterConfirm(const CVmSvrRegisterRoomRspn& confirm) {
    registerTimer_.Cancel();
    // Read before the sink is called, because conf_ may be gone afterwards.
    const bool failover = conf_->IsFailover();
    if (isJoinSuccess(confirm.result)) {
        Enter(confirm);
    } else {
        // Back to the state in which Register may be called again.
        status_ = ROOM_INITED;
    }
    // The failover bit is mixed into the result, so a sink has to take it out before comparing the
    // code. The sink is told after Enter and can therefore use the open room in the call.
    if (sink_)
        sink_->OnRegisterConfirm(confirm.result | (failover ? CONF_RESULT_FAILOVER : 0),
                                 confirm.userId, confirm.resources);
    // The new server knows nothing of the lock.
    if (failover && locked_) std::ignore = LockRoom(true);
    // Tested again, since the sink may have made the conference let go of the room.
    if (conf_) conf_->FlushPendingData();
}

void CArmRoom::Enter(const CVmSvrRegisterRoomRspn& confirm) {
    status_ = ROOM_OPEN;
    // Has to be set before the channels are joined and the last request is sent, as all of them
    // carry this id.
    me_ = confirm.userId;
    logInfo("CRoom::HandleRegisterConfirm, m_dwUserID=", me_,
            ", resource num=", confirm.resources.size(), " this=", this);
    conf_->JoinOwnChannel(me_, this);
    std::vector<std::string_view> names{"GEN_ROOM_DEF_CHANN_A", serverChannel, membersChannel};
    // The video channel is joined only if the flag was given to Register.
    if (registerFlags_ & ROOM_REGISTER_WITH_VIDEO) names.emplace_back("GEN_ROOM_DEF_CHANN_GET_V");
    conf_->JoinChannels(me_, confirm.resources, names, this,
                        "CRoom::HandleRegisterConfirm,wrong channel description, channelid=");
    // Looks for the default channel by its description. If both names occur, the later item wins;
    // if neither does, channel_ stays at noChannel.
    for (const ResourceItem& item : confirm.resources)
        if (item.type == RESOURCE_CHANNEL && (equalWithoutCase(item.description, serverChannel) ||
                                              equalWithoutCase(item.description, membersChannel)))
            channel_ = item.value;
    // Comes after the joins, so that the room already listens on its channels when the reply is
    // sent there.
    std::ignore = Send(CVmSvrRoomRosterApplyRq{me_, serverId_});
}

void CArmRoom::OnChannelData(const CVmPduBase& pdu) {
    // This confirmation belongs to a session, so it is passed on by session type instead of being
    // handled by the room.
    if (const auto* confirm = pdu.As<CVmSvrSessRegisterRspn>())
        return HandleSessionRegister(pdu, confirm->sessionType);
    // The order matters: the sink's messages are tried only when no handler of the room took the
    // message. Without a sink they end up in the log line below.
    const bool handled =
        pdu.Dispatch(this, &CArmRoom::HandleUnregisterConfirm, &CArmRoom::HandleRoster,
                     &CArmRoom::HandleCreateSessionConfirm, &CArmRoom::HandleCreateSessionNotify,
                     &CArmRoom::HandleDestroySession, &CArmRoom::HandleShutUp,
                     &CArmRoom::HandleRecordStatus, &CArmRoom::HandleModuleMessage) ||
        (sink_ && TellSink(pdu));
    if (!handled)
        logInfo("CArmRoom::HandleSessionData,TYPE=", pdu.GetType(), ", destid=", pdu.GetChannelId(),
                " this=", this);
}

/// The messages that change nothing in the room itself.
bool CArmRoom::TellSink(const CVmPduBase& pdu) {
    return pdu.Dispatch(
        [&](const CVmSvrRoomappData& m) {
            sink_->OnReceiveData({m.srcId, m.channel, m.flags}, m.data);
        },
        [&](const CVmSvrSetUserRoleRoomRspn& m) {
            sink_->OnUserRole({.user = m.userId, .by = m.srcId}, m.role);
        },
        [&](const CVmSvrSetUserPriRoomRspn& m) {
            sink_->OnUserPrivilege({.user = m.userId, .by = m.srcId}, m.privilege);
        },
        [&](const CVmUserStatusRoomRspn& m) {
            sink_->OnUserStatus({.user = m.userId, .by = m.srcId}, m.status);
        },
        [&](const CVmSvrSetUserSortRoomRspn& m) {
            sink_->OnUserSort({.user = m.userId, .by = m.value}, m.sortValue);
        },
        [&](const CVmRoomEjectUserRqst& m) {
            sink_->OnEjectUser({.user = m.userId, .by = m.srcId});
        },
        [&](const CVmSvrRoomEjectUser_rqst& m) {
            sink_->OnEjectUserEx({.user = m.userId, .by = m.srcId}, m.value2);
        },
        [&](const CVmSvrRoomEjectUserRspn&) {},
        [&](const CVmUpdateResourceRoomRspn& m) { sink_->OnUpdateResource(m.updates); },
        [&](const CVmSvrRoomLockRspn& m) { sink_->OnRoomLock(m.srcId, m.lock); },
        [&](const CVmSvrRoomRoleNotify& m) { sink_->OnRoomRole(m.value1, m.value2); },
        [&](const CVmSvrRoomPublish_Rspn& m) { sink_->OnPublish(m.publishType, m.handleUser); },
        [&](const CVmSvrRoomRecord_Rspn& m) {
            // A stop is told when the record's address comes.
            if (m.recordType != RECORD_STOPPED) sink_->OnRecord(m.recordType, m.handleUser);
        },
        [&](const CVmSvrRoomToken_Rspn& m) {
            tellTokenAnswer(sink_, me_, m.ownerId, m.result, {m.tokenName, m.desc, m.setOrRemove});
        },
        [&](const CVmSvrRoomTokenListNotify& m) { tellTokens(sink_, m.tokens); },
        [&](const CVmSvrRoomUserData_Rspn& m) {
            // A single entry is passed as a list of one, so it takes the same path as the full
            // list.
            tellUserData(sink_, ROOM_NUMBER_PREFIX, {{m.key, m.value}});
        },
        [&](const CVmSvrRoomUserDataListNotify& m) {
            tellUserData(sink_, ROOM_NUMBER_PREFIX, m.entries);
        },
        [&](const CVmSvrRoomTeleStatusNotify& m) { sink_->OnTelSysStatus(m.status == 0); },
        [&](const CVmSvrRoomTeleCallFailver& m) {
            logInfo("CArmRoom::HandleTelStatus,id=***, reason=", m.status, " this=", this);
            sink_->OnTelCallStatus(m.phoneNumber, m.status, m.callStatus);
        });
}

void CArmRoom::HandleUnregisterConfirm(const CVmSvrUnRegisterRoomRspn& confirm) {
    // The channels are left while the conference is still at hand, before the sink hears of the
    // end.
    conf_->LeaveUserChannels(me_);
    ShutDown(ROOM_UNREGISTERED);
    if (!sink_) return;
    // ShutDown keeps my id, so a room that was entered reports the end of its registration. One
    // that never got an id reports that the room was closed, with the reason and user from the
    // message.
    if (me_ != NodeId{}) return sink_->OnUnregisterConfirm(static_cast<int>(confirm.value1));
    sink_->OnRoomClosed(static_cast<int>(confirm.value2), NodeId{confirm.value3});
}

void CArmRoom::HandleRoster(const CVmRosterNotifyRoom& roster) {
    // The exchange yields the old value, so just the first roster after a Register counts as
    // first.
    const bool isFirst = !std::exchange(rosterSeen_, true);
    // Gives the sink a second to take in the users before it hears of the sessions.
    if (isFirst && heldSessions_) heldTimer_.Schedule(this, 1s, 1);
    if (sink_) sink_->OnRoster(roster.srcId, roster.entries);
}

void CArmRoom::OnTimer(CTimerWrapper* timer) {
    // There is a conference here, because OnConferenceGone cancels this timer through ShutDown.
    if (timer == &registerTimer_) return conf_->OnAnswerMissing();
    // Taken out of the member first, so the notice can't be handled twice. With rosterSeen_ set by
    // now, it isn't held again.
    if (const auto notice = std::exchange(heldSessions_, {})) HandleCreateSessionNotify(*notice);
}

void CArmRoom::HandleCreateSessionNotify(const CVmSvrRoomCreateSessNotify& notice) {
    if (!rosterSeen_) {
        heldSessions_ = notice;
        return;
    }
    for (const CSessionInfo& session : notice.sessions) {
        // The sink may lose the conference during the loop. A session added after that would miss
        // the closing in ShutDown.
        if (!conf_) return;
        // Added before the sink is told, so that GetSession finds it from within the call.
        AddSession(session.sessionType, session.rootSvrId, session.svrId);
        // Compares addresses, which works only as long as the loop variable is a reference. With
        // three sessions the third is marked as last.
        const bool last = &session == &notice.sessions.back();
        if (sink_)
            sink_->OnSessionIndication(session.sessionType, session.value, session.svrId, last);
    }
}

void CArmRoom::HandleCreateSessionConfirm(const CVmSvrRoomCreateSessRspn& confirm) {
    // A refusal creates no session, but the sink hears of it all the same.
    if (confirm.result == RESULT_OK)
        AddSession(confirm.sessionType, confirm.rootSvrId, confirm.svrId);
    if (sink_)
        sink_->OnCreateSessionConfirm(confirm.result, confirm.sessionType, confirm.resources,
                                      confirm.svrId);
}

void CArmRoom::AddSession(uint16_t type, uint32_t rootServerId, uint32_t serverId) {
    // The lookup creates an empty entry for a new type. A session that is there already stays as
    // it is, so a confirmation and a notice for the same type yield one session.
    auto& session = sessions_[type];
    if (!session) session = makeCounted<CArmSession>(type, rootServerId, serverId, *this);
}

void CArmRoom::HandleDestroySession(const CVmRoomSvrDestorySessRspn& notice) {
    // Taken out of the map before it is closed, so a call back into the room no longer finds it,
    // while the extracted node keeps it alive. An unknown type closes nothing, yet the sink is
    // still told.
    if (const auto removed = sessions_.extract(notice.sessionType))
        removed.mapped()->Close(notice.reason);
    if (sink_) sink_->OnDestroySessionConfirm(notice.sessionType, notice.reason, notice.srcId);
}

void CArmRoom::HandleSessionRegister(const CVmPduBase& pdu, uint16_t type) {
    const auto found = sessions_.find(type);
    if (found != sessions_.end()) return found->second->OnChannelData(pdu);
    logWarn("CRoom::HandleSessionRegister, can't find the session, sess type=", type,
            ", room id=", roomId_, " this=", this);
}

void CArmRoom::HandleShutUp(const CVmSvrRoomShutUp_Notify& notice) {
    if (sequenceSink_) sequenceSink_->OnShutUp(notice.srcId, notice.value1);
}

void CArmRoom::HandleRecordStatus(const CVmSvrRoomRecord_Status& status) {
    logInfo("CArmRoom::HandleRecordStatus,ACTIONTYPE=", status.actionType, " this=", this);
    // Other states reach the sink through the record answer in TellSink; this message counts only
    // for a stop.
    if (status.actionType != RECORD_STOPPED) {
        assertFailed("pdu.GetActionType() == STOP", RESULT_FAILURE);
        return;
    }
    // The id depends on the address alone, so the same address gives the same id each time.
    const std::string id = MD5Hex(status.url);
    logInfo("CArmRoom::HandleRecordStatus,url=", loggableUrl(status.url), ", id=", id,
            " this=", this);
    if (sink_) sink_->OnRecordStop(status.url, id);
}

void CArmRoom::HandleModuleMessage(const CVmRoomAppDataBase& carrier) {
    // Decoding needs a package it may change, and the carrier is const, so it works on a
    // duplicate.
    CDataPackage bytes = carrier.data.DuplicatePackage();
    CVmRoomModulePduBase pdu;
    if (CVmRoomModulePduBase::DecodePdu(bytes, pdu) != RESULT_OK || !pdu) return;
    // These two are for the room itself. The rest goes to the sequence manager and is dropped as
    // long as there is none.
    if (pdu.Dispatch(this, &CArmRoom::HandleRoomBroadMsg, &CArmRoom::HandleSequences)) return;
    if (sequences_) sequences_->OnPdu(pdu);
}

void CArmRoom::HandleRoomBroadMsg(const CVmRoomModuleBroadmsgNotify& message) {
    logInfo("CArmRoom::HandleRoomBroadMsg data this=", this);
    // A sequence sink takes the broadcast alone; the room's sink hears it only when there is no
    // such sink.
    if (sequenceSink_) return sequenceSink_->OnBroadcastMessage(message.text);
    if (!sink_) return;
    // Without content in a "broadmessage" element the text is passed on as configuration.
    if (xmlElement(message.text, "broadmessage").empty()) sink_->OnBroadConfig(message.text);
    else sink_->OnBroadMsgEx(message.text);
}

void CArmRoom::HandleSequences(const CVmRoomModuleCreateSequencenotify& notice) {
    // Others may still hold the old manager from Attach2SequenceMgr, so it is closed and not just
    // released. They have to attach again to get the new one.
    if (sequences_) sequences_->Close();
    sequences_ = makeCounted<CSequenceMgr>(*this, notice.infos);
    if (sequenceSink_) sequenceSink_->OnSequenceInfo(notice.infos);
}
