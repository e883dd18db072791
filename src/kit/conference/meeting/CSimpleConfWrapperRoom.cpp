/*
 * Translates between user ids, which callers and the sink use, and node ids, which the room uses,
 * with users_ as the table for both directions. A request needs room_; one about a user goes
 * through AskAbout, which looks up his node and then calls the room. Events come back with node
 * ids, are turned into user ids and handed to sink_, and are dropped while there is no sink.
 * Changes made to one user share TellAbout, while roster changes are first filtered by what the
 * sink lets their sender say.
 */
#include "kit/conference/common/NodeIds.h"
#include "kit/conference/common/PackageBytes.h"
#include "kit/conference/meeting/CSimpleConfWrapper.h"

// The requests that go down to the room, and the events that come up from it.

namespace {

// The default argument is evaluated where noRoom is called, so the assertion names the method that
// found no room and not this helper. For the requests about a user that method is AskAbout.
int noRoom(std::source_location where = std::source_location::current()) {
    return assertFailed("m_room.Get()", RESULT_NOT_AVAILABLE, where);
}

} // namespace

// Runs the request only when there is a room and the user has a node in it. Callers choose the
// answer for an unknown user: the two ejections give RESULT_FAILURE, the others RESULT_NOT_FOUND.
// The request is called before this returns, which is why the lambdas can capture their arguments
// by reference.
template <class Request>
int CSimpleConfWrapper::AskAbout(UserId user, int unknownUser, Request request) {
    if (!room_) return noRoom();
    const NodeId node = users_.NodeOf(user);
    return node == NodeId{} ? unknownUser : request(node);
}

int CSimpleConfWrapper::UpdateMyInfo(const MeetingUserInfo& me) {
    if (!room_) return noRoom();
    // The node id already in me_ overrules whatever the caller filled in. With 1005 in me_ and 0
    // in the argument, the roster still goes out under 1005. The new info stays in me_ even when
    // NotifyRoster fails.
    const NodeId node = me_.nodeId;
    me_ = me;
    me_.nodeId = node;
    return room_->NotifyRoster(me_);
}

int CSimpleConfWrapper::SetUserRole(uint32_t role, UserId user) {
    return AskAbout(user, RESULT_NOT_FOUND,
                    [&](NodeId node) { return room_->SetUserRole(role, node); });
}

int CSimpleConfWrapper::SetUserPrivilege(uint64_t privilege, UserId user) {
    return AskAbout(user, RESULT_NOT_FOUND,
                    [&](NodeId node) { return room_->SetUserPrivilege(privilege, node); });
}

int CSimpleConfWrapper::SetUserStatus(uint32_t status, UserId user) {
    return AskAbout(user, RESULT_NOT_FOUND,
                    [&](NodeId node) { return room_->SetUserStatus(status, node); });
}

int CSimpleConfWrapper::SetUserSort(uint64_t order, UserId user) {
    return AskAbout(user, RESULT_NOT_FOUND,
                    [&](NodeId node) { return room_->SetUserSort(order, node); });
}

int CSimpleConfWrapper::EjectUser(UserId user) {
    // Tests room_ too, so that a missing room isn't logged as an unknown user. AskAbout repeats
    // both checks and gives the answer.
    if (room_ && users_.NodeOf(user) == NodeId{})
        logError("CSimpleConfWrapper::EjectUser can not find llGlobalUserID=", user,
                 " this=", this);
    return AskAbout(user, RESULT_FAILURE, [&](NodeId node) { return room_->EjectUser(node); });
}

int CSimpleConfWrapper::EjectUserEx(UserId user, uint32_t value) {
    return AskAbout(user, RESULT_FAILURE,
                    [&](NodeId node) { return room_->EjectUserEx(node, value); });
}

// Requests that name no user need no lookup: they check the room and pass their arguments on as
// they are.
int CSimpleConfWrapper::LockRoom(bool lock) { return room_ ? room_->LockRoom(lock) : noRoom(); }

int CSimpleConfWrapper::Publish(uint32_t state, uint32_t parameter) {
    return room_ ? room_->Publish(state, parameter) : noRoom();
}

int CSimpleConfWrapper::Record(uint32_t state) { return room_ ? room_->Record(state) : noRoom(); }

int CSimpleConfWrapper::SetToken(const MeetingToken& token, bool clientOwner) {
    return room_ ? room_->SetToken(token, clientOwner) : noRoom();
}

int CSimpleConfWrapper::SetRoomData(const std::string& key, const std::string& value) {
    return room_ ? room_->SetRoomData(key, value) : noRoom();
}

