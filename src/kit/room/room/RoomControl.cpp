#include "kit/base/core/TextUtil.h"
#include "kit/base/core/TimeValue.h"
#include "kit/base/core/Xml.h"
#include "kit/room/audio/ModuleAudio.h"
#include "kit/room/config/Config.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

constexpr uint32_t ejectReason = 0x10001;

void addWebCommand(TiXmlDocument& document, ControlOp op, const std::string& myName) {
    const auto add = [&](std::initializer_list<xml::Attribute> attributes) {
        xml::add(document, "ems", attributes);
    };
    switch (op) {
        case ControlOp::ForbidChat:
            return add({{"type", "muteChat"}, {"on", 1}});
        case ControlOp::AllowChat:
            return add({{"type", "muteChat"}, {"on", 0}});
        case ControlOp::UseClient:
            return add({{"type", "useClient"}, {"sender", myName}});
        case ControlOp::Eject:
        case ControlOp::EjectWithReason:
            return add({{"type", "ejectUser"}, {"reason", "byClient"}});
        case ControlOp::InviteWebAudio:
            return add({{"type", "webAudio"}, {"sender", myName}, {"cmd", "invite"}});
        case ControlOp::CloseWebAudio:
            return add({{"type", "webAudio"}, {"sender", myName}, {"cmd", "close"}});
        default:
            return;
    }
}

/// The web page takes ids of 32 bits here.
int32_t musicSenderId(const UserInfo& me) { return static_cast<int32_t>(toNumber(me.id)); }

} // namespace

bool RoomImpl::SendToAll(SendFlags flags, std::string_view bytes, bool reliable) {
    return meeting_->SendData(defaultChannel_, flags, bytes, reliable) == RESULT_OK;
}

bool RoomImpl::ControlUser(ControlOp op, UserId target) {
    if (state_ != State::Joined) return false;
    logInfo("RoomImpl::ControlUser: op=", op, ", dstUser=", target, " this=", this);
    if (target == EVERYONE) return SendToAll(SendFlags::Command, *toBytes(ControlByNode{op}));

    const UserInfo* user = users_.FindUser(target);
    if (!user) return false;
    if (user->HasRole(ROLE_WEB_ATTENDEE)) return ControlWebUser(op, target);
    switch (op) {
        case ControlOp::Eject:
            return meeting_->EjectUser(target) == RESULT_OK;
        case ControlOp::EjectWithReason:
            return meeting_->EjectUserEx(target, ejectReason) == RESULT_OK;
        case ControlOp::UseClient:
        case ControlOp::InviteWebAudio:
        case ControlOp::CloseWebAudio:
        case ControlOp::AllHandsDown:
            return false;
        default:
            return meeting_->SendToUser(target, SendFlags::Command,
                                        *toBytes(ControlByUser{op, target})) == RESULT_OK;
    }
}

bool RoomImpl::ControlWebUser(ControlOp op, UserId target) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    addWebCommand(document, op, users_.Me().name);
    const bool sent = meeting_->SendToUser(target, xmlFlags, xml::print(document)) == RESULT_OK;
    if (op == ControlOp::EjectWithReason) meeting_->EjectUserEx(target, ejectReason);
    return sent;
}

bool RoomImpl::SetMyStatus(uint32_t status) {
    logInfo("RoomImpl::SetMyStatus: m_dwMyStatus=", myStatus_, ", dwStatus", status,
            " this=", this);
    myStatus_ = status;
    return meeting_->SetUserStatus(status, users_.Me().id) == RESULT_OK;
}

bool RoomImpl::ChangeMyStatus(uint32_t bits, bool set) {
    return SetMyStatus(set ? myStatus_ | bits : myStatus_ & ~bits);
}

bool RoomImpl::HandUp() {
    return !(myStatus_ & STATUS_HAND_UP) && ChangeMyStatus(STATUS_HAND_UP, true);
}

bool RoomImpl::HandDown(bool everyone) {
    if (everyone) return ControlUser(ControlOp::AllHandsDown, EVERYONE);
    return (myStatus_ & STATUS_HAND_UP) && ChangeMyStatus(STATUS_HAND_UP, false);
}

void RoomImpl::PlayMusic(const std::string& name) {
    TiXmlDocument document;
    xml::add(document, "ems",
             {{"type", "playmusic"}, {"catalog", name}, {"senderId", musicSenderId(users_.Me())}});
    SendToAll(xmlFlags | SendFlags::Kept, xml::print(document));
}

void RoomImpl::StopMusic() {
    TiXmlDocument document;
    xml::add(document, "ems", {{"type", "stopmusic"}, {"senderId", musicSenderId(users_.Me())}});
    SendToAll(xmlFlags, xml::print(document));
}

bool RoomImpl::SendPublicMsg(const std::string& text, bool keep) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    xml::addText(xml::add(document, "ems",
                          {{"type", "publicMsg"},
                           {"sender", routine_.GetConfig().launch.me.name},
                           {"time", secondsSince1970()}}),
                 text);
    return SendToAll(keep ? xmlFlags | SendFlags::Kept : xmlFlags, xml::print(document), true);
}

