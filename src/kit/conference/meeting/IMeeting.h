#pragma once

#include <memory>

#include "kit/conference/hongbao/IHongBao.h"
#include "kit/conference/meeting/IMeetingSession.h"
#include "kit/conference/upload/IUploadService.h"

/// Hears about the meeting, on the main thread. It may leave, join or destroy the meeting from
/// inside any call. Bytes are there for the length of the call.
class IMeetingSink {
public:
    virtual ~IMeetingSink() = default;

    /// See isJoinSuccess; the result may carry CONF_RESULT_FAILOVER.
    virtual void OnJoinConfirm(int result, const std::vector<MeetingResource>& resources) = 0;
    virtual void OnLeaveConfirm(int reason) = 0;
    /// I am out without having asked. Where the reason is CONF_RESULT_CANT_CONNECT or
    /// CONF_RESULT_CONNECTION_LOST, Join works again.
    virtual void OnLeaveIndication(int reason) = 0;

    /// Whether to believe the sender what he tells of the user.
    virtual bool HasSay(UserId sender, UserId user) const = 0;
    virtual void OnRoster(const std::vector<RosterUpdateItem>& changes) = 0;
    /// Take a reference to keep the session. `last`: of those that were announced together.
    virtual void OnSessionIndication(uint16_t type, IMeetingSession* session, bool last) = 0;
    virtual void OnUpdateRoomData(const std::vector<MeetingResourceUpdate>& updates) = 0;

    virtual void OnUserRole(UserChange<UserId> change, uint32_t role) = 0;
    virtual void OnUserPriviledge(UserChange<UserId> change, uint64_t privilege) = 0;
    virtual void OnStatus(UserChange<UserId> change, uint32_t status) = 0;
    virtual void OnOrder(UserChange<UserId> change, uint64_t order) = 0;
    virtual void OnEjectUser(UserChange<UserId> change) = 0;
    virtual void OnEjectUserEx(UserChange<UserId> change, uint32_t value) = 0;
    virtual void OnRoomLock(UserId by, bool locked) = 0;

    /// Data for me alone.
    virtual void OnUnicast(SendFlags flags, UserId sender, std::string_view bytes) = 0;
    virtual void OnBroadcastData(SendFlags flags, UserId sender, uint32_t channel,
                                 std::string_view bytes) = 0;

    virtual void OnPublish(uint32_t state, UserId by) = 0;
    /// The record's id and address come with state 2 only, which names no user.
    virtual void OnRecord(uint32_t state, UserId by, const std::string& recordId,
                          const std::string& url) = 0;

    virtual void OnSetUserData(const std::string& key, const std::string& value) = 0;
    virtual void OnSetUserData(const std::string& key, int64_t value) = 0;
    virtual void OnTokenResponse(int result, const MeetingToken& token) = 0;
    virtual void OnTokenListNotify(UserId owner, const MeetingToken& token) = 0;

    /// The settings text: after each join that of the load balancer, later those of the room.
    virtual void OnBroadConfig(const std::string& text, bool fromRoom) = 0;
    virtual void OnBroadMsgEx(const std::string& text) = 0;
    virtual void OnNetworkReport(int level) = 0; // 20 poor, 80 good

    virtual void OnTelSysStatus(bool available) = 0;
    virtual void OnTelCallStatus(const std::string& phoneNumber, uint32_t status,
                                 uint32_t callStatus) = 0;
};

/// One live class, on the main thread. Requests answer RESULT_NOT_AVAILABLE outside the room.
class IMeeting {
public:
    enum class Group { Conference, Room };

    /// A second call answers RESULT_ALREADY_INITIALIZED, but one without a sink always detaches.
    virtual int Init(const MeetingLaunchInfo& launch, const std::vector<MeetingResource>& resources,
                     const MeetingUserInfo& me, IMeetingSink* sink) = 0;
    /// Finds a server, for as long as that takes, and joins there. OnJoinConfirm follows.
    virtual int Join(uint32_t role, bool invisible) = 0;
    /// OnLeaveConfirm follows when the server had let me in; before that, the join just ends.
    virtual int Leave(bool closeConference) = 0;

    virtual int UpdateMyInfo(const MeetingUserInfo& me) = 0;
    virtual int SetUserRole(uint32_t role, UserId user) = 0;
    virtual int SetUserPrivilege(uint64_t privilege, UserId user) = 0;
    virtual int SetUserStatus(uint32_t status, UserId user) = 0;
    virtual int SetUserSort(uint64_t order, UserId user) = 0;
    virtual int EjectUser(UserId user) = 0;
    virtual int EjectUserEx(UserId user, uint32_t value) = 0;

    virtual int LockRoom(bool lock) = 0;
    virtual int Publish(uint32_t state, uint32_t parameter) = 0;
    virtual int Record(uint32_t state) = 0;
    virtual int SetToken(const MeetingToken& token, bool clientOwner) = 0;
    virtual int SetRoomData(const std::string& key, const std::string& value) = 0;
    virtual int SetRoomDataInt(const std::string& key, uint64_t value) = 0;
    virtual int UpdateResource(const std::vector<MeetingResourceUpdate>& updates) = 0;

    virtual int SendToUser(UserId user, SendFlags flags, std::string_view bytes) = 0;
    /// Reliable data comes back to its sender too.
    virtual int SendData(uint32_t destination, SendFlags flags, std::string_view bytes,
                         bool reliable) = 0;
    virtual int SendToGroup(Group group, SendFlags flags, std::string_view bytes,
                            bool reliable) = 0;

    /// A user id of 0 is derived from the number, and written back.
    virtual int InvitePhone(const std::string& phoneNumber, UserId& user,
                            const std::string& userName) = 0;
    virtual int CancelInvitePhone(const std::string& phoneNumber) = 0;

    virtual uint32_t GetServerTime() const = 0; // ms on the clock that all participants share
    virtual int GetConfSetting(std::string& text) = 0;
    /// The output points to the type that stands beside the CONF_OPT_ option.
    virtual int GetConfOption(uint32_t option, void* output) = 0;
    /// Moves to another data centre, by way of a rejoin.
    virtual int SetISPNet(const std::string& idcId) = 0;
    virtual int GetIDC(std::string& idcId) = 0;

    /// The service is independent of the meeting; letting go of it stops its uploads.
    virtual std::unique_ptr<IUploadService> CreateUploadService(const std::string& url,
                                                                IUploadServiceSink* sink) = 0;
    /// The red packets of this join, or null outside the room. The first call makes the object,
    /// which falls silent when the room is left.
    virtual CSmartPointerT<IHongBao> GetHongBao(const std::string& url, IHongBaoSink* sink) = 0;

protected:
    ~IMeeting() = default;
};

/// A standalone meeting does without the conference manager. Without the ping, the ALB address is
/// the conference server itself.
IMeeting* CreateMeeting(bool standalone, bool needPing);
/// Drops the connection without leaving. The sinks hear nothing more, or, when another thread than
/// the main one asks, nothing after the next heartbeat.
void DestroyMeeting(IMeeting* meeting);
/// Delivers what waits for the main thread. To be called every 20 ms.
void MeetingHeartBeat();