int CSimpleConfWrapper::SetRoomDataInt(const std::string& key, uint64_t value) {
    return room_ ? room_->SetRoomDataInt(key, value) : noRoom();
}

int CSimpleConfWrapper::UpdateResource(const std::vector<MeetingResourceUpdate>& updates) {
    if (!room_) return noRoom();
    // An empty list succeeds without troubling the room, but only inside one: the check above
    // comes first.
    return updates.empty() ? RESULT_OK : room_->UpdateResource(users_.ToWire(updates));
}

int CSimpleConfWrapper::SendToUser(UserId user, SendFlags flags, std::string_view bytes) {
    // A node id serves as a destination just as a channel id does. OnReceiveData tells the two
    // apart by their size.
    return AskAbout(user, RESULT_NOT_FOUND,
                    [&](NodeId node) { return SendData(toNumber(node), flags, bytes, false); });
}

int CSimpleConfWrapper::SendData(uint32_t destination, SendFlags flags, std::string_view bytes,
                                 bool reliable) {
    if (!room_) return noRoom();
    // The room gets a package with its own copy of the bytes, so the caller's view need only last
    // for this call.
    return room_->SendData(destination, flags, CDataPackage::Copy(bytes), reliable);
}

int CSimpleConfWrapper::SendToGroup(Group group, SendFlags flags, std::string_view bytes,
                                    bool reliable) {
    return SendData(group == Group::Conference ? confChannel_ : roomControlChannel_, flags, bytes,
                    reliable);
}

int CSimpleConfWrapper::InvitePhone(const std::string& phoneNumber, UserId& user,
                                    const std::string& userName) {
    // The id goes down by reference, so that the room can write back the one it derives. Without a
    // room it stays as it was.
    return room_ ? room_->InvitePhone(phoneNumber, user, userName) : noRoom();
}

int CSimpleConfWrapper::CancelInvitePhone(const std::string& phoneNumber) {
    return room_ ? room_->CancelInvitePhone(phoneNumber) : noRoom();
}

CSmartPointerT<IHongBao> CSimpleConfWrapper::GetHongBao(const std::string& url,
                                                        IHongBaoSink* sink) {
    // Once the object exists, later calls get the same one, and their url and sink are ignored.
    if (hongbao_) return hongbao_;
    // The room fills in hongbao_ itself. Its result decides what this caller gets: on failure, or
    // without a room, null.
    const int result = room_ ? room_->GetHongBao(url, sink, hongbao_) : noRoom();
    return result == RESULT_OK ? hongbao_ : nullptr;
}

/// Tells the sink what was done to a user, unless nobody knows who that is.
template <class... Values>
void CSimpleConfWrapper::TellAbout(UserChange<NodeId> change,
                                   void (IMeetingSink::*tell)(UserChange<UserId>, Values...),
                                   Values... values) {
    // Only the affected user has to be known. A change whose user comes out as 0 is dropped; who
    // made it is not checked here.
    const UserChange<UserId> users = users_.UsersOf(change);
    if (sink_ && users.user != UserId{}) (sink_->*tell)(users, values...);
}

void CSimpleConfWrapper::OnUserRole(UserChange<NodeId> change, uint32_t role) {
    // Values is deduced both from the sink's method and from the argument, so the two types must
    // match exactly: a uint64_t role would not compile here.
    TellAbout(change, &IMeetingSink::OnUserRole, role);
}

void CSimpleConfWrapper::OnUserPrivilege(UserChange<NodeId> change, uint64_t privilege) {
    TellAbout(change, &IMeetingSink::OnUserPriviledge, privilege);
}

void CSimpleConfWrapper::OnUserStatus(UserChange<NodeId> change, uint32_t status) {
    TellAbout(change, &IMeetingSink::OnStatus, status);
}

void CSimpleConfWrapper::OnUserSort(UserChange<NodeId> change, uint64_t order) {
    TellAbout(change, &IMeetingSink::OnOrder, order);
}

void CSimpleConfWrapper::OnEjectUser(UserChange<NodeId> change) {
    TellAbout(change, &IMeetingSink::OnEjectUser);
}

void CSimpleConfWrapper::OnEjectUserEx(UserChange<NodeId> change, uint32_t value) {
    TellAbout(change, &IMeetingSink::OnEjectUserEx, value);
}

