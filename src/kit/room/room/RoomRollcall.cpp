#include "kit/base/core/TimeValue.h"
#include "kit/base/core/Xml.h"
#include "kit/room/config/Config.h"
#include "kit/room/module/ModuleBytes.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

constexpr uint32_t graceMs = 35000; // before the next roll call

} // namespace

bool RoomImpl::Rollcall(int seconds) {
    const uint32_t now = meeting_->GetServerTime();
    if (class_.lastRollcallEnd != 0 && now <= class_.lastRollcallEnd) return false;

    const UserInfo& me = users_.Me();
    const uint32_t start = secondsSince1970();
    TiXmlDocument document;
    xml::add(document, "ems",
             {{"type", "rollCall2"},
              {"senderId", toNumber(me.id)},
              {"senderName", me.name},
              {"timeout", seconds},
              {"time", start}});
    const std::string text = xml::print(document);
    logInfo("RoomImpl::Rollcall(): tp=", text, " this=", this);
    if (!SendToAll(xmlFlags, text)) return false;

    class_.lastRollcallEnd = now + static_cast<uint32_t>(seconds) * 1000 + graceMs;
    meeting_->SetRoomDataInt(rollcallEndKey, class_.lastRollcallEnd);
    rollcallStart_ = start;
    rollcallEnd_ = start + seconds;
    rollcall_.clear();
    for (const UserInfo* user : users_.GetUsers())
        if (!user->HasRole(ROLE_STAFF)) rollcall_[user->id] = {user->name};
    return true;
}

void RoomImpl::OnRollcallRequest(UserId sender, int seconds) {
    if (!users_.Me().HasRole(ROLE_ATTENDEE)) return;
    class_.rollcallSender = sender;
    routine_.OnRollcall(seconds);
}

void RoomImpl::OnRollcallStart() {
    SetMyStatus((myStatus_ & ~STATUS_ROLLCALL_MISSED) | STATUS_ROLLCALL_ASKED);
}

void RoomImpl::OnRollcallTimeout() { ChangeMyStatus(STATUS_ROLLCALL_MISSED, true); }

bool RoomImpl::RollcallAck() {
    SetMyStatus((myStatus_ & ~STATUS_ROLLCALL_MISSED) | STATUS_ROLLCALL_ANSWERED);
    TiXmlDocument document;
    xml::add(document, "ems",
             {{"type", "rollCall2Ack"},
              {"senderId", toNumber(users_.Me().id)},
              {"time", secondsSince1970()}});
    const std::string text = xml::print(document);
    logInfo("RoomImpl::RollcallAck(): tp=", text, " this=", this);
    return meeting_->SendToUser(class_.rollcallSender, xmlFlags, text) == RESULT_OK;
}

void RoomImpl::OnRollcallAnswer(UserId user) {
    if (const auto entry = rollcall_.find(user); entry != rollcall_.end())
        entry->second.answered = true;
    routine_.Sink<IRoomEvent>()->OnRollcallAck(user);
}

bool RoomImpl::SaveRollcallResult() {
    const MeetingLaunchInfo& launch = routine_.GetConfig().launch.meeting;
    TiXmlDocument document;
    xml::addDeclaration(document);
    xml::Element& result = xml::add(document, "rollcall",
                                    {{"siteid", launch.siteId},
                                     {"confid", launch.confId},
                                     {"starttime", rollcallStart_},
                                     {"endtime", rollcallEnd_}});
    for (const auto& [id, entry] : rollcall_)
        xml::addText(
            xml::add(result, "user", {{"id", toNumber(id)}, {"status", entry.answered ? 1 : 0}}),
            entry.name);

    const RollcallResultMessage message{xml::print(document)};
    if (!SendToAll(SendFlags::Command, *toBytes(message))) return false;
    logInfo("RoomImpl::SaveRollcallResult:", message.xml, " this=", this);
    rollcall_.clear();
    return true;
}
