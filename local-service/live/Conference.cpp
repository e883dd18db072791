/*
 * Seats the members of one class and passes their messages on. join admits a member with his
 * command connection, bind adds the data connection, and handle offers each message to the
 * sessions, the file blocks, the scopes, the room and the conference in turn until one serves it.
 * members_ owns the members while channels_ holds bare pointers to them, so whoever goes has to go
 * through remove. The subscriptions to a channel decide whom relay reaches, and their changes tell
 * those who send video when to stop or start.
 */
#include "local-service/live/Conference.h"

#include "kit/base/core/TextUtil.h"
#include "kit/conference/meeting/MeetingTypes.h"

namespace local::live {
namespace {

constexpr int replacedByOwnJoin = 10, conferenceClosed = 12, roomLocked = 15;
// Masks on a user's role: any of the three lowest bits makes him staff, and the organizer's is one
// of them.
constexpr uint32_t organizerRole = 1, staffRoles = 7;
constexpr uint32_t rejoinFlag = 0x80000000;

// A client checks its clock again as soon as it is answered.
constexpr auto clockInterval = 10s;

} // namespace

Conference::Conference(const std::string& id, Premises& premises)
    : id_(id), premises_(premises), blocks_([this] {
          // A function and not a string, so that premises_.blockUrl is read at each call and may
          // still change after the conference is made.
          return premises_.blockUrl.empty() ? ""
                                            : premises_.blockUrl + "?confid=" + percentEncode(id_);
      }) {
    openRoom();
    for (const ScopeId session :
         {audioSession, videoSession, docSession, chatSession, qaSession, voteSession,
          desktopSession, fileSession, broadcastSession, lodSession})
        openSession(session);
    clockTimer_.Schedule(this, clockInterval);
}

std::optional<NodeId> Conference::join(const CVmSvrJoinConfRqst& request, Connection& connection) {
    MeetingUserInfo user = request.user.value_or(MeetingUserInfo{});
    user.userId = request.userId;
    const bool returned = request.confFlags & rejoinFlag;
    // 0 lets the join go on and another number is sent as the failure. An empty result also
    // differs from 0, so it ends the join, but without an answer.
    auto result = premises_.troubles.resultOf(Step::Join);
    // A locked room still admits staff and those who come back with the rejoin flag.
    if (result == 0 && locked_ && !returned && !(user.role & staffRoles)) result = roomLocked;
    if (result != 0) {
        if (result) connection.send<CVmPduBase>(CVmSvrJoinConfRspn{.result = *result});
        return std::nullopt;
    }

    // A rejoin continues the earlier visit, so only a fresh join lifts the ban.
    if (!returned) banned_.erase(user.userId);
    // This has to come before admit: find gives the first member with the user's id, which could
    // then be the new one.
    if (Member* earlier = find(user.userId)) dismiss(*earlier, replacedByOwnJoin);
    Member& member = admit(std::move(user));
    member.returned = returned;
    member.command = &connection;

    const uint32_t server = toNumber(theServer), room = toNumber(idIn(theRoom, theServer));
    CVmSvrJoinConfRspn answer{0, member.node, server, server, room, room};
    answer.confResources = request.confResources;
    answer.confResources.push_back({.type = RESOURCE_ROOT_TIME, .value = rootTime()});
    answer.roomResources = scopes_[theRoom].resources;
    // Each token that the client names comes back without an owner and with the same number, the
    // conference's failoverToken_.
    for (const ResourceItem& item : request.roomResources)
        if (item.type == RESOURCE_TOKEN)
            answer.roomResources.push_back({item.type, NO_OWNER, item.description, failoverToken_});
    member.send(answer);
    return member.node;
}

bool Conference::bind(NodeId node, Connection& connection) {
    Member* member = find(toNumber(node));
    auto result = premises_.troubles.resultOf(Step::Bind);
    // A data connection needs a member who has a command connection and no data connection yet.
    if (result == 0 && (!member || !member->command || member->data)) result = RESULT_NOT_FOUND;
    if (result)
        connection.send<CVmPduBase>(
            CVmSvrBindDataChannRspn{theServer, toNumber(node), id_, *result});
    // An empty result gets here too: it sends no answer and binds nothing.
    if (result == 0) member->data = &connection;
    return result == 0;
}

bool Conference::seats(NodeId node, const Connection& connection) const {
    const auto member = members_.find(node);
    return member != members_.end() && (member->second.command.get() == &connection ||
                                        member->second.data.get() == &connection);
}

void Conference::handle(NodeId node, const CVmPduBase& pdu) {
    Member* from = find(toNumber(node));
    if (!from || !rights().mayAsk(*from, pdu)) return;
    // The first part that serves the message ends the chain. Serving it may erase the member, as
    // leaving does, so from must not be used after this.
    if (!handleSession(*from, pdu) && !blocks_.handle(*from, pdu) && !handleScope(*from, pdu) &&
        !handleRoom(*from, pdu) && !handleConference(*from, pdu))
        logInfo("Conference::handle, not served, type=", pdu.GetType());
}

void Conference::serve(NodeId node) {
    if (const Member* member = find(toNumber(node))) blocks_.serve(*member);
}

bool Conference::handleConference(Member& from, const CVmPduBase& pdu) {
    return pdu.Dispatch(
        [&](const CVmSvrLeaveConfRqst& request) {
            // closeConference counts only from an organizer; from anybody else it is a plain
            // leave.
            if (request.closeConference && from.user.role & organizerRole) close();
            else dismiss(from, 0);
        },
        [&](const CVmSvrRealtimeStampSyncCheck& check) {
            // A new check shows that our last answer has arrived, so he was heard from as of the
            // time when that was sent.
            from.heard = from.told;
            // Client at 5000 and we at 2000 gives 3000; answered at our 9000, he gets 12000. If
            // his tick is the lower one, the unsigned difference wraps and the later addition
            // wraps it back. A second check before the timer replaces the first.
            clockChecks_[from.node] = check.tick - GetTickCount();
        },
        [&](const CVmSvrMcuJoinChannRqst& request) {
            const uint32_t channel = request.joinedChannel;
            // The panelists' chat channel is only for those who lead; others are told that it is
            // not found, as for an unknown channel.
            const bool isStaffs = channel == channelOf(chatSession, "PANELIST");
            const bool mayJoin = channels_.contains(channel) && (!isStaffs || rights().leads(from));
            from.send(CVmSvrMcuJoinChannRspn{channel, toNumber(request.userId),
                                             mayJoin ? RESULT_OK : RESULT_NOT_FOUND});
            if (mayJoin) subscribe(from, channel, true);
        },
        [&](const CVmSvrMcuLeaveChannRqst& request) {
            // The answer is 0 even if he was not on the channel, since subscribe passes over what
            // changes nothing.
            subscribe(from, request.channel, false);
            from.send(CVmSvrMcuLeaveChannRspn{request.srcId, request.channel, 0});
        },
        [&](const CVmSvrCreateRoomRqst&) {
            from.send(CVmSvrCreateRoomRspn{theServer, toNumber(from.node), RESULT_NOT_SUPPORTED});
        });
}

// The echoed tick has moved on with the wait, which is no part of the round trip.
void Conference::OnTimer(CTimerWrapper*) {
    // The exchange empties the list, so each check is answered once. Members who have left
    // meanwhile are skipped.
    for (const auto& [node, offset] : std::exchange(clockChecks_, {}))
        if (Member* member = find(toNumber(node))) {
            member->send(CVmSvrRealtimeStampSyncSet{rootTime(), GetTickCount() + offset});
            member->told = steadyNow();
        }
}

Member* Conference::find(uint32_t id) {
    // The pointer holds until this member is removed, because a std::map doesn't move its entries
    // when others come or go. channels_ relies on that too.
    const auto found = members_.find(nodeOf(id));
    return found == members_.end() ? nullptr : &found->second;
}

Member* Conference::find(UserId user) {
    for (auto& [node, member] : members_)
        if (member.user.userId == user) return &member;
    return nullptr;
}

NodeId Conference::newNode() {
    // Ours counts on across all conferences of the premises, so the node of someone who left does
    // not come back. The other manners take the lowest free one: with the first and third taken,
    // the second.
    if (premises_.manner == Manner::Ours) return NodeId{premises_.lastNode += 0x100};
    uint32_t node = beforeMembers;
    do node += 0x100;
    while (members_.contains(NodeId{node}));
    return NodeId{node};
}

NodeId Conference::signature() const {
    return premises_.manner == Manner::Unannounced ? anotherServer : theServer;
}

NodeId Conference::signature(const Member& asker, ScopeId scope, NodeId ours) const {
    // Leans on the order of the values in Manner: everything up to IdsAgain keeps the given id, so
    // a new value needs the right place.
    if (premises_.manner <= Manner::IdsAgain) return ours;
    return premises_.manner == Manner::Askers ? asker.id(scope) : signature();
}

Member& Conference::admit(MeetingUserInfo user) {
    const NodeId node = newNode();
    user.nodeId = idIn(theRoom, node);
    // Replaces whatever privilege the client claimed with that of his role.
    user.privilege = rights().ofRole(user.role);
    return members_[node] = {node, std::move(user)};
}

void Conference::addVisitor(MeetingUserInfo user) {
    if (!visitors_.insert(user.userId).second) return;
    Member& member = admit(std::move(user));
    // A visitor gets no connection here over which he could register, so he is marked as
    // registered directly.
    member.registered[theRoom] = true;
    tellRoster(UpdateAction::Add, member);
}

// He closes the connections himself, once he has read this.
void Conference::dismiss(Member& member, int reason) {
    // Sent first, because remove erases the member and leaves the reference dangling for the
    // caller as well.
    member.send(CVmSvrLeaveConfRspn{.srcId = theServer,
                                    .channel = toNumber(member.node),
                                    .result = reason,
                                    .nodeId = member.node});
    remove(member);
}

void Conference::disconnect(UserId user) {
    if (const Member* member = find(user)) lose(member->node);
}

void Conference::lose(NodeId node) {
    Member* member = find(toNumber(node));
    if (!member) return;
    // Taken out before remove destroys the member, and closed last. Should closing lead back here,
    // the member is no longer found and nothing happens twice.
    const auto connections = {std::move(member->command), std::move(member->data)};
    remove(*member);
    for (const auto& connection : connections)
        if (connection) connection->close();
}

void Conference::remove(Member& member) {
    leaveRoom(member);
    // Has to be done before the erase, or the channels would keep pointers to a member who is
    // gone. subscribe changes the sets but not the map, so the loop stays valid.
    for (const auto& [channel, members] : channels_) subscribe(member, channel, false);
    blocks_.forget(member);
    // The copy matters: erase takes its key by reference, and member.node lies in the entry that
    // is being erased.
    members_.erase(NodeId(member.node));
}

void Conference::close() {
    // The members are only notified; they stay in members_ until they leave or are lost.
    closed_ = true;
    for (const auto& [node, member] : members_)
        member.send(CVmSvrConfCloseNotify{theServer, toNumber(node), id_, 0, conferenceClosed});
}

// A number rests for a while before it is given again: clients may still be leaving its channel.
uint32_t Conference::openChannel() {
    // Goes round from 1 to MAX_CHANNEL_ID and back to 1, trying each number at most once. 0 is
    // never given, so it can say that none is free.
    for (uint32_t tried = 0; tried < MAX_CHANNEL_ID; ++tried) {
        lastChannel_ = lastChannel_ % MAX_CHANNEL_ID + 1;
        if (channels_.try_emplace(lastChannel_).second) return lastChannel_;
    }
    return 0;
}

void Conference::subscribe(const Member& member, uint32_t channel, bool on) {
    const auto found = channels_.find(channel);
    if (found == channels_.end()) return;
    // Only a real change is told, and after the set has changed, so tellOfAudience sees the new
    // audience.
    if (on ? found->second.insert(&member).second : found->second.erase(&member) > 0)
        tellOfAudience(member, channel, on);
}

// Who sends pictures stops while nobody watches, and starts again with a key frame. So he is made
// to start again for every new viewer.
void Conference::tellOfAudience(const Member& member, uint32_t channel, bool joined) {
    const auto& audience = channels_.at(channel);
    const auto tellSender = [&](const Member& sender, ScopeId session) {
        if (&sender == &member) return;
        // The sender himself doesn't count as a viewer. If he and one other remain, 2 > 1 and he
        // goes on; if only he remains, 1 > 1 fails and he is told to stop.
        if (!joined && audience.size() > audience.count(&sender)) return;
        sender.send(CVmSvrSessionVideoSubChangNotify{channel, sender.channel(session), false});
        if (joined)
            sender.send(CVmSvrSessionVideoSubChangNotify{channel, sender.channel(session), true});
    };

    if (channel == channelOf(audioSession, "VOIP_SPEAKER"))
        relay(CVmSvrSpeakerChannNumNotify{theServer, channelOf(audioSession), 0,
                                          static_cast<uint16_t>(audience.size())});
    // The senders are found through the resources: whoever owns a "VIDEO_" channel with this
    // number.
    for (const auto& [scope, held] : scopes_)
        for (const ResourceItem& item : held.resources)
            if (item.type == RESOURCE_CHANNEL && item.value == channel &&
                item.description.starts_with("VIDEO_"))
                if (const Member* owner = find(toNumber(item.owner))) tellSender(*owner, scope);
}

void Conference::relay(uint32_t channel, const CDataPackage& package, SendFlags flags,
                       const Member* except) const {
    // A number that is no open channel is tried as a member's node, and then except is not looked
    // at. If it is neither, the package is dropped.
    if (const auto found = channels_.find(channel); found != channels_.end()) {
        for (const Member* member : found->second)
            if (member != except) member->send(package, flags);
    } else if (const auto one = members_.find(nodeOf(channel)); one != members_.end()) {
        one->second.send(package, flags);
    }
}

uint32_t Conference::newFileHandles(uint32_t count) {
    // Gives the first of count numbers in a row: after 100, a count of 3 returns 101 and reserves
    // up to 103.
    return std::exchange(premises_.lastNumber, premises_.lastNumber + count) + 1;
}

} // namespace local::live
