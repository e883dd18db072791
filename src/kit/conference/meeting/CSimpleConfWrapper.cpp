/*
 * Carries a meeting from its creation through ping, join and room registration to its teardown.
 * Joining is a chain of callbacks: Join starts the ping, OnPingConfirm joins the conference,
 * OnJoinConfirm fetches the default room and registers in it, and OnRegisterConfirm passes the
 * room's answer to the sink. Without needPing_ the ping is skipped. A ping that may succeed later
 * starts a timer, which calls Join again. Init has to come first; TearDown undoes what joining has
 * built but leaves conf_, so that Join can follow once more.
 */
#include "kit/conference/meeting/CSimpleConfWrapper.h"

#include "kit/base/core/CRelativeTimeStamp.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/conference/conf/CArmConf.h"
#include "kit/conference/upload/CUploadService.h"

// The life of the meeting. What passes through it in the room is in CSimpleConfWrapperRoom.cpp.

namespace {

// The default argument is evaluated at the call, so the assertion names the method that lacked a
// conference and not this helper.
int noConference(int result, std::source_location where = std::source_location::current()) {
    return assertFailed("m_conf.Get()", result, where);
}

// A thread that the manager doesn't know is replaced by the main thread. The result can be null
// when there is no manager; Destroy then releases on the spot.
CThreadWrapper* callingThread() {
    CThreadManager* threads = CThreadManager::Instance();
    CThreadWrapper* current = CThreadManager::GetCurrentThread();
    return current || !threads ? current : threads->GetMainThread();
}

// The start time is the moment of Init, not one from the launch data. Fields that aren't named
// here keep their defaults.
ConfParam paramOf(const MeetingLaunchInfo& launch) {
    return {.confId = launch.confId,
            .confName = launch.confName,
            .confPassword = launch.confPassword,
            .mainIdc = launch.mainIdc,
            .serviceType = launch.serviceType,
            .siteId = launch.siteId,
            .userId = launch.userId,
            .albAddress = launch.albAddress,
            .albAddress2 = launch.albAddress2,
            .startTime = secondsSince1970()};
}

/// The load balancer's refusals that asking again doesn't change.
bool isFinal(int pingResult) { return pingResult == 4 || pingResult == 5 || pingResult == 15; }

} // namespace

// The reference added here belongs to the caller, and Destroy gives it back.
IMeeting* CreateMeeting(bool standalone, bool needPing) {
    auto* meeting = new CSimpleConfWrapper(standalone, needPing);
    meeting->AddReference();
    logInfo("CreateMeeting, pMeeting=", meeting);
    return meeting;
}

void DestroyMeeting(IMeeting* meeting) {
    logInfo("DestroyMeeting pMeetingInstance=", meeting);
    // The cast relies on the pointer having come from CreateMeeting.
    if (meeting) static_cast<CSimpleConfWrapper*>(meeting)->Destroy();
    logInfo("DestroyMeeting end");
}

void MeetingHeartBeat() {
    if (CThreadManager* threads = CThreadManager::Instance())
        threads->GetMainThread()->OnHeartBeat();
}

CSimpleConfWrapper::CSimpleConfWrapper(bool standalone, bool needPing)
    : standalone_(standalone), needPing_(needPing), ownerThread_(callingThread()) {
    // Paired with ArmMgrUninit in OnLastRelease. A standalone meeting skips both and makes its own
    // CArmConf in Init.
    if (!standalone_) ArmMgrInit();
    logInfo("CSimpleConfWrapper::CSimpleConfWrapper this=", this);
}

CSimpleConfWrapper::~CSimpleConfWrapper() {
    logInfo("CSimpleConfWrapper::~CSimpleConfWrapper this=", this);
}

void CSimpleConfWrapper::Destroy() {
    if (!ownerThread_ || ownerThread_->IsCurrent()) {
        // From another thread the call posts itself to the owner and ends up here on the second
        // pass. Capturing the bare this works because the reference is still held until then.
        ReleaseReference();
    } else if (ownerThread_->GetMsgQueue()->Post([this] { Destroy(); }) != RESULT_OK) {
        logWarn("CSimpleConfWrapper::Destroy, the owner thread has ended this=", this);
    }
}

