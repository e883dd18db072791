/*
 * Joins three parties: the application, which calls IMeeting and hears through IMeetingSink; the
 * conference in conf_, which reports through IGCCSink; and the room in room_, which reports
 * through IVMRoomSink. The sink interfaces are private bases, so callbacks come in through the
 * objects they were registered with and not from users of the class. Calls go down with user ids
 * and come back up with node ids, and users_ stands between the two. The state falls into what
 * Init stores for every later join and what a single join builds, which TearDown takes apart.
 */
#pragma once

#include <array>

#include "kit/conference/common/ClosedOnRelease.h"
#include "kit/conference/conf/IGCCInterface.h"
#include "kit/conference/meeting/CSimpleSession.h"
#include "kit/conference/meeting/IMeeting.h"
#include "kit/conference/meeting/UserDirectory.h"

/// The one object through which a class is joined and used. It takes the conference from the ping
/// to the room, hands out the sessions, and translates between user ids and node ids.
class CSimpleConfWrapper final : public IMeeting,
                                 public ClosedOnRelease<IReferenceControl>,
                                 private IGCCSink,
                                 private IVMRoomSink,
                                 private CTimerWrapperSink {
public:
    CSimpleConfWrapper(bool standalone, bool needPing);
    ~CSimpleConfWrapper() override;

    /// From any thread.
    void Destroy();

    // The directory is a member that TearDown resets in place, so the reference stays valid while
    // the entries vanish.
    UserDirectory& GetUsers() { return users_; }
    // Comes from the room's answer, whereas me_.nodeId comes from the conference's.
    NodeId GetMyRoomNode() const { return myRoomNode_; }

    int Init(const MeetingLaunchInfo& launch, const std::vector<MeetingResource>& resources,
             const MeetingUserInfo& me, IMeetingSink* sink) override;
    int Join(uint32_t role, bool invisible) override;
    int Leave(bool closeConference) override;

    int UpdateMyInfo(const MeetingUserInfo& me) override;
    int SetUserRole(uint32_t role, UserId user) override;
    int SetUserPrivilege(uint64_t privilege, UserId user) override;
    int SetUserStatus(uint32_t status, UserId user) override;
    int SetUserSort(uint64_t order, UserId user) override;
    int EjectUser(UserId user) override;
    int EjectUserEx(UserId user, uint32_t value) override;
    int LockRoom(bool lock) override;
    int Publish(uint32_t state, uint32_t parameter) override;
    int Record(uint32_t state) override;
    int SetToken(const MeetingToken& token, bool clientOwner) override;
    int SetRoomData(const std::string& key, const std::string& value) override;
    int SetRoomDataInt(const std::string& key, uint64_t value) override;
    int UpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;
    int SendToUser(UserId user, SendFlags flags, std::string_view bytes) override;
    int SendData(uint32_t destination, SendFlags flags, std::string_view bytes,
                 bool reliable) override;
    int SendToGroup(Group group, SendFlags flags, std::string_view bytes, bool reliable) override;
    int InvitePhone(const std::string& phoneNumber, UserId& user,
                    const std::string& userName) override;
    int CancelInvitePhone(const std::string& phoneNumber) override;
    uint32_t GetServerTime() const override;
    int GetConfSetting(std::string& text) override;
    int GetConfOption(uint32_t option, void* output) override;
    int SetISPNet(const std::string& idcId) override;
    int GetIDC(std::string& idcId) override;
    std::unique_ptr<IUploadService> CreateUploadService(const std::string& url,
                                                        IUploadServiceSink* sink) override;
    CSmartPointerT<IHongBao> GetHongBao(const std::string& url, IHongBaoSink* sink) override;

private:
    // Expects that Join has stored the role and has checked that no connection exists.
    int StartConference();
    // Needs room_ to be set.
    int RegisterInRoom();
    void ReleaseRoom();
    // Leaves conf_, param_, idcs_ and sink_ alone, and finds nothing more to do when called twice.
    void TearDown();
    void OnLastRelease() override;
    void OnTimer(CTimerWrapper* timer) override;

    // This template and the next are just declared here, so a source file that calls them needs
    // their definitions in view.
    template <class Request>
    int AskAbout(UserId user, int unknownUser, Request request);
    // The change arrives with node ids while the sink's method takes user ids; the values that
    // follow have the same types on both sides.
    template <class... Values>
    void TellAbout(UserChange<NodeId> change,
                   void (IMeetingSink::*tell)(UserChange<UserId>, Values...), Values... values);

    void OnPingConfirm(int result) override;
    void OnJoinConfirm(const JoinConfirm& confirm) override;
    void OnLeaveConfirm(int result) override;
    void OnLeaveIndication(int reason, uint32_t detail) override;
    void OnNetworkReport(bool poor, bool fromSending) override;

    void OnRegisterConfirm(int result, NodeId me,
                           const std::vector<ResourceItem>& resources) override;
    // Gives up the room but not the conference; the session wrappers stay in their slots until
    // TearDown.
    void OnUnregisterConfirm(int) override { ReleaseRoom(); }
    void OnRoomClosed(int, NodeId) override { ReleaseRoom(); }
    void OnSessionIndication(uint16_t type, uint32_t value, uint32_t serverId, bool last) override;
    void OnRoster(NodeId by, const std::vector<RosterUpdateItem>& changes) override;
    void OnUpdateResource(const std::vector<ResourceUpdateItem>& updates) override;
    void OnReceiveData(const DataRoute& route, const CDataPackage& data) override;
    void OnUserRole(UserChange<NodeId> change, uint32_t role) override;
    void OnUserPrivilege(UserChange<NodeId> change, uint64_t privilege) override;
    void OnUserStatus(UserChange<NodeId> change, uint32_t status) override;
    void OnUserSort(UserChange<NodeId> change, uint64_t order) override;
    void OnEjectUser(UserChange<NodeId> change) override;
    void OnEjectUserEx(UserChange<NodeId> change, uint32_t value) override;
    void OnRoomLock(NodeId by, bool locked) override;
    void OnPublish(uint32_t state, NodeId by) override;
    void OnRecord(uint32_t state, NodeId by) override;
    void OnRecordStop(const std::string& url, const std::string& recordId) override;
    void OnSetUserData(const std::string& key, const std::string& value) override;
    void OnSetUserData(const std::string& key, int64_t value) override;
    void OnTokenConfirm(int result, const MeetingToken& token) override;
    void OnTokenNotify(NodeId owner, const MeetingToken& token) override;
    void OnBroadConfig(const std::string& text) override;
    void OnBroadMsgEx(const std::string& text) override;
    void OnTelSysStatus(bool available) override;
    void OnTelCallStatus(const std::string& phoneNumber, uint32_t status,
                         uint32_t callStatus) override;

    // Constant because the constructor and OnLastRelease must decide alike, or the manager's Init
    // and Uninit would no longer pair up.
    const bool standalone_;
    const bool needPing_;
    // The thread on which Destroy gives back its reference. It may be null, and then any thread
    // will do.
    const CSmartPointerT<CThreadWrapper> ownerThread_;
    // Not owned. Null before Init and after an Init with a null sink, so it is tested before each
    // use.
    IMeetingSink* sink_ = nullptr;
    // Kept after Init to start a closed conference anew and to identify uploads.
    ConfParam param_;
    std::vector<IdcInfo> idcs_;
    std::vector<ResourceItem> resources_; // of the join; the first is the audio codec
    // Init copies it, Join sets the role, and OnJoinConfirm fills in the node id.
    MeetingUserInfo me_;
    // Remembered so that a retry by timer joins in the same way as the call that failed.
    bool invisible_ = false;
    // Runs for 3 s after a ping that may succeed later; Join, Leave and TearDown cancel it.
    CTimerWrapper pingRetry_;

    // Set by Init and held until the last release, across any number of joins.
    CSmartPointerT<IGCCInterface> conf_;
    // Null until a join is confirmed, and again once the room is released.
    CSmartPointerT<IVMRoom> room_;
    // Let go together with the room.
    CSmartPointerT<IHongBao> hongbao_;
    // Indexed by session type, with one wrapper for each type.
    std::array<CSmartPointerT<CSimpleSession>, ST_MAX_SESS_TYPE> sessions_;
    // Join forgets the users in it; TearDown replaces the whole directory.
    UserDirectory users_;
    // Counts only together with room_: both lead Join to register again without a new ping.
    bool roomRefused_ = false;
    NodeId myRoomNode_{};
    // This and the next are taken from the latest join confirm and aren't reset by TearDown.
    uint32_t confChannel_ = 0;
    uint32_t roomControlChannel_ = 0;
};