void RoomImpl::OnBroadcastData(SendFlags flags, UserId sender, uint32_t, std::string_view bytes) {
    OnUnicast(flags, sender, bytes);
}

void RoomImpl::OnUnicast(SendFlags flags, UserId sender, std::string_view bytes) {
    if (hasAny(flags, SendFlags::Xml)) OnXmlMessage(sender, bytes);
    else OnCommand(sender, bytes);
}

void RoomImpl::OnXmlMessage(UserId sender, std::string_view text) {
    const auto root = xml::parse(text);
    if (!root || root->ValueStr() != "ems") return;
    const xml::Element* ems = root.get();
    const std::string type = xml::attribute(ems, "type");
    logInfo("RoomImpl::OnUnicast: ems = ", type, ", data = ", text, " this=", this);

    const auto namedSender = [&](UserId otherwise) {
        return UserId{xml::number(ems, "senderId", toNumber(otherwise))};
    };
    if (type == "rollCall2Ack") {
        const UserId present = namedSender({});
        if (present != UserId{} && users_.HasSay(sender, present)) OnRollcallAnswer(present);
        return;
    }

    if (!users_.HasSay(sender)) return;
    if (type == "publicMsg" && !xml::text(ems).empty())
        routine_.Sink<IRoomEvent>()->OnBroadcastMessage(xml::text(ems));
    if (type == "rollCall") OnRollcallRequest(sender, xml::number(ems, "timeout"));
    if (type == "rollCall2")
        OnRollcallRequest(namedSender(class_.rollcallSender), xml::number(ems, "timeout"));
}

// My devices and logs are opened only by listed members of the staff.
void RoomImpl::OnCommand(UserId sender, std::string_view bytes) {
    const UserInfo* user = users_.FindUser(sender);
    const bool isStaff = user && user->HasRole(ROLE_STAFF);
    const auto may = [&](ControlOp op) {
        const bool opens = op == ControlOp::OpenMic || op == ControlOp::OpenCamera;
        return opens ? isStaff : users_.HasSay(sender);
    };
    decodeModulePdu<ControlPdu>(bytes).Dispatch(
        [&](const ControlByNode& control) {
            if (!may(control.op)) return;
            logInfo("GcVMRoom.OnReceiveData: type=PDU_TYPE_ROOM_AV_CTRL this=", this);
            if (control.target == NodeId{}) return OnRoomAvControl(control.op, EVERYONE);
            // Any session knows the nodes of the room. A node that none knows isn't everyone.
            for (const ModuleBase* module : routine_.GetModules())
                if (const UserId user = module->FindUser(control.target); user != EVERYONE)
                    return OnRoomAvControl(control.op, user);
        },
        [&](const ControlByUser& control) {
            logInfo("GcVMRoom.OnReceiveData: type=PDU_TYPE_ROOM_AV_CTRL_2 this=", this);
            if (may(control.op)) OnRoomAvControl(control.op, control.target);
        },
        [&](const UserLogQuery& query) {
            if (isStaff) OnUserLogQuery(query);
        });
}

void RoomImpl::OnRoomAvControl(ControlOp op, UserId target) {
    const UserId me = users_.Me().id;
    if (target == EVERYONE) {
        if (op == ControlOp::CloseMic && !users_.Me().HasRole(ROLE_ORGANIZER | ROLE_PRESENTER))
            routine_.AudioMicClose();
        if (op == ControlOp::AllHandsDown) HandDown(false);
        return;
    }
    if (target != me) return;

    if (op == ControlOp::OpenMic)
        routine_.GetModule<ModuleAudio>().MicOpen(ModuleAudio::Opener::Others);
    if (op == ControlOp::CloseMic) routine_.AudioMicClose();
    if (op == ControlOp::OpenCamera) routine_.VideoOpenCamera();
    if (op == ControlOp::CloseCamera) routine_.VideoCloseCamera();
    if (op == ControlOp::ForbidChat || op == ControlOp::AllowChat)
        ChangeMyStatus(STATUS_CHAT_FORBIDDEN, op == ControlOp::ForbidChat);
    if (op == ControlOp::MoveToTop || op == ControlOp::ResetOrder) {
        const uint64_t order = op == ControlOp::MoveToTop ? meeting_->GetServerTime() : 0;
        if (UserInfo* record = users_.FindUser(me)) record->order = order;
        meeting_->SetUserSort(order, me);
    }
}

void RoomImpl::OnUserLogQuery(const UserLogQuery& query) {
    using enum UserLogQuery::Whom;
    const UserInfo& me = users_.Me();
    logInfo("Room.OnReceiveData: type=PDU_TYPE_ROOM_QUERY_USER_LOG, type=", query.whom,
            ", xml=", query.text, ",myRole=", me.role, " this=", this);
    const UserId named{leadingUnsigned(query.text)};
    const bool meant = (query.whom == Organizers && me.HasRole(ROLE_ORGANIZER)) ||
                       (query.whom == Presenters && me.HasRole(ROLE_PRESENTER)) ||
                       (query.whom == ByName && query.text == me.name) ||
                       (query.whom == ById && named == me.id) || query.whom == All ||
                       query.whom == AllToo;
    if (meant) routine_.Sink<IRoomEvent>()->OnRoomSendLog();
}