void CSimpleConfWrapper::OnLastRelease() {
    // The sink goes first so that nothing in the teardown reaches it. The conference is released
    // before the manager that created it is given up.
    sink_ = nullptr;
    TearDown();
    conf_ = nullptr;
    if (!standalone_) ArmMgrUninit();
}

int CSimpleConfWrapper::Init(const MeetingLaunchInfo& launch,
                             const std::vector<MeetingResource>& resources,
                             const MeetingUserInfo& me, IMeetingSink* sink) {
    // A null sink isn't an error but the way to stop the callbacks; the conference, if there is
    // one, is left as it is.
    if (!sink) {
        sink_ = nullptr;
        return RESULT_OK;
    }
    if (conf_) return assertFailed("m_conf.Get() == NULL", RESULT_ALREADY_INITIALIZED);

    param_ = paramOf(launch);
    for (const IdcEntry& idc : launch.idcs)
        idcs_.push_back(
            {.url = idc.url, .id = idc.id, .ipOwners = static_cast<uint16_t>(idc.type)});
    if (standalone_) {
        conf_ = makeCounted<CArmConf>();
    } else if (CreateConference(conf_) != RESULT_OK) {
        return RESULT_FAILURE;
    }
    const int result = conf_->Init(this, param_, idcs_);
    logInfo("CSimpleConfWrapper::Init, rv=", result, ",dwResourceNum=", resources.size(),
            " this=", this);
    if (result != RESULT_OK) return result;

    me_ = me;
    // The codec entry has to stay in front, because OnPingConfirm writes the codec from the
    // settings into the first element.
    resources_ = {{.type = RESOURCE_AUDIO_CODEC, .value = 0}};
    for (const MeetingResource& resource : resources) resources_.push_back(users_.ToWire(resource));
    sink_ = sink;
    return RESULT_OK;
}

int CSimpleConfWrapper::Join(uint32_t role, bool invisible) {
    if (!conf_) return noConference(RESULT_NOT_AVAILABLE);
    // The conference was joined but the room said no. Joining again then repeats just the
    // registration, the one case in which a connected conference is accepted.
    const bool onlyTheRoom = room_ && roomRefused_;
    if (conf_->IsConnected() && !onlyTheRoom)
        return assertFailed("m_status <= CONF_GETSVR", RESULT_NOT_INITIALIZED);

    // All of this comes before the ping, since a server that is known already is confirmed inside
    // Ping, and OnPingConfirm then joins with me_ at once.
    me_.role = role;
    invisible_ = invisible;
    users_.ForgetUsers();
    pingRetry_.Cancel();
    return onlyTheRoom ? RegisterInRoom() : StartConference();
}

int CSimpleConfWrapper::StartConference() {
    // A conference that has ended for good needs a new Init, which is why param_ and idcs_ are
    // kept.
    if (conf_->IsClosed())
        if (const int result = conf_->Init(this, param_, idcs_); result != RESULT_OK) return result;
    // Bit 1 wins over bit 2: roles 1 and 3 ping with 1, roles 2 and 6 with 2, and role 4 with 0.
    if (needPing_) return conf_->Ping(me_.role & 1 ? 1 : me_.role & 2);

    // The option is passed as a bare pointer and read as a uint8_t, so the variable must have
    // exactly that type.
    const uint8_t direct = 1;
    const int result = conf_->SetOpt(CONF_OPT_DIRECT_SERVER, &direct);
    return result == RESULT_OK ? conf_->Join({}, {}, &me_) : result;
}

int CSimpleConfWrapper::Leave(bool closeConference) {
    if (!conf_) return noConference(RESULT_NOT_AVAILABLE);
    // Otherwise a retry that is still waiting would join again after the user has left.
    pingRetry_.Cancel();
    return conf_->Leave(0, closeConference);
}

