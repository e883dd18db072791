#include "kit/room/config/Config.h"
#include "kit/room/room/RoomImpl.h"
#include "kit/room/routine/RoutineCore.h"

// Sinks get copies of the records: one that leaves and joins again empties the table.

void RoomImpl::OnRoster(const std::vector<RosterUpdateItem>& changes) {
    logInfo("RoomImpl::OnRoster, dwNumber=", changes.size(), " this=", this);
    const State before = state_;
    for (const auto& [action, user] : changes) {
        if (state_ != before) return;
        if (action == UpdateAction::Add) {
            logInfo("RoomImpl::OnRoster UT_ADD m_dwUserID = ", user.userId, ",Role=", user.role,
                    ",UserName = ", user.name, " this=", this);
            AddUser(user);
        } else if (action == UpdateAction::Remove) {
            logInfo("RoomImpl::OnRoster UT_REMOVE m_dwUserID = ", user.userId, " this=", this);
            users_.RemoveUser(user.userId);
            routine_.Sink<IRoomEvent>()->OnUserLeave(user.userId);
        } else if (action == UpdateAction::Modify) {
            logInfo("RoomImpl::OnRoster UT_MODIFY m_dwUserID = ", user.userId, " this=", this);
            if (const UserInfo* known = users_.UpdateUser(user))
                ReportUser(*known, USER_UPDATE_ROSTER);
        }
    }
}

void RoomImpl::AddUser(const MeetingUserInfo& told) {
    const UserInfo* known = users_.FindUser(told.userId);
    const uint32_t before = known ? known->status : 0;
    const UserInfo user = users_.AddUser(told);
    const bool isMe = user.id == users_.Me().id;
    // The roster decides whether I may write in the chat.
    if (isMe) myStatus_ |= user.status & STATUS_CHAT_FORBIDDEN;
    routine_.OnUserJoin(user);
    TellStatus(user, before | user.status);

    const uint32_t answer = user.status & STATUS_ROLLCALL_MISSED;
    if (isMe && (myStatus_ & ~answer & STATUS_ROLLCALL_ANSWERED)) RollcallAck();
    // The user may have answered my roll call while I was away.
    const auto asked = rollcall_.find(user.id);
    if (asked != rollcall_.end() && !asked->second.answered && answer == STATUS_ROLLCALL_ANSWERED)
        OnRollcallAnswer(user.id);
}

void RoomImpl::ReportUser(const UserInfo& user, UserUpdateKind kind) {
    routine_.Sink<IRoomEvent>()->OnUserUpdate(UserInfo(user), kind);
}

bool RoomImpl::GrantUserRole(UserId id, uint32_t bits) {
    const UserInfo* user = users_.FindUser(id);
    return user && meeting_->SetUserRole(user->role | bits, id) == RESULT_OK;
}

bool RoomImpl::ModifyUser(UserId id, const std::string& name, const std::string& extra) {
    const UserInfo& me = users_.Me();
    if (id != me.id || !users_.FindUser(id)) return false;
    return meeting_->UpdateMyInfo({.userId = id,
                                   .role = me.role,
                                   .privilege = me.privilege,
                                   .status = myStatus_,
                                   .clientType = me.userType,
                                   .keptValue = me.order,
                                   .name = name,
                                   .info = extra}) == RESULT_OK;
}

void RoomImpl::OnUserRole(UserChange<UserId> change, uint32_t role) {
    logInfo("RoomImpl::OnUserRole: userId=", change.user, ", role=", role & 0xff,
            ", llSetUserID=", change.by, " this=", this);
    UserInfo* user = users_.FindUser(change.user);
    if (!user || !users_.HasSay(change.by)) return;
    user->role = role;
    if (user == &users_.Me()) routine_.GetConfig().launch.me.role = role; // for the next join
    ReportUser(*user, USER_UPDATE_ROLE);
}

void RoomImpl::OnUserPriviledge(UserChange<UserId> change, uint64_t privilege) {
    logInfo("RoomImpl::OnUserPriviledge: userId=", change.user, " this=", this);
    UserInfo* user = users_.FindUser(change.user);
    if (!user || !users_.HasSay(change.by)) return;
    user->privilege = privilege;
    ReportUser(*user, USER_UPDATE_PRIVILEGE);
}

void RoomImpl::OnStatus(UserChange<UserId> change, uint32_t status) {
    logInfo("RoomImpl::OnStatus: userId=", change.user, ", llOperatorUserID=", change.by,
            ", dwStatus=", status, " this=", this);
    UserInfo* known = users_.FindUser(change.user);
    if (!known || !users_.HasSay(change.by, change.user)) return;
    const uint32_t changed = std::exchange(known->status, status) ^ status;
    const UserInfo user = *known;
    ReportUser(user, USER_UPDATE_STATUS);
    TellStatus(user, changed);
}

void RoomImpl::TellStatus(const UserInfo& user, uint32_t bits) {
    const bool isUp = user.status & STATUS_HAND_UP;
    if (isUp && (bits & STATUS_HAND_UP)) routine_.Sink<IRoomEvent>()->OnHandUp(user.id, user.extra);
    if (!isUp && (bits & STATUS_HAND_UP)) routine_.Sink<IRoomEvent>()->OnHandDown(user.id);
    if (user.id == users_.Me().id && (bits & STATUS_CHAT_FORBIDDEN))
        routine_.Sink<IChatEvent>()->OnChatEnabled(!(user.status & STATUS_CHAT_FORBIDDEN));
}

void RoomImpl::OnOrder(UserChange<UserId> change, uint64_t order) {
    logInfo("RoomImpl::OnOrder: userId=", change.user, ", order=", order, " this=", this);
    UserInfo* user = users_.FindUser(change.user);
    if (!user || !users_.HasSay(change.by, change.user)) return;
    user->order = order;
    ReportUser(*user, USER_UPDATE_ORDER);
}

void RoomImpl::OnMyPrivilegeChanged(uint64_t bits) {
    routine_.GetConfig().launch.me.privilege = bits;
    users_.SetMyPrivilege(bits);
}

void RoomImpl::OnEjectUser(UserChange<UserId> change) {
    logInfo("RoomImpl::OnEjectUser: llUser=", change.user, ", llOperatorIDID=", change.by,
            " this=", this);
    OnEjected(change, false);
}

void RoomImpl::OnEjectUserEx(UserChange<UserId> change, uint32_t value) {
    logInfo("RoomImpl::OnEjectUserEx: llUser=", change.user, ", dwDestID=", change.by,
            ", nReason=", value, " this=", this);
    OnEjected(change, true);
}

void RoomImpl::OnEjected(UserChange<UserId> change, bool withReason) {
    if (change.user == users_.Me().id && state_ == State::Joined && users_.HasSay(change.by))
        routine_.OnEjected(withReason);
}
