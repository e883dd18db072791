/*
 * Runs the life of a routine: launch, join, rejoin, leave and release. Launch data waits until no
 * class uses the old configuration, then RoomJoin takes it. Four timers drive what follows, and
 * all arrive in OnTimer. Events go to the application through Sink, whose counter lets Release be
 * called from inside an event: deletion then waits until the last call has returned.
 */
#include "kit/room/routine/RoutineCore.h"

#include "kit/room/config/Config.h"
#include "kit/room/config/WebLaunchParser.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/video/ModuleVideo.h"

namespace {

constexpr auto rejoinPause = 2s;
constexpr auto joinFinishPause = 2s; // by then the room has told its state
constexpr auto networkReportInterval = 3s;

} // namespace

// Each part receives *this while it is still under construction, so its constructor may use only
// members declared before it.
RoutineCore::RoutineCore(RoutineEngines engines)
    : engines_(std::move(engines)),
      config_(std::make_unique<Config>(*this)),
      launchParser_(std::make_unique<WebLaunchParser>(*this)),
      room_(std::make_unique<RoomImpl>(*this)) {
    logInfo("KtRoutineImpl::KtRoutineImpl this=", this);
}

RoutineCore::~RoutineCore() { logInfo("KtRoutineImpl::~KtRoutineImpl this=", this); }

void RoutineCore::Release() {
    // The video engine ends later, when there is no sink left to stop the camera.
    if (capturing_) OnStopCapture();
    // From here on, events raised during destruction reach only the do-nothing sinks.
    sinks_.Clear();
    // Released inside OnRoomJoin, for example, sinkCalls_ is 1 and the object lives on; at 0 it is
    // deleted at once.
    life_ = sinkCalls_ > 0 ? Life::ReleasedInCall : Life::Ending;
    if (life_ == Life::Ending) delete this;
}

void RoutineCore::EndSinkCall() {
    // Calls nest: going from 2 to 1 returns here, only 1 to 0 continues. Ending then keeps later
    // sink calls from queueing a second delete.
    if (--sinkCalls_ > 0 || life_ != Life::ReleasedInCall) return;
    life_ = Life::Ending;

    struct Remains final : CReferenceControlT<> {
        explicit Remains(RoutineCore* routine) : routine(routine) {}
        ~Remains() override { delete routine; }
        RoutineCore* routine;
    };
    // Not deleted directly, because the function that raised the event is still running on this
    // object.
    deleteOnNextTimerPass(new Remains(this));
}

const UserInfo& RoutineCore::Me() const { return room_->GetUsers().Me(); }

bool RoutineCore::ConnectWithLaunchCode(const std::string& code) {
    return launchParser_->ParseWithLaunchCode(code);
}

bool RoutineCore::ConnectWithKeyValue(const std::string& launchText) {
    launchParser_->ParseWithINI(launchText);
    return true;
}

void RoutineCore::OnWebLaunch(const LaunchData* launch, const std::string& reason) {
    logInfo("RoomImpl::OnWebLaunch: Success=", launch != nullptr, ", reason=", reason,
            " this=", this);
    if (launch) {
        // A copy, since the room may be in a class and need the present configuration until the
        // next RoomJoin.
        waitingLaunch_ = std::make_unique<LaunchData>(*launch);
        if (room_->GetState() == RoomImpl::State::Out) TakeWaitingLaunch();
    }
    Sink<IRoomEvent>()->OnRoomConnect(launch != nullptr);
}

void RoutineCore::TakeWaitingLaunch() {
    // Needs waiting data. The exchange empties the pointer, so the same launch is not taken twice.
    config_->launch = *std::exchange(waitingLaunch_, nullptr);
    config_->SaveLaunchSettings();
}

void RoutineCore::NotifyUpgrade(const std::string& downloadUrl) {
    logWarn("KtRoutineImpl::NotifyUpgrade:downloadUrl=", downloadUrl, " this=", this);
    Sink<IRoomEvent>()->OnUpgrade(downloadUrl);
}

