/*
 * Declares the client's side of one meeting room, which sits between its user's sink and the
 * conference that carries the messages. Requests go out through Send or SendWhenOpen; incoming
 * messages arrive in OnChannelData, which changes the room's state, feeds the sessions and the
 * sequences, or just informs the sink. The status, my id and the channel found on entering link
 * the two directions. Calls to the sink can lead back into the room and may even cost it the
 * conference, so conf_ has to be tested again after them.
 */
#pragma once

#include "kit/conference/room/CArmSession.h"
#include "kit/conference/room/CSequenceMgr.h"

/// CArmRoom.cpp has the requests, CArmRoomEvents.cpp what the server says.
class CArmRoom final : public CReferenceControlTimerDeleteT<IVMRoom>,
                       private IChannelCallback,
                       private CTimerWrapperSink {
public:
    CArmRoom(uint32_t roomId, uint32_t serverId, CArmConf& conf);
    ~CArmRoom() override;

    // For the conference.
    void HandleRegisterConfirm(const CVmSvrRegisterRoomRspn& confirm);
    /// The conference lets go of the room, whose requests fail from now on.
    void OnConferenceGone(int reason);
    /// The lock as I have asked for it last. After a failover the room asks for it again.
    bool IsLocked() const { return locked_; }
    // Only changes the remembered value and sends nothing; HandleRegisterConfirm reads it after a
    // failover.
    void SetLocked(bool locked) { locked_ = locked; }

    // For the sessions and the sequences.
    CArmConf* GetConference() const { return conf_; }
    NodeId GetMyNode() const { return me_; }
    int SendModuleMessage(const CVmRoomModulePduBase& message);

    int Init(IVMRoomSink* sink) override;
    void Detach() override;
    int Register(uint32_t flags, const MeetingUserInfo& me) override;
    int Unregister(int reason) override;
    int NotifyRoster(const MeetingUserInfo& me) override;
    int SetUserRole(uint32_t role, NodeId user) override;
    int SetUserPrivilege(uint64_t privilege, NodeId user) override;
    int SetUserStatus(uint32_t status, NodeId user) override;
    int SetUserSort(uint64_t order, NodeId user) override;
    int EjectUser(NodeId user) override;
    int EjectUserEx(NodeId user, uint32_t value) override;
    int UpdateResource(const std::vector<ResourceUpdateItem>& updates) override;
    int LockRoom(bool lock) override;
    int Publish(uint32_t state, uint32_t parameter) override;
    int Record(uint32_t state) override;
    int SetToken(const MeetingToken& token, bool clientOwner) override;
    int SetRoomData(const std::string& key, const std::string& value) override;
    int SetRoomDataInt(const std::string& key, uint64_t value) override;
    int SendData(uint32_t destination, SendFlags flags, CDataPackage data, bool reliable,
                 uint32_t extra) override;
    int CreateSession(uint16_t type, const ResourceList& resources) override;
    int DestroySession(uint16_t type, int reason) override;
    int GetSession(uint16_t type, CSmartPointerT<IVMSession>& session) override;
    int SetOpt(uint32_t option, const void* value) override;
    int GetOpt(uint32_t option, void* value) override;
    int SetSendMonitor(ISendMonitor* monitor) override;
    int ClearSendMonitor() override;
    int SetSequenceSink(IRoomSequenceSink* sink, CSmartPointerT<IRoomHelper>& helper) override;
    int InvitePhone(const std::string& phoneNumber, UserId& user,
                    const std::string& userName) override;
    int CancelInvitePhone(const std::string& phoneNumber) override;
    int GetHongBao(const std::string& url, IHongBaoSink* sink,
                   CSmartPointerT<IHongBao>& hongbao) override;
    int ShutUp(uint32_t first, uint32_t second) override;
    int CreateSequence(const std::vector<SequenceInfo>& infos) override;
    int Attach2SequenceMgr(CSmartPointerT<ISequenceMgr>& manager, ISequenceMgrSink* sink) override;

private:
    // Init leads from NONE to INITED, Register to REGISTERING, and the answer to OPEN, or back to
    // INITED on a refusal. Leaving an open room ends in UNREGISTERED, from which Register is
    // refused.
    enum Status { ROOM_NONE, ROOM_INITED, ROOM_REGISTERING, ROOM_UNREGISTERED, ROOM_OPEN };
    static constexpr uint32_t noChannel = 0xFFFFFFFF;

    // Asks only for a conference, so a request sent this way may go out before the room is open.
    template <class Message>
    int Send(const Message& message, SendFlags flags = SendFlags::Command) {
        return conf_ ? conf_->Send(message, flags) : RESULT_NOT_INITIALIZED;
    }
    // For requests that make sense only between a successful registration and the shutdown.
    template <class Message>
    int SendWhenOpen(const Message& message) {
        return status_ == ROOM_OPEN ? Send(message) : RESULT_NOT_INITIALIZED;
    }
    void ShareMonitor(ISendMonitor* monitor);
    void ShutDown(Status next);

    void Enter(const CVmSvrRegisterRoomRspn& confirm);
    void AddSession(uint16_t type, uint32_t rootServerId, uint32_t serverId);
    // Uses sink_ without a test, so the caller has to make sure there is one.
    bool TellSink(const CVmPduBase& pdu);
    void HandleUnregisterConfirm(const CVmSvrUnRegisterRoomRspn& confirm);
    void HandleRoster(const CVmRosterNotifyRoom& roster);
    void HandleCreateSessionConfirm(const CVmSvrRoomCreateSessRspn& confirm);
    void HandleCreateSessionNotify(const CVmSvrRoomCreateSessNotify& notice);
    void HandleDestroySession(const CVmRoomSvrDestorySessRspn& notice);
    void HandleSessionRegister(const CVmPduBase& pdu, uint16_t type);
    void HandleShutUp(const CVmSvrRoomShutUp_Notify& notice);
    void HandleRecordStatus(const CVmSvrRoomRecord_Status& status);
    void HandleModuleMessage(const CVmRoomAppDataBase& carrier);
    void HandleRoomBroadMsg(const CVmRoomModuleBroadmsgNotify& message);
    void HandleSequences(const CVmRoomModuleCreateSequencenotify& notice);

    void OnChannelData(const CVmPduBase& pdu) override;
    void OnTimer(CTimerWrapper* timer) override;

    const uint32_t roomId_;
    const uint32_t serverId_;
    CArmConf* conf_; // none once it has let go
    // Not owned. Its owner has to call Detach before destroying it, after which the room goes on
    // without telling anyone.
    IVMRoomSink* sink_ = nullptr;
    Status status_ = ROOM_NONE;
    // Given by the server on entering and kept through ShutDown, so the closing calls can still
    // use it.
    NodeId me_{};
    uint32_t channel_ = noChannel; // on which the server and all members listen
    // Kept because Enter needs the video bit only when the answer is there.
    uint32_t registerFlags_ = 0;
    bool locked_ = false;
    uint32_t resourceValue_ = 0;
    // Half a key each from ROOM_OPT_CACHE_FILE and ROOM_OPT_CACHE_BLOCK; both are to be set before
    // the data is asked for.
    FileBlockId cacheBlock_{0xFFFFFFFF, 0xFFFFFFFF};

    // At most one session for each type. A session leaves the map before it is closed.
    std::map<uint16_t, CSmartPointerT<CArmSession>> sessions_;
    // Modules need to know the users, so sessions wait for the first roster.
    bool rosterSeen_ = false;
    // A notice that came before the first roster. It is handled when heldTimer_ fires, or dropped
    // by Register and ShutDown.
    std::optional<CVmSvrRoomCreateSessNotify> heldSessions_;
    CTimerWrapper heldTimer_;
    // OnTimer tells it from heldTimer_ by its address.
    CTimerWrapper registerTimer_; // until the registration is answered

    // Not owned; shared with the sessions and let go in ShutDown, which tells it that the room has
    // closed.
    ISendMonitor* monitor_ = nullptr;
    IRoomSequenceSink* sequenceSink_ = nullptr;
    // Empty until the server's first notice, then replaced on each further one. Users may hold the
    // old manager longer, so it is closed first.
    CSmartPointerT<CSequenceMgr> sequences_;
    CSmartPointerT<CHongbaoImp> hongbao_;
};