void CSimpleConfWrapper::OnPingConfirm(int result) {
    // Reported as the result of the join, as no retry follows.
    if (isFinal(result)) {
        if (sink_) sink_->OnJoinConfirm(result, {});
        return;
    }
    if (result != RESULT_OK) {
        // The sink isn't told about this failure; OnTimer repeats the whole Join with the same
        // role and visibility.
        pingRetry_.Schedule(this, 3s, 1);
        return;
    }

    std::string setting;
    if (GetConfSetting(setting) == RESULT_OK) {
        const std::string audio = xmlElement(xmlElement(setting, "conf"), "audio");
        if (const std::string codec = xmlAttribute(audio, "codec"); !codec.empty()) {
            // A setting with codec="9" in its audio element makes the first resource's value 9.
            // Without the attribute the value stays what it was, 0 at first.
            resources_.front().value = leadingNumber(codec);
            logInfo("CSimpleConfWrapper::OnPingConfirm,CODEC TYPE =", codec, " this=", this);
        }
    }
    if (conf_->Join(resources_, {}, &me_) != RESULT_OK && sink_)
        sink_->OnJoinConfirm(CONF_RESULT_CANT_CONNECT, {});
}

void CSimpleConfWrapper::OnTimer(CTimerWrapper*) {
    if (const int result = Join(me_.role, invisible_); result != RESULT_OK)
        logWarn("CSimpleConfWrapper::OnTimer, can't join, rv=", result, " this=", this);
}

// The sink hears that it has joined when the room has said so too.
void CSimpleConfWrapper::OnJoinConfirm(const JoinConfirm& confirm) {
    if (confirm.result != RESULT_OK && confirm.result != CONF_RESULT_ALSO_OK) {
        if (sink_) sink_->OnJoinConfirm(confirm.result, {});
        return;
    }
    // Must be set before RegisterInRoom, which sends me_ to the room.
    me_.nodeId = confirm.node;
    confChannel_ = confirm.confChannel;
    roomControlChannel_ = confirm.roomControlChannel;
    for (const uint32_t id :
         {confChannel_, roomControlChannel_, confirm.defaultRoomId, confirm.defaultRoomChannel})
        users_.AddServer(id);
    if (conf_->GetRoom(confirm.defaultRoomId, room_) != RESULT_OK) {
        if (sink_) sink_->OnJoinConfirm(CONF_RESULT_CONNECTION_LOST, {});
        return;
    }
    if (room_->Init(this) != RESULT_OK || RegisterInRoom() != RESULT_OK)
        logWarn("CSimpleConfWrapper::OnJoinConfirm, can't register this=", this);

    std::string setting;
    if (sink_ && GetConfSetting(setting) == RESULT_OK) sink_->OnBroadConfig(setting, false);
}

int CSimpleConfWrapper::RegisterInRoom() {
    // Cleared while the answer is outstanding, so that another Join is refused instead of
    // registering twice.
    roomRefused_ = false;
    return room_->Register(invisible_ ? ROOM_REGISTER_INVISIBLE : ROOM_REGISTER_VISIBLE, me_);
}

void CSimpleConfWrapper::OnRegisterConfirm(int result, NodeId me,
                                           const std::vector<ResourceItem>& resources) {
    myRoomNode_ = me;
    // Set before the sink is called, so that a sink which answers a refusal with Join gets the
    // room-only path.
    roomRefused_ = !isJoinSuccess(result);
    logInfo("CSimpleConfWrapper::OnRegisterConfirm,nResult=", result, ", m_pSink-", sink_,
            ",dwUserID=", me, " this=", this);
    if (sink_) sink_->OnJoinConfirm(result, users_.FromWire(resources));
}

