#pragma once

#include <map>

#include "kit/conference/meeting/IMeeting.h"
#include "kit/room/events/IRoomEvent.h"
#include "kit/room/module/RoomResourceList.h"
#include "kit/room/room/ControlMessages.h"
#include "kit/room/users/PrvgStrategy.h"
#include "kit/room/users/UserMgr.h"

class RoutineCore;

/// The room's own resources.
enum RoomResourceType : uint16_t {
    RESOURCE_WEB_LAYOUT = 8,
    RESOURCE_WEB_USER_QUANTITY = 10,
    RESOURCE_FAKE_USER_BASE = 13, // the web page adds it to the number of users
    RESOURCE_WEB_USER_LIST = 14,
    RESOURCE_LOCKED = 17,
    RESOURCE_IPAD_ENABLE = 21,
    RESOURCE_TEL_MEETING = 27,
    RESOURCE_IPAD_DELAY = 28,
    RESOURCE_ROOM_TOKEN = 30
};

/// Owns the meeting: joins and leaves it, keeps its users and the state that they share, and gives
/// each session to its module.
class RoomImpl final : public IMeetingSink, PrvgStrategySink, IUploadServiceSink, IHongBaoSink {
public:
    enum class State { Out, Joining, Joined, Reconnecting };

    explicit RoomImpl(RoutineCore& routine);

    State GetState() const { return state_; }
    const UserMgr& GetUsers() const { return users_; }
    PrvgStrategy& GetPrivileges() { return privileges_; }
    /// For requests that the room has no part in. Each join from outside makes a new meeting.
    IMeeting& GetMeeting() { return *meeting_; }

    /// While reconnecting, the class and the user of the lost join are taken again.
    bool JoinRoom();
    bool LeaveRoom(bool closed);
    /// Starts what the class starts by itself, or what ran on the server before this one.
    void JoinRoomFinished();

    bool GrantUserRole(UserId user, uint32_t bits);
    bool ModifyUser(UserId user, const std::string& name, const std::string& extra);

    // RoomBroadcast.cpp
    bool Publish(STATE state);
    bool Record(STATE state);
    uint32_t GetRunningTime() const;

    // RoomControl.cpp
    bool ControlUser(ControlOp op, UserId target);
    bool SetMyStatus(uint32_t status);
    bool ChangeMyStatus(uint32_t bits, bool set);
    bool HandUp();
    bool HandDown(bool everyone);
    void PlayMusic(const std::string& name);
    void StopMusic();
    bool SendPublicMsg(const std::string& text, bool keep);

    // RoomRollcall.cpp
    bool Rollcall(int seconds);
    bool RollcallAck();
    bool SaveRollcallResult();
    void OnRollcallStart();
    void OnRollcallTimeout();

    // RoomServices.cpp
    bool GetToken(uint64_t value);
    bool ReleaseToken();
    uint64_t DetectToken() const;
    bool SetWebLayout(int layout);
    bool SetFakeUserBaseQuantity(uint32_t quantity);
    uint32_t GetFakeUserBaseQuantity() const;
    bool PushUserQuantity2Web(bool push);
    bool PushUserList2Web(bool push);
    bool CallPhone(const std::string& number);
    bool CancelCallPhone(const std::string& number);
    bool UploadDocument(const std::string& path);
    /// Puts a request to the red-packet service, which is there inside the room only.
    bool AskHongbao(const std::function<int(IHongBao&)>& request);

private:
    struct MeetingDestroyer {
        void operator()(IMeeting* meeting) const { DestroyMeeting(meeting); }
    };

    struct RollcallEntry {
        std::string name;
        bool answered = false;
    };

    /// The state that each join from outside begins anew.
    struct ClassState {
        bool failover = false;
        bool locked = false;
        uint32_t webLayout = 0;
        bool webUserQuantity = false;
        bool webUserList = false;

        STATE publish = STATE_NEVER_STARTED;
        STATE record = STATE_NEVER_STARTED;
        STATE lostPublish = STATE_NEVER_STARTED; // when the connection went
        STATE lostRecord = STATE_NEVER_STARTED;
        uint32_t beginTime = 0; // server ms; in a pause, how long it has run

        uint32_t lastRollcallEnd = 0; // server ms
        UserId rollcallSender{};
    };

    static constexpr const char* beginTimeKey = "udk.begin.broadcast.time";
    static constexpr const char* rollcallEndKey = "udk.last.rollcall.end.time";
    static constexpr SendFlags xmlFlags = SendFlags::Command | SendFlags::Xml;

