/*
 * Carries out what members ask of the room itself and keeps the state that latecomers need. A
 * member registers first, and from then on his requests change the shared state and are relayed to
 * the others. The lock, the last publish and record messages, the bans and the user records are
 * kept in the conference. When a client applies for the roster, sendRoomState gives it the members
 * and then this state, with the sessions last.
 */
#include "kit/base/core/TextUtil.h"
#include "kit/room/room/ControlMessages.h"
#include "local-service/live/Recorder.h"

namespace local::live {
namespace {

constexpr uint32_t invisibleFlag = 2;
constexpr uint16_t lockResource = 17;
constexpr uint32_t recordStopped = 2;
constexpr size_t mostEntries = 1000; // of one roster message

} // namespace

void Conference::openRoom() {
    const uint32_t channel = scopes_[theRoom].channel = addChannel(theRoom, "GEN_ROOM_DEF_CHANN_A");
    addChannel(theRoom, "GEN_ROOM_DEF_CHANN_A_SVR", channel);
    addChannel(theRoom, "GEN_ROOM_DEF_CHANN_GET_A", channel);
    addChannel(theRoom, "GEN_ROOM_DEF_CHANN_GET_V");
    scopes_[theRoom].module = makeModule(theRoom, *this);
}

bool Conference::handleRoom(Member& from, const CVmPduBase& pdu) {
    if (const auto* request = pdu.As<CVmSvrRegisterRoomRqst>()) {
        registerInRoom(from, *request);
        return true;
    }
    // Registering is the one request taken from somebody who is not in the room yet. Anything else
    // from him is returned as not handled.
    if (!isIn(from, theRoom)) return false;
    // Taken by value before the dispatch, so the answer to unregistering can still name this id
    // after leaveRoom has run.
    const NodeId me = from.id(theRoom);
    const uint32_t all = channelOf(theRoom);
    const bool handled = pdu.Dispatch(
        [&](const CVmSvrRoomRosterApplyRq&) { sendRoomState(from); },
        [&](const CVmSvrUnRegisterRoomRqst&) {
            leaveRoom(from);
            from.send(CVmSvrUnRegisterRoomRspn{theServer, toNumber(me)});
        },
        [&](const CVmSvrRoomappData& data) {
            // Bans are looked for in data on every channel, while the module hears only of what
            // went to the room's own channel.
            noteBan(from, data.data);
            if (data.channel == all)
                scopes_[theRoom].module->onBroadcast(from, data.flags, data.data.FlattenPackage());
            relay(CVmSvrRoomappData{me, data.channel, data.flags, data.data.DuplicatePackage()},
                  hasAny(data.flags, SendFlags::Reliable) ? nullptr : &from);
        },
        [&](const CVmSvrRoomLockRqst& request) {
            // The lock is kept in two forms: the flag, from which sendRoomState tells latecomers,
            // and the resource of type 17, which Rights reserves in the room for those who lead.
            // Both have to change together.
            locked_ = request.lock;
            relay(CVmSvrRoomLockRspn{me, all, locked_});
            update(theRoom, me, {{UpdateAction::Modify, {.type = lockResource, .value = locked_}}});
        },
        [&](const CVmSvrRoomPublish_Rqst& request) {
            // Stored in the same step as it is relayed, so a latecomer gets the very message the
            // others got. A later one replaces it.
            relay(*(published_ = {me, all, me, request.publishParam, request.publishType}));
        },
        [&](const CVmSvrRoomRecord_Rqst& request) {
            relay(*(recorded_ = {me, all, me, request.recordType}));
            // Stopping also announces where the record is found. The conference id is encoded
            // because it becomes part of a path.
            if (request.recordType == recordStopped)
                relay(CVmSvrRoomRecord_Status{me, all, recordStopped,
                                              "/records/" + percentEncode(id_)});
        },
        [&](const CVmSvrRoomShutUp_rqst& request) {
            relay(CVmSvrRoomShutUp_Notify{me, all, request.value1, request.value2});
        },
        [&](const CVmRoomEjectUserRqst& request) {
            relay(CVmRoomEjectUserRqst{me, toNumber(request.userId), request.userId});
        },
        [&](const CVmSvrRoomEjectUser_rqst& request) {
            relay(
                CVmSvrRoomEjectUser_rqst{me, all, request.userId, request.value1, request.value2});
        });
    return handled || handleUserChange(from, pdu);
}

bool Conference::handleUserChange(const Member& from, const CVmPduBase& pdu) {
    const NodeId me = from.id(theRoom);
    const uint32_t all = channelOf(theRoom);
    // Sets one field of the user that the notice names, then relays that notice. For an unknown
    // user nothing is stored and nobody is told.
    const auto change = [this](auto MeetingUserInfo::*field, auto value, const auto& notice) {
        Member* member = find(toNumber(notice.userId));
        if (!member) return;
        member->user.*field = value;
        relay(notice);
    };
    return pdu.Dispatch(
        [&](const CVmSvrSetUserRoleRoomRqst& set) {
            change(&MeetingUserInfo::role, set.role,
                   CVmSvrSetUserRoleRoomRspn{me, all, me, set.userId, set.role});
        },
        [&](const CVmSvrSetUserPriRoomRqst& set) {
            change(&MeetingUserInfo::privilege, set.privilege,
                   CVmSvrSetUserPriRoomRspn{me, all, set.userId, set.privilege});
        },
        [&](const CVmUserStatusRoomRqst& set) {
            change(&MeetingUserInfo::status, set.status,
                   CVmUserStatusRoomRspn{me, all, set.userId, set.status});
        },
        [&](const CVmSvrSetUserSortRoomRqst& set) {
            change(&MeetingUserInfo::keptValue, set.sortValue,
                   CVmSvrSetUserSortRoomRspn{me, all, me, set.userId, set.sortValue});
        },
        // A record is known by its user id. His rights stay as they are.
        [&](const CVmRosterNotifyRoom& notice) {
            for (const RosterUpdateItem& entry : notice.entries) {
                Member* member = find(entry.user.userId);
                // Skips only this entry; the rest of the notice still counts.
                if (!member || entry.action != UpdateAction::Modify) continue;
                // The whole record is replaced and three fields are then put back. Rights lets a
                // member send such a notice about himself, so without this he could give himself
                // another role or more privileges. The roster is told afterwards, so that it
                // carries the restored values.
                const MeetingUserInfo before = std::exchange(member->user, entry.user);
                member->user.nodeId = before.nodeId;
                member->user.role = before.role;
                member->user.privilege = before.privilege;
                tellRoster(UpdateAction::Modify, *member);
            }
        });
}

void Conference::registerInRoom(Member& member, const CVmSvrRegisterRoomRqst& request) {
    const auto result = premises_.troubles.resultOf(Step::Register);
    // Without a result the request stays unanswered, which is how a server that keeps silent is
    // played.
    if (!result) return;
    member.send(CVmSvrRegisterRoomRspn{theServer, toNumber(member.node), member.id(theRoom),
                                       request.roomId, *result, scopes_[theRoom].resources});
    // Somebody already in the room gets his answer again, but is neither added to the roster nor
    // entered a second time.
    if (*result != 0 || isIn(member, theRoom)) return;

    // Saved because the next line overwrites the whole record with what the client sent. The user
    // id, node id and privilege are the server's to say and are set again below.
    const UserId user = member.user.userId;
    member.user = request.user;
    member.user.userId = user;
    member.user.nodeId = member.id(theRoom);
    // Starting with exactly the rights of the role means that nobody but staff leads on arrival,
    // as Rights looks for bits beyond the role.
    member.user.privilege = rights().ofRole(member.user.role);
    // The ban is kept by user id and has to be put into the status again, since the record has
    // just been replaced.
    if (banned_.contains(user)) member.user.status |= STATUS_CHAT_FORBIDDEN;
    // The flag is a single bit: a parameter of 6 contains it, 5 does not. It has no effect for
    // anybody but staff.
    member.invisible = (request.registerParam & invisibleFlag) && member.isStaff();
    member.registered[theRoom] = true;
    tellRoster(UpdateAction::Add, member);
    enter(member, theRoom);
    scopes_[theRoom].module->onRegister(member);
}

// Whoever is banned or let in again may not hear of it on a connection that has died.
void Conference::noteBan(const Member& by, const CDataPackage& data) {
    // Data that is no whole ControlByUser gives nothing here and is simply relayed by the caller.
    // The ban itself is noted only when the sender leads.
    const auto control = read<ControlByUser>(data.FlattenPackage());
    if (!control || !rights().leads(by)) return;
    if (control->op == ControlOp::ForbidChat) banned_.insert(control->target);
    if (control->op == ControlOp::AllowChat) banned_.erase(control->target);
}

std::vector<MeetingUserInfo> Conference::roster() const {
    std::vector<MeetingUserInfo> users;
    for (const auto& [node, member] : members_)
        if (member.isListed()) users.push_back(member.user);
    return users;
}

// The roster goes first: the client knows people by it, and takes no session before it.
void Conference::sendRoomState(const Member& to) const {
    const uint32_t channel = to.channel(theRoom);
    CVmRosterNotifyRoom notice{signature(to, theRoom, signature()), channel};
    for (const auto& [node, member] : members_) {
        // Somebody unlisted still finds himself in his own roster. The comparison is by address,
        // so the recipient must be the element of members_ and not a copy.
        if (!member.isListed() && &member != &to) continue;
        // A full message goes out only when another entry is waiting. 1000 members make one
        // message, 1001 make one of 1000 and one of 1.
        if (notice.entries.size() == mostEntries) {
            to.send(notice);
            notice.entries.clear();
        }
        notice.entries.push_back({UpdateAction::Add, member.user});
    }
    to.send(notice);

    sendTokensAndData(to, theRoom);
    if (locked_) to.send(CVmSvrRoomLockRspn{theServer, channel, true});
    if (published_) to.send(*published_);
    if (recorded_) to.send(*recorded_);

    CVmSvrRoomCreateSessNotify sessions{theServer, channel};
    for (const auto& [scope, held] : scopes_)
        if (scope != theRoom) sessions.sessions.push_back(describe(scope));
    to.send(sessions);
}

void Conference::tellRoster(UpdateAction action, const Member& member) const {
    // After a modification the member himself is told as well; when he is added or removed he is
    // passed to relay as the exception.
    if (member.isListed())
        relay(CVmRosterNotifyRoom{signature(member, theRoom, signature()),
                                  channelOf(theRoom),
                                  {{action, member.user}}},
              action == UpdateAction::Modify ? nullptr : &member);
}

void Conference::leaveRoom(Member& member) {
    // The sessions are left before the room, and the others hear of the removal while he still
    // belongs to it. Leave is called for every session, whether or not he had joined it.
    for (const auto& [scope, held] : scopes_)
        if (scope != theRoom) leave(member, scope);
    tellRoster(UpdateAction::Remove, member);
    leave(member, theRoom);
}

} // namespace local::live