bool RoutineCore::RoomJoin() {
    const RoomImpl::State state = room_->GetState();
    if (state == RoomImpl::State::Joining || state == RoomImpl::State::Joined) return false;
    if (waitingLaunch_) {
        if (state == RoomImpl::State::Reconnecting) room_->LeaveRoom(false); // gives that class up
        TakeWaitingLaunch();
    }
    // Clears a mark left by an ejection, or the next leave would go unreported.
    leaveNotified_ = false;
    const MeetingLaunchInfo& meeting = config_->launch.meeting;
    const bool knowsServer = !meeting.albAddress.empty() || !meeting.albAddress2.empty();
    // One of the two addresses is enough. JoinRoom stands last, so it is not tried without an
    // address or after a release.
    return knowsServer && life_ == Life::Owned && room_->JoinRoom();
}

void RoutineCore::OnRoomJoin(int result, UserId me, bool failover) {
    if (result == 0) {
        joinFinishTimer_.Schedule(this, joinFinishPause, 1);
        networkTimer_.Schedule(this, networkReportInterval);
    } else {
        // Also stops the rejoin timer, so a failed join ends the retries.
        CancelTimers();
    }
    Sink<IRoomEvent>()->OnRoomJoin(result, me, failover);
}

bool RoutineCore::RoomLeave(bool endClass) {
    CancelTimers();
    return room_->LeaveRoom(endClass);
}

void RoutineCore::OnRoomLeave(RoomLeaveReason reason) {
    CancelTimers();
    const bool isKnown = std::exchange(leaveNotified_, false);
    if (!isKnown) Sink<IRoomEvent>()->OnRoomLeave(reason);
}

void RoutineCore::OnEjected(bool withReason) {
    // Set before leaving, because OnRoomLeave may follow from within; it then swallows one report,
    // and the sink hears only of the ejection.
    leaveNotified_ = true;
    RoomLeave(false);
    Sink<IRoomEvent>()->OnRoomLeave(withReason ? LEAVE_EJECTED_WITH_REASON : LEAVE_EJECTED);
}

void RoutineCore::OnRoomReconnectiong() {
    logWarn("KtRoutineImpl::OnRoomReconnectiong this=", this);
    reJoinTimer_.Schedule(this, rejoinPause, 1);
    Sink<IRoomEvent>()->OnRoomReconnecting();
}

void RoutineCore::OnRollcall(int seconds) {
    // With seconds = -5 the timer gets 0, while the sink still receives -5.
    rollcallTimer_.Schedule(this, std::chrono::seconds(std::max(seconds, 0)), 1);
    room_->OnRollcallStart();
    Sink<IRoomEvent>()->OnRollcall(seconds);
}

bool RoutineCore::RoomRollcallAck() {
    rollcallTimer_.Cancel();
    return room_->RollcallAck();
}

void RoutineCore::CancelTimers() {
    for (CTimerWrapper* timer : {&reJoinTimer_, &joinFinishTimer_, &rollcallTimer_, &networkTimer_})
        timer->Cancel();
}

void RoutineCore::OnTimer(CTimerWrapper* timer) {
    // A released routine may still await deletion, and its timers must do nothing.
    if (life_ != Life::Owned) return;
    if (timer == &reJoinTimer_) {
        logInfo("KtRoutineImpl::OnTimer: reJoinTimer this=", this);
        // Retries every 2 s while JoinRoom refuses. It bypasses RoomJoin, so waiting launch data
        // stays untouched.
        if (room_->GetState() == RoomImpl::State::Reconnecting && !room_->JoinRoom())
            reJoinTimer_.Schedule(this, rejoinPause, 1);
    } else if (timer == &joinFinishTimer_) {
        logInfo("KtRoutineImpl::OnTimer: joinFinishTimer this=", this);
        room_->JoinRoomFinished();
    } else if (timer == &rollcallTimer_) {
        logInfo("KtRoutineImpl::OnTimer: m_rollcallTimer this=", this);
        room_->OnRollcallTimeout();
    } else {
        uint32_t sending = 0;
        uint32_t receiving = 0;
        room_->GetMeeting().GetConfOption(CONF_OPT_SEND_BW, &sending);
        room_->GetMeeting().GetConfOption(CONF_OPT_RECV_BW, &receiving);
        Sink<IRoomEvent>()->OnNetworkQuality(static_cast<int>(sending),
                                             static_cast<int>(receiving));
    }
}
