#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/Xml.h"
#include "kit/room/config/Config.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

HongbaoInfo hongbaoOf(const xml::Element* element) {
    HongbaoInfo info;
    info.id = xml::attribute(element, "id");
    info.type = xml::number(element, "hongbaotype");
    info.userId = UserId{xml::number<uint64_t>(element, "userid")};
    info.userName = xml::childText(element, "username");
    info.toUserId = UserId{xml::number<uint64_t>(element, "touser")};
    info.toUserName = xml::childText(element, "tousername");
    info.comment = xml::childText(element, "comment");
    return info;
}

} // namespace

bool RoomImpl::GetToken(uint64_t value) {
    const bool ok = resources_.SetNumber(RESOURCE_ROOM_TOKEN, value, users_.Me().id);
    logInfo("RoomImpl::GetToken: val=", value, ", ok=", ok, " this=", this);
    return ok;
}

bool RoomImpl::ReleaseToken() {
    logInfo("RoomImpl::ReleaseToken this=", this);
    return DetectToken() == 0 || GetToken(0);
}

uint64_t RoomImpl::DetectToken() const { return resources_.GetNumber(RESOURCE_ROOM_TOKEN); }

bool RoomImpl::SetWebLayout(int layout) { return resources_.SetValue(RESOURCE_WEB_LAYOUT, layout); }

bool RoomImpl::SetFakeUserBaseQuantity(uint32_t quantity) {
    return resources_.SetValue(RESOURCE_FAKE_USER_BASE, quantity);
}

uint32_t RoomImpl::GetFakeUserBaseQuantity() const {
    return resources_.GetValue(RESOURCE_FAKE_USER_BASE).value_or(0);
}

bool RoomImpl::PushUserQuantity2Web(bool push) {
    logInfo("RoomImpl::PushUserQuantity2Web: bPush=", push, " this=", this);
    return resources_.SetValue(RESOURCE_WEB_USER_QUANTITY, push);
}

bool RoomImpl::PushUserList2Web(bool push) {
    logInfo("RoomImpl::PushUserList2Web: bPush=", push, " this=", this);
    return resources_.SetValue(RESOURCE_WEB_USER_LIST, push);
}

bool RoomImpl::CallPhone(const std::string& number) {
    logInfo("RoomImpl::CallPhone: phoneNumber=*** this=", this);
    UserId called{};
    return meeting_->InvitePhone(number, called, "") == RESULT_OK;
}

bool RoomImpl::CancelCallPhone(const std::string& number) {
    logInfo("RoomImpl::CancelCallPhone: phoneNumber=*** this=", this);
    return meeting_->CancelInvitePhone(number) == RESULT_OK;
}

void RoomImpl::OnTelSysStatus(bool available) {
    logInfo("RoomImpl::OnTelSysStatus: bCanCall=", available, " this=", this);
    routine_.Sink<IRoomEvent>()->OnTelSysStatus(available);
}

void RoomImpl::OnTelCallStatus(const std::string& phoneNumber, uint32_t status,
                               uint32_t callStatus) {
    logInfo("RoomImpl::OnTelCallStatus: strPhoneNum=***, status=", status,
            ",nCallStatus=", callStatus, " this=", this);
    routine_.Sink<IRoomEvent>()->OnTelCallStatus(phoneNumber, static_cast<int>(status),
                                                 static_cast<int>(callStatus));
}

bool RoomImpl::UploadDocument(const std::string& path) {
    if (!uploads_ && state_ != State::Out) // the meeting has the launch data from the join on
        uploads_ =
            meeting_->CreateUploadService(routine_.GetConfig().launch.uploadCtrlServerUrl, this);
    return uploads_ && uploads_->Upload(path, 1, true, "") == RESULT_OK;
}

void RoomImpl::OnUploadStatus(const std::string& path, UploadStatus status, uint32_t percent) {
    logInfo("RoomImpl::OnUploadStatus: strFileName=", path, ", nStatus=", status,
            ", percent=", percent, " this=", this);
}

bool RoomImpl::AskHongbao(const std::function<int(IHongBao&)>& request) {
    const auto service = meeting_->GetHongBao(routine_.GetConfig().settings.hongbao.api, this);
    return service && request(*service) == RESULT_OK;
}

void RoomImpl::OnQueryBalance(int result, uint32_t balance) {
    logInfo("RoomImpl::OnQueryBalance:OsResult=", result, ",dwBalance=", balance, " this=", this);
    routine_.Sink<IHongbaoEvent>()->OnQueryBalance(result == RESULT_OK, balance);
}

void RoomImpl::OnCreateHongbaoResult(int result, const std::string& id) {
    logInfo("RoomImpl::OnCreateHongbaoResult:OsResult=", result, ",strID=", id, " this=", this);
    routine_.Sink<IHongbaoEvent>()->OnCreateHongbaoResult(result == RESULT_OK, id);
}

void RoomImpl::OnGrabHongbao(int result, const std::string& id, uint32_t amount) {
    logInfo("RoomImpl::OnGrabHongbao:OsResult=", result, ",id=", id, ",dwMoney=", amount,
            " this=", this);
    routine_.Sink<IHongbaoEvent>()->OnGrabHongbao(result == RESULT_OK, id, amount);
}

void RoomImpl::OnQueryHongbaoList(const std::vector<HongbaoInfo>& list) {
    logInfo("RoomImpl::OnQueryHongbaoList: infos.size=", list.size(), " this=", this);
    routine_.Sink<IHongbaoEvent>()->OnQueryHongbaoList(list);
}

void RoomImpl::OnQueryHongbaoGrabLog(const std::string& id,
                                     const std::vector<HongbaoGrabInfo>& list) {
    logInfo("RoomImpl::OnQueryHongbaoGrabLog: id=", id, ",grabs.size=", list.size(),
            " this=", this);
    routine_.Sink<IHongbaoEvent>()->OnQueryHongbaoGrabLog(id, list);
}

void RoomImpl::OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>& list) {
    logInfo("RoomImpl::OnQuerySelfGrabList: grabs.size=", list.size(), " this=", this);
    routine_.Sink<IHongbaoEvent>()->OnQuerySelfGrabList(list);
}

void RoomImpl::OnBroadMsgEx(const std::string& text) {
    const auto roots = xml::parseAll(text);
    if (roots.empty())
        return logWarn("RoomImpl::OnBroadMsgEx: parse xml error! xml=", text, " this=", this);
    logInfo("RoomImpl::OnBroadMsgEx: strMsgXML=", text, " this=", this);

    for (const auto& message : roots) {
        if (message->ValueStr() != "broadmessage") continue;
        for (const xml::Element* element : xml::children(message.get(), "hongbao")) {
            const std::string type = xml::attribute(element, "type");
            const HongbaoInfo hongbao = hongbaoOf(element);
            if (type == "create") routine_.Sink<IHongbaoEvent>()->OnHongbaoCreated(hongbao);
            if (type != "grab") continue;
            HongbaoGrabInfo grab;
            grab.userId = hongbao.userId;
            grab.userName = hongbao.userName;
            routine_.Sink<IHongbaoEvent>()->OnHongbaoGrabbed(hongbao.id, grab);
        }
    }
}
