#include "kit/room/config/Config.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"

using AutoRecord = ConferenceSettings::AutoRecord;

void RoomImpl::JoinRoomFinished() {
    if (state_ != State::Joined || !users_.Me().HasRole(ROLE_STAFF)) return;
    if (class_.failover) {
        if (isOn(class_.lostPublish) && !isOn(class_.publish)) {
            logInfo("RoomImpl::JoinRoomFinished 1, STATE = ", class_.lostPublish, " this=", this);
            Publish(class_.lostPublish);
            // The new server has a clock of its own: the running time starts again.
            SetPublishTime(class_.publish == STATE_PAUSED ? 0 : meeting_->GetServerTime());
        }
        if (isOn(class_.lostRecord) && !isOn(class_.record)) Record(class_.lostRecord);
        return;
    }

    if (!users_.Me().HasRole(ROLE_ORGANIZER)) return;
    const ConferenceSettings& settings = routine_.GetConfig().settings;
    if (settings.broadcast.startOnJoin && !isOn(class_.publish)) {
        logInfo("RoomImpl::JoinRoomFinished 2, STATE = ", STATE_RUNNING, " this=", this);
        Publish(STATE_RUNNING);
    }
    if (settings.record.autoMode == AutoRecord::OnJoin && !isOn(class_.record))
        Record(STATE_RUNNING);
}

bool RoomImpl::Publish(STATE state) {
    const STATE old = class_.publish;
    if (state == old) return false;
    const uint32_t now = meeting_->GetServerTime();
    logInfo("RoomImpl::Publish: old state=", old, ", new action=", state,
            ", begintime=", class_.beginTime, ", svr time=", now, " this=", this);
    const ConferenceSettings& settings = routine_.GetConfig().settings;
    if (meeting_->Publish(state, settings.broadcast.longDelay) != RESULT_OK) return false;
    class_.publish = state;

    // Subtracted from the present, a start gives the time run so far, and that gives a start again.
    const bool goesOn = state == STATE_RUNNING && old <= STATE_PAUSED;
    const bool pauses = state == STATE_PAUSED && old == STATE_RUNNING;
    if (goesOn || pauses) SetPublishTime(now - class_.beginTime);
    if (isOn(old) && !isOn(state)) SetPublishTime(0);

    if (goesOn && !isOn(old) && settings.record.autoMode == AutoRecord::OnPublish)
        Record(STATE_RUNNING);
    return true;
}

bool RoomImpl::SetPublishTime(uint32_t time) {
    logInfo("RoomImpl::SetPublishTime: time=", time, " this=", this);
    class_.beginTime = time;
    return meeting_->SetRoomDataInt(beginTimeKey, time) == RESULT_OK;
}

uint32_t RoomImpl::GetRunningTime() const {
    if (class_.publish == STATE_PAUSED) return class_.beginTime / 1000;
    if (class_.publish != STATE_RUNNING) return 0;
    // My copy of the server's clock may be a little behind that of whoever has just begun.
    const auto running = static_cast<int32_t>(meeting_->GetServerTime() - class_.beginTime);
    return std::max(running, 0) / 1000;
}

bool RoomImpl::Record(STATE state) {
    if (state == class_.record) return false;
    logInfo("RoomImpl::Record: action=", state, " this=", this);
    if (meeting_->Record(state) != RESULT_OK) return false;
    class_.record = state;
    return true;
}

void RoomImpl::OnPublish(uint32_t state, UserId by) {
    logInfo("RoomImpl::OnPublish: nType=", state, ", llHandleUser=", by, " this=", this);
    class_.publish = static_cast<STATE>(state);
    routine_.OnRoomStatus(class_.publish);
}

void RoomImpl::OnRecord(uint32_t state, UserId by, const std::string& recordId,
                        const std::string& url) {
    logInfo("RoomImpl::OnRecord: nType=", state, ", llHandleUser=", by, ", strID=", recordId,
            ", strURL=", url, " this=", this);
    class_.record = static_cast<STATE>(state);
    routine_.OnRoomRecordStatus(class_.record);
}
