#include "kit/room/room/RoomImpl.h"

#include "kit/room/config/Config.h"
#include "kit/room/module/ModuleBase.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

/// What the application hears of a join result that another try wouldn't change.
std::optional<int> refusalOf(int code) {
    switch (code) {
        case 15:
            return 2;
        case 14:
            return 3;
        case 5:
            return 4;
        case 17:
            return 5;
        case 19:
            return 6;
        case 20:
            return 7;
        default:
            return std::nullopt;
    }
}

bool callsForRejoin(int leaveReason) {
    return leaveReason == CONF_RESULT_CANT_CONNECT || leaveReason == CONF_RESULT_CONNECTION_LOST ||
           leaveReason == 13;
}

RoomLeaveReason meaningOf(int leaveReason) {
    if (leaveReason == 10 || leaveReason == 11) return LEAVE_EJECTED;
    return leaveReason == 18 ? LEAVE_TIME_UP : LEAVE_CLOSED;
}

bool isSwitchedOn(uint16_t sessionType, const ConferenceSettings& settings) {
    switch (sessionType) {
        case SESSION_AUDIO:
            return settings.audio.enable;
        case SESSION_VIDEO:
            return settings.video.enable;
        case SESSION_DOC:
            return settings.doc.enable;
        case SESSION_QA:
            return settings.qa.enable;
        case SESSION_VOTE:
            return settings.vote.enable;
        case SESSION_FT:
            return settings.ft.enable;
        case SESSION_BROADCAST:
            return settings.broadcast.enable;
        case SESSION_LOD:
            return settings.lod.enable;
        default:
            return sessionType == SESSION_CHAT || sessionType == SESSION_AS;
    }
}

/// Answers whether the mirror has changed.
template <class Value>
bool follow(Value& mirror, Value value) {
    return std::exchange(mirror, value) != value;
}

} // namespace

RoomImpl::RoomImpl(RoutineCore& routine)
    : routine_(routine),
      resources_([this](const auto& updates) { return meeting_->UpdateResource(updates); }),
      meeting_(CreateMeeting(false, true)) {
    logInfo("RoomImpl::RoomImpl() this=", this);
}

bool RoomImpl::JoinRoom() {
    logInfo("RoomImpl::JoinRoom() this=", this);
    if (state_ == State::Joining || state_ == State::Joined) return false;
    const State before = state_;
    if (before == State::Out) StartAfresh();

    const LaunchData& launch = routine_.GetConfig().launch;
    state_ = State::Joining;
    const int result = meeting_->Join(launch.me.role, launch.invisible);
    if (result == RESULT_OK) return true;
    logWarn("RoomImpl::JoinRoom: m_pIMeeting->Join, error=", result, " this=", this);
    state_ = before;
    return false;
}

// A meeting takes its launch data once, and remembers the server that it was on.
void RoomImpl::StartAfresh() {
    LoseRoom(State::Out);
    for (ModuleBase* module : routine_.GetModules()) module->OnNewClass();
    const LaunchData& launch = routine_.GetConfig().launch;
    class_ = {};
    rollcall_.clear();
    users_.Clear();
    users_.SetMyId(launch.me.userId);
    uploads_.reset(); // it names the class and the user of the join before
    meeting_.reset();
    meeting_.reset(CreateMeeting(false, true));
    meeting_->Init(launch.meeting, {}, launch.me, this); // when it fails, so does the join
}

void RoomImpl::OnJoinConfirm(int result, const std::vector<MeetingResource>& resources) {
    if (state_ != State::Joining) return;
    const int code = result & ~CONF_RESULT_FAILOVER;
    class_.failover = result & CONF_RESULT_FAILOVER;
    logInfo("RoomImpl::OnJoinConfirm: nResult=", code, ", nResource=", resources.size(),
            ", failover=", class_.failover, " this=", this);
    if (isJoinSuccess(code)) return Enter(resources);

    const std::optional<int> refusal = refusalOf(code);
    state_ = refusal ? State::Out : State::Reconnecting;
    if (!refusal) return routine_.OnRoomReconnectiong();
    EndClass();
    routine_.OnRoomJoin(*refusal, users_.Me().id, class_.failover);
}

void RoomImpl::Enter(const std::vector<MeetingResource>& resources) {
    state_ = State::Joined;
    for (const MeetingResource& resource : resources) resources_.Add(resource);
    defaultChannel_ = resources_.FindChannel("GEN_ROOM_DEF_CHANN_A");
    MeetingUserInfo me = routine_.GetConfig().launch.me;
    const uint32_t declared = std::exchange(myStatus_, me.status);
    if (const UserInfo* before = users_.FindUser(me.userId)) { // there after a lost connection
        me.status = before->status | declared; // until the server's roster tells my present status
        myStatus_ |= declared & ~before->status & STATUS_ROLLCALL_ANSWERED; // nobody has heard it
    }
    users_.Clear(); // the roster tells the others, but not who has left meanwhile
    users_.AddUser(me);
    routine_.OnRoomJoin(0, users_.Me().id, class_.failover);
    if (state_ == State::Joined) SeedResources();
}

