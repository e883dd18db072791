#pragma once

#include "kit/conference/hongbao/IHongBao.h"
#include "kit/conference/room/ISequenceMgr.h"
#include "kit/conference/room/IVMSession.h"

class IVMRoomSink : public ISharedDataSink {
public:
    /// The result may carry CONF_RESULT_FAILOVER.
    virtual void OnRegisterConfirm(int result, NodeId me,
                                   const std::vector<ResourceItem>& resources) = 0;
    virtual void OnUnregisterConfirm(int result) = 0;
    virtual void OnRoomClosed(int reason, NodeId me) = 0;

    /// GetSession has the session by now. `last`: of those that were announced together.
    virtual void OnSessionIndication(uint16_t type, uint32_t value, uint32_t serverId,
                                     bool last) = 0;
    virtual void OnCreateSessionConfirm(int /*result*/, uint16_t /*type*/,
                                        const std::vector<ResourceItem>& /*resources*/,
                                        uint32_t /*serverId*/) {}
    virtual void OnDestroySessionConfirm(uint16_t /*type*/, int /*reason*/, NodeId /*by*/) {}

    virtual void OnRoster(NodeId by, const std::vector<RosterUpdateItem>& changes) = 0;
    virtual void OnUpdateResource(const std::vector<ResourceUpdateItem>& updates) = 0;
    virtual void OnReceiveData(const DataRoute& route, const CDataPackage& data) = 0;

    virtual void OnUserRole(UserChange<NodeId> change, uint32_t role) = 0;
    virtual void OnUserPrivilege(UserChange<NodeId> change, uint64_t privilege) = 0;
    virtual void OnUserStatus(UserChange<NodeId> change, uint32_t status) = 0;
    virtual void OnUserSort(UserChange<NodeId> change, uint64_t order) = 0;
    virtual void OnEjectUser(UserChange<NodeId> change) = 0;
    virtual void OnEjectUserEx(UserChange<NodeId> change, uint32_t value) = 0;
    virtual void OnRoomLock(NodeId by, bool locked) = 0;
    virtual void OnRoomRole(uint32_t /*first*/, uint32_t /*second*/) {}

    virtual void OnPublish(uint32_t state, NodeId by) = 0;
    virtual void OnRecord(uint32_t state, NodeId by) = 0;
    virtual void OnRecordStop(const std::string& url, const std::string& recordId) = 0;

    virtual void OnBroadConfig(const std::string& text) = 0;
    virtual void OnBroadMsgEx(const std::string& text) = 0;
    virtual void OnTelSysStatus(bool available) = 0;
    virtual void OnTelCallStatus(const std::string& phoneNumber, uint32_t status,
                                 uint32_t callStatus) = 0;
};

/// Whoever runs the room's sequences. While there is one, it gets the broadcast messages.
class IRoomSequenceSink {
public:
    virtual ~IRoomSequenceSink() = default;

    virtual void OnShutUp(NodeId by, uint32_t value) = 0;
    virtual void OnSequenceInfo(const std::vector<SequenceInfo>& infos) = 0;
    virtual void OnBroadcastMessage(const std::string& text) = 0;
};

/// What the sequence sink may ask of its room.
class IRoomHelper : public IReferenceControl {
public:
    virtual int ShutUp(uint32_t first, uint32_t second) = 0;
    virtual int CreateSequence(const std::vector<SequenceInfo>& infos) = 0;
    virtual int Attach2SequenceMgr(CSmartPointerT<ISequenceMgr>& manager,
                                   ISequenceMgrSink* sink) = 0;
};

// Flags of Register.
inline constexpr uint32_t ROOM_REGISTER_VISIBLE = 0x20001;
inline constexpr uint32_t ROOM_REGISTER_INVISIBLE = 0x20002;
inline constexpr uint32_t ROOM_REGISTER_WITH_VIDEO = 0x10000;

inline constexpr uint32_t ROOM_OPT_RESOURCE_VALUE = 257; // get uint32_t: last sent with type 1
inline constexpr uint32_t ROOM_OPT_CACHE_FILE = 258;     // set uint32_t
inline constexpr uint32_t ROOM_OPT_CACHE_BLOCK = 259;    // set uint32_t
inline constexpr uint32_t ROOM_OPT_CACHE_DATA = 260;     // get const CDataPackage*: that block's

/// A room of a conference, on the main thread. Its sink may leave or release it in any call.
class IVMRoom : public IRoomHelper {
public:
    virtual int Init(IVMRoomSink* sink) = 0;
    /// For a sink that goes before the room does.
    virtual void Detach() = 0;
    virtual int Register(uint32_t flags, const MeetingUserInfo& me) = 0;
    virtual int Unregister(int reason) = 0;

    virtual int NotifyRoster(const MeetingUserInfo& me) = 0;
    virtual int SetUserRole(uint32_t role, NodeId user) = 0;
    virtual int SetUserPrivilege(uint64_t privilege, NodeId user) = 0;
    virtual int SetUserStatus(uint32_t status, NodeId user) = 0;
    virtual int SetUserSort(uint64_t order, NodeId user) = 0;
    virtual int EjectUser(NodeId user) = 0;
    virtual int EjectUserEx(NodeId user, uint32_t value) = 0;

    virtual int UpdateResource(const std::vector<ResourceUpdateItem>& updates) = 0;
    virtual int LockRoom(bool lock) = 0;
    virtual int Publish(uint32_t state, uint32_t parameter) = 0;
    virtual int Record(uint32_t state) = 0;
    virtual int SetToken(const MeetingToken& token, bool clientOwner) = 0;
    virtual int SetRoomData(const std::string& key, const std::string& value) = 0;
    virtual int SetRoomDataInt(const std::string& key, uint64_t value) = 0;
    /// The extra value is for the send monitor.
    virtual int SendData(uint32_t destination, SendFlags flags, CDataPackage data, bool reliable,
                         uint32_t extra = 0) = 0;

    virtual int CreateSession(uint16_t type, const std::vector<ResourceItem>& resources) = 0;
    virtual int DestroySession(uint16_t type, int reason) = 0;
    virtual int GetSession(uint16_t type, CSmartPointerT<IVMSession>& session) = 0;

    virtual int SetOpt(uint32_t option, const void* value) = 0;
    virtual int GetOpt(uint32_t option, void* value) = 0;
    virtual int SetSendMonitor(ISendMonitor* monitor) = 0;
    virtual int ClearSendMonitor() = 0;
    virtual int SetSequenceSink(IRoomSequenceSink* sink, CSmartPointerT<IRoomHelper>& helper) = 0;

    /// A user id of 0 is derived from the number, and written back.
    virtual int InvitePhone(const std::string& phoneNumber, UserId& user,
                            const std::string& userName) = 0;
    virtual int CancelInvitePhone(const std::string& phoneNumber) = 0;
    /// Works once for each room.
    virtual int GetHongBao(const std::string& url, IHongBaoSink* sink,
                           CSmartPointerT<IHongBao>& hongbao) = 0;
};