void CSimpleConfWrapper::OnSessionIndication(uint16_t type, uint32_t, uint32_t serverId,
                                             bool last) {
    // The type is used as an index into sessions_, so it has to be checked before anything else.
    if (type >= ST_MAX_SESS_TYPE) {
        assertFailed("inSessType<ST_MAX_SESS_TYPE", RESULT_INVALID_ARGUMENT);
        return;
    }
    CSmartPointerT<IVMSession> session;
    if (!sink_ || room_->GetSession(type, session) != RESULT_OK) return;
    users_.AddServer(serverId);

    // A session has one sink: one that is announced again keeps its wrapper.
    auto& slot = sessions_[type];
    if (!slot || !slot->Wraps(session.get())) {
        if (slot) slot->Close();
        slot = makeCounted<CSimpleSession>(type, session, *this);
    }
    // The temporary pointer holds a reference for the length of the call. If the sink leaves from
    // inside it, TearDown empties the slot, but the wrapper lives on until the call returns.
    sink_->OnSessionIndication(type, CSmartPointerT(slot).get(), last);
}

void CSimpleConfWrapper::OnLeaveConfirm(int result) {
    // Done before the sink hears of it: a sink that joins again in the callback would otherwise
    // have its new state torn down.
    TearDown();
    if (sink_) sink_->OnLeaveConfirm(result);
}

void CSimpleConfWrapper::OnLeaveIndication(int reason, uint32_t) {
    TearDown();
    if (sink_) sink_->OnLeaveIndication(reason);
}

void CSimpleConfWrapper::OnNetworkReport(bool poor, bool) {
    // The sink expects a number where the conference has two states, so poor becomes 20 and good
    // becomes 80. Whether sending or the server caused the report is dropped.
    if (sink_) sink_->OnNetworkReport(poor ? 20 : 80);
}

void CSimpleConfWrapper::ReleaseRoom() {
    hongbao_ = nullptr;
    // room_ is emptied before Detach, so whatever Detach sets off finds no room here.
    if (const auto room = std::exchange(room_, nullptr)) room->Detach();
}

void CSimpleConfWrapper::TearDown() {
    // The array is swapped for an empty one first, so closing a session can't disturb the loop.
    // Types that were never announced have empty slots.
    for (const auto& session : std::exchange(sessions_, {}))
        if (session) session->Close();
    ReleaseRoom();
    users_ = {};
    pingRetry_.Cancel();
}

uint32_t CSimpleConfWrapper::GetServerTime() const {
    return CRelativeTimeStamp::Instance().GetTimeStamp();
}

int CSimpleConfWrapper::GetConfSetting(std::string& text) {
    return conf_ ? conf_->GetOpt(CONF_OPT_SETTING, &text) : noConference(RESULT_NOT_AVAILABLE);
}

int CSimpleConfWrapper::GetConfOption(uint32_t option, void* output) {
    // The result is dropped, so a caller can't tell from RESULT_OK that the output was written;
    // without a conference it is left untouched.
    if (conf_) std::ignore = conf_->GetOpt(option, output);
    return RESULT_OK;
}

int CSimpleConfWrapper::SetISPNet(const std::string& idcId) {
    logInfo("CSimpleConfWrapper::SetISPNet,strIDCID-", idcId, " this=", this);
    return conf_ ? conf_->SetISPNet(0, idcId) : noConference(RESULT_NOT_INITIALIZED);
}

int CSimpleConfWrapper::GetIDC(std::string& idcId) {
    uint32_t ipOwner = 0;
    // The network line is read because GetIDC demands it, and is then discarded.
    return conf_ ? conf_->GetIDC(ipOwner, idcId) : RESULT_OK;
}

std::unique_ptr<IUploadService> CSimpleConfWrapper::CreateUploadService(const std::string& url,
                                                                        IUploadServiceSink* sink) {
    // Built from what Init stored and not from conf_, so the service can be created whether or not
    // the meeting is joined.
    const UploadIdentity identity{.albAddress = param_.albAddress,
                                  .userId = param_.userId,
                                  .siteId = param_.siteId,
                                  .confId = param_.confId};
    return std::make_unique<CUploadService>(sink, identity, url);
}