    void OnJoinConfirm(int result, const std::vector<MeetingResource>& resources) override;
    void OnLeaveConfirm(int reason) override;
    void OnLeaveIndication(int reason) override;
    bool HasSay(UserId sender, UserId user) const override { return users_.HasSay(sender, user); }
    void OnRoster(const std::vector<RosterUpdateItem>& changes) override;
    void OnSessionIndication(uint16_t type, IMeetingSession* session, bool last) override;
    void OnUpdateRoomData(const std::vector<MeetingResourceUpdate>& updates) override;
    void OnUserRole(UserChange<UserId> change, uint32_t role) override;
    void OnUserPriviledge(UserChange<UserId> change, uint64_t privilege) override;
    void OnStatus(UserChange<UserId> change, uint32_t status) override;
    void OnOrder(UserChange<UserId> change, uint64_t order) override;
    void OnEjectUser(UserChange<UserId> change) override;
    void OnEjectUserEx(UserChange<UserId> change, uint32_t value) override;
    void OnRoomLock(UserId by, bool locked) override;
    void OnUnicast(SendFlags flags, UserId sender, std::string_view bytes) override;
    void OnBroadcastData(SendFlags flags, UserId sender, uint32_t channel,
                         std::string_view bytes) override;
    void OnPublish(uint32_t state, UserId by) override;
    void OnRecord(uint32_t state, UserId by, const std::string& recordId,
                  const std::string& url) override;
    void OnSetUserData(const std::string&, const std::string&) override {}
    void OnSetUserData(const std::string& key, int64_t value) override;
    void OnTokenResponse(int, const MeetingToken&) override {}
    void OnTokenListNotify(UserId, const MeetingToken&) override {}
    void OnBroadConfig(const std::string& text, bool fromRoom) override;
    void OnBroadMsgEx(const std::string& text) override;
    void OnNetworkReport(int level) override;
    void OnTelSysStatus(bool available) override;
    void OnTelCallStatus(const std::string& phoneNumber, uint32_t status,
                         uint32_t callStatus) override;

    void OnMyPrivilegeChanged(uint64_t bits) override;
    void OnUploadStatus(const std::string& path, UploadStatus status, uint32_t percent) override;

    void OnQueryBalance(int result, uint32_t balance) override;
    void OnCreateHongbaoResult(int result, const std::string& id) override;
    void OnGrabHongbao(int result, const std::string& id, uint32_t amount) override;
    void OnQueryHongbaoList(const std::vector<HongbaoInfo>& list) override;
    void OnQueryHongbaoGrabLog(const std::string& id,
                               const std::vector<HongbaoGrabInfo>& list) override;
    void OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>& list) override;

    void StartAfresh();
    void Enter(const std::vector<MeetingResource>& resources);
    void SeedResources();
    void LoseRoom(State next);
    void EndClass();
    void ReportUser(const UserInfo& user, UserUpdateKind kind);
    void AddUser(const MeetingUserInfo& user);
    void TellStatus(const UserInfo& user, uint32_t bits);
    void OnEjected(UserChange<UserId> change, bool withReason);
    bool SetPublishTime(uint32_t time);

    bool SendToAll(SendFlags flags, std::string_view bytes, bool reliable = false);
    bool ControlWebUser(ControlOp op, UserId target);
    void OnXmlMessage(UserId sender, std::string_view text);
    void OnCommand(UserId sender, std::string_view bytes);
    void OnRoomAvControl(ControlOp op, UserId target);
    void OnUserLogQuery(const UserLogQuery& query);
    void OnRollcallRequest(UserId sender, int seconds);
    void OnRollcallAnswer(UserId user);

    RoutineCore& routine_;
    PrvgStrategy privileges_{*this};
    UserMgr users_{privileges_};
    RoomResourceList resources_;
    State state_ = State::Out;
    ClassState class_;
    uint32_t defaultChannel_ = 0;
    uint32_t myStatus_ = 0;

    // Of the roll call that I have made. Times are seconds since 1970.
    std::map<UserId, RollcallEntry> rollcall_;
    uint32_t rollcallStart_ = 0;
    uint32_t rollcallEnd_ = 0;

    std::unique_ptr<IMeeting, MeetingDestroyer> meeting_;
    std::unique_ptr<IUploadService> uploads_;
};