// Members send each other what has changed about themselves.
void CSimpleConfWrapper::OnRoster(NodeId by, const std::vector<RosterUpdateItem>& changes) {
    if (!sink_) return;
    // The sender is taken from the node that the message came from, not from anything he wrote
    // into the changes.
    const UserId sender = users_.SenderOf(by);
    std::vector<RosterUpdateItem> believed = changes;
    // A change names its user twice, by user id and by node id, and the sender needs a say over
    // both. If user 5 sends his own user id with the node id of user 9, HasSay(5, 5) may pass, but
    // HasSay(5, 9) must pass as well, or the change is struck out.
    std::erase_if(believed, [&](const RosterUpdateItem& change) {
        return !sink_->HasSay(sender, change.user.userId) ||
               !sink_->HasSay(sender, users_.UserOf(change.user.nodeId));
    });
    // Apply brings users_ up to date before the sink hears, so lookups made from inside OnRoster
    // already see the change. The sink is called even when every change was struck out.
    sink_->OnRoster(users_.Apply(believed));
}

void CSimpleConfWrapper::OnUpdateResource(const std::vector<ResourceUpdateItem>& updates) {
    if (sink_ && !updates.empty()) sink_->OnUpdateRoomData(users_.FromWire(updates));
}

void CSimpleConfWrapper::OnReceiveData(const DataRoute& route, const CDataPackage& data) {
    if (!sink_) return;
    const PackageBytes bytes(data);
    const UserId sender = users_.SenderOf(route.source);
    // The package is still delivered; the sink sees UNLISTED_USER as its sender.
    if (sender == UNLISTED_USER)
        logWarn("CSimpleConfWrapper::OnReceiveData,dwSrcID=", route.source, ",nFlag=", route.flags,
                " this=", this);
    // Numbers up to and including MAX_CHANNEL_ID are channels. Anything above is a node id, which
    // means that the data was sent to one member.
    if (route.destination > MAX_CHANNEL_ID) return sink_->OnUnicast(route.flags, sender, bytes);
    sink_->OnBroadcastData(route.flags, sender, route.destination, bytes);
}

void CSimpleConfWrapper::OnRoomLock(NodeId by, bool locked) {
    if (sink_) sink_->OnRoomLock(users_.UserOf(by), locked);
}

void CSimpleConfWrapper::OnPublish(uint32_t state, NodeId by) {
    if (sink_) sink_->OnPublish(state, users_.UserOf(by));
}

void CSimpleConfWrapper::OnRecord(uint32_t state, NodeId by) {
    // The two empty strings stand for the record id and the address, which come with OnRecordStop
    // instead.
    if (sink_) sink_->OnRecord(state, users_.UserOf(by), {}, {});
}

void CSimpleConfWrapper::OnRecordStop(const std::string& url, const std::string& recordId) {
    // The room gives the address first and the id second, the sink takes them the other way round.
    // Both are strings, so the compiler would not notice a swap.
    if (sink_) sink_->OnRecord(RECORD_STOPPED, {}, recordId, url);
}

void CSimpleConfWrapper::OnSetUserData(const std::string& key, const std::string& value) {
    logInfo("CSimpleConfWrapper::OnSetUserData,strKey", key, ",strValue", value, " this=", this);
    if (sink_) sink_->OnSetUserData(key, value);
}

void CSimpleConfWrapper::OnSetUserData(const std::string& key, int64_t value) {
    logInfo("CSimpleConfWrapper::OnSetUserData,strKey", key, ",llValue", value, " this=", this);
    if (sink_) sink_->OnSetUserData(key, value);
}

void CSimpleConfWrapper::OnTokenConfirm(int result, const MeetingToken& token) {
    if (sink_) sink_->OnTokenResponse(result, token);
}

void CSimpleConfWrapper::OnTokenNotify(NodeId owner, const MeetingToken& token) {
    if (sink_) sink_->OnTokenListNotify(users_.UserOf(owner), token);
}

void CSimpleConfWrapper::OnBroadConfig(const std::string& text) {
    // True marks the text as the room's own, as opposed to the load balancer's.
    if (sink_) sink_->OnBroadConfig(text, true);
}

void CSimpleConfWrapper::OnBroadMsgEx(const std::string& text) {
    if (sink_) sink_->OnBroadMsgEx(text);
}

void CSimpleConfWrapper::OnTelSysStatus(bool available) {
    if (sink_) sink_->OnTelSysStatus(available);
}

void CSimpleConfWrapper::OnTelCallStatus(const std::string& phoneNumber, uint32_t status,
                                         uint32_t callStatus) {
    if (sink_) sink_->OnTelCallStatus(phoneNumber, status, callStatus);
}