// The first who comes makes what the web page reads.
void RoomImpl::SeedResources() {
    const ConferenceSettings& settings = routine_.GetConfig().settings;
    const auto seed = [this](uint16_t type, uint32_t value) {
        if (!resources_.Find(type)) resources_.SetValue(type, value);
        return resources_.GetValue(type).value_or(value);
    };
    seed(RESOURCE_IPAD_ENABLE, settings.ipad.enable);
    seed(RESOURCE_IPAD_DELAY, settings.ipad.delay);
    class_.webLayout = seed(RESOURCE_WEB_LAYOUT, 0);
    class_.webUserQuantity = seed(RESOURCE_WEB_USER_QUANTITY, 0);
    class_.webUserList = seed(RESOURCE_WEB_USER_LIST, 0);
    if (!resources_.Find(RESOURCE_TEL_MEETING))
        resources_.SetText(RESOURCE_TEL_MEETING, settings.telMeeting.xml);

    routine_.Sink<IRoomEvent>()->OnRoomWebLayoutChange(static_cast<int>(class_.webLayout));
    routine_.Sink<IRoomEvent>()->OnRoomWebHasUserQuantity(class_.webUserQuantity);
    routine_.Sink<IRoomEvent>()->OnRoomWebHasUserlist(class_.webUserList);
}

bool RoomImpl::LeaveRoom(bool closed) {
    logInfo("RoomImpl::LeaveRoom: bClosed=", closed, " this=", this);
    EndClass(); // the server may take its time to confirm
    const State before = std::exchange(state_, State::Out);
    if (before == State::Joined) return meeting_->Leave(closed) == RESULT_OK;
    if (before == State::Joining) meeting_->Leave(false);
    return true;
}

void RoomImpl::OnLeaveConfirm(int reason) {
    logInfo("RoomImpl::OnLeaveConfirm: nResult=", reason, " this=", this);
    LoseRoom(State::Out);
    routine_.OnRoomLeave(LEAVE_ASKED);
}

void RoomImpl::OnLeaveIndication(int reason) {
    logInfo("RoomImpl::OnLeaveIndication: nReason=", reason, " this=", this);
    if (!callsForRejoin(reason)) {
        EndClass();
        LoseRoom(State::Out);
        return routine_.OnRoomLeave(meaningOf(reason));
    }
    if (state_ == State::Out) return OnLeaveConfirm(reason); // lost on my way out

    if (state_ == State::Joined) {
        class_.lostPublish = std::exchange(class_.publish, STATE_STOPPED);
        class_.lostRecord = std::exchange(class_.record, STATE_STOPPED);
    }
    LoseRoom(State::Reconnecting);
    if (state_ == State::Reconnecting) routine_.OnRoomReconnectiong();
}

void RoomImpl::EndClass() {
    for (ModuleBase* module : routine_.GetModules()) module->OnClassEnd();
}

void RoomImpl::LoseRoom(State next) {
    state_ = next;
    resources_.Clear();
    class_.locked = false;
    defaultChannel_ = 0;
    // A meeting that ends without its server closes no sessions.
    for (ModuleBase* module : routine_.GetModules())
        if (module->HasSession()) module->OnUnRegister(0);
}

void RoomImpl::OnSessionIndication(uint16_t type, IMeetingSession* session, bool) {
    logInfo("RoomImpl::OnSessionIndication: inSessType=", type, " this=", this);
    const ConferenceSettings& settings = routine_.GetConfig().settings;
    if (state_ == State::Out || !isSwitchedOn(type, settings)) return;
    ModuleBase* module = routine_.GetModule(type);
    module->Init(session);
    module->SetFeature(settings);
}

void RoomImpl::OnBroadConfig(const std::string& text, bool fromRoom) {
    routine_.GetConfig().OnConfigUpdate(text, fromRoom);
}

void RoomImpl::OnUpdateRoomData(const std::vector<MeetingResourceUpdate>& updates) {
    resources_.Apply(updates);
    const auto value = [this](uint16_t type) { return resources_.GetValue(type).value_or(0); };
    if (resources_.Find(RESOURCE_LOCKED) && follow(class_.locked, value(RESOURCE_LOCKED) != 0))
        routine_.Sink<IRoomEvent>()->OnRoomLock(class_.locked);
    if (follow(class_.webLayout, value(RESOURCE_WEB_LAYOUT)))
        routine_.Sink<IRoomEvent>()->OnRoomWebLayoutChange(static_cast<int>(class_.webLayout));
    if (follow(class_.webUserQuantity, value(RESOURCE_WEB_USER_QUANTITY) != 0))
        routine_.Sink<IRoomEvent>()->OnRoomWebHasUserQuantity(class_.webUserQuantity);
    if (follow(class_.webUserList, value(RESOURCE_WEB_USER_LIST) != 0))
        routine_.Sink<IRoomEvent>()->OnRoomWebHasUserlist(class_.webUserList);
}

void RoomImpl::OnSetUserData(const std::string& key, int64_t value) {
    logInfo("RoomImpl::OnSetUserData: strKey=", key, ", llValue=", value, " this=", this);
    if (key == beginTimeKey) {
        class_.beginTime = static_cast<uint32_t>(value);
    } else if (key == rollcallEndKey) {
        class_.lastRollcallEnd = static_cast<uint32_t>(value);
    } else {
        routine_.OnRoomData(key, value);
    }
}

void RoomImpl::OnRoomLock(UserId, bool locked) {
    logInfo("RoomImpl::OnRoomLock: bLock=", locked, " this=", this);
    routine_.Sink<IRoomEvent>()->OnRoomLock(locked);
}

void RoomImpl::OnNetworkReport(int level) {
    logInfo("KtRoutineImpl::OnNetworkReport: nLevel=", level, " this=", &routine_);
    routine_.Sink<IRoomEvent>()->OnNetworkReport(static_cast<uint8_t>(level));
}
