/*
 * Opens and closes the sessions of a room, registers members in them and passes their data on. A
 * member of the room creates a session, registers in it, and from then on relayData hands what he
 * sends to the session's module, to the other clients, or to both. broadcastAs and sendToAll put
 * data into a session from the server's side. A session exists for as long as it has an entry in
 * scopes_, and each member's registered flags must agree with that.
 */
#include "kit/room/module/ModuleBytes.h"
#include "local-service/live/Conference.h"

namespace local::live {

void Conference::openSession(ScopeId session) {
    scopes_[session].channel = addChannel(session, "GEN_SESS_DEF_CHANN_A");
    scopes_[session].module = makeModule(session, *this);
    // Only audio has separate channels for speaking and listening; relayData copies from the one
    // to the other.
    if (session != audioSession) return;
    addChannel(session, "VOIP_SPEAKER");
    addChannel(session, "VOIP_LISTEN");
}

void Conference::closeSession(const Member& by, ScopeId session, int reason) {
    if (session == theRoom || !scopes_.contains(session)) return;
    relay(CVmRoomSvrDestorySessRspn{by.id(theRoom), channelOf(theRoom), 0, session, reason});
    // Nobody may stay registered in a session that is gone: isIn would let his requests through,
    // and scopes_[session] would create an empty scope again.
    for (auto& [node, member] : members_) member.registered[session] = false;
    for (const ResourceItem& item : scopes_[session].resources)
        if (item.type == RESOURCE_CHANNEL) channels_.erase(item.value);
    scopes_.erase(session);
}

CSessionInfo Conference::describe(ScopeId session) {
    // The same id serves as both server ids. It carries the session, which scopeOf reads from it
    // again when a client registers.
    const uint32_t server = toNumber(idIn(session, theServer));
    return {server, server, 0, session};
}

bool Conference::handleSession(Member& from, const CVmPduBase& pdu) {
    if (!isIn(from, theRoom)) return false;
    return pdu.Dispatch(
        [&](const CVmSvrSessAppData& data) { relayData(from, data); },
        [&](const CVmSvrSessRegistRqst& request) {
            registerInSession(from, scopeOf(request.rootSvrId));
        },
        [&](const CVmSvrSessUnRegisterRqst& request) {
            const ScopeId session = scopeOf(request.rootSvrId);
            if (session != theRoom) leave(from, session);
            from.send(
                CVmSvrSessUnRegisterRspn{theServer, from.channel(session), 0, request.reason});
        },
        [&](const CVmSvrSessAFHandleRqst& request) {
            from.send(CVmSvrSessAFHandleRspn{theServer, toNumber(request.srcId),
                                             newFileHandles(request.count), request.count});
        },
        [&](const CVmSvrQueryUserIdRqst& request) {
            const Member* member = find(toNumber(request.nodeId));
            from.send(CVmSvrQueryUserIdRspn{theServer, toNumber(request.srcId), request.nodeId,
                                            member ? member->id(theRoom) : NodeId{}});
        },
        [&](const CVmSvrRoomCreateSessRqst& request) {
            const CSessionInfo info = describe(request.sessionType);
            const bool isNew =
                info.sessionType <= lastSession && !scopes_.contains(info.sessionType);
            // A session that is already open and a type above lastSession are refused alike, and
            // then nothing is opened or announced.
            from.send(CVmSvrRoomCreateSessRspn{theServer, from.channel(theRoom), 0, info.svrId,
                                               info.rootSvrId, isNew ? 0 : RESULT_INVALID_ARGUMENT,
                                               info.sessionType});
            if (!isNew) return;
            openSession(info.sessionType);
            for (const ResourceItem& item : request.resources)
                apply(info.sessionType, &from, {UpdateAction::Add, item});
            relay(CVmSvrRoomCreateSessNotify{theServer, channelOf(theRoom), {info}});
        },
        [&](const CVmSvrRoomDestorySessRqst& request) {
            closeSession(from, request.sessionType, request.reason);
        });
}

void Conference::registerInSession(Member& member, ScopeId session) {
    // Without a result the client gets no answer at all. Any result but 0 is sent to him, but he
    // is not let in.
    const auto result = premises_.troubles.resultOf(Step::Session);
    if (!result || session == theRoom || !scopes_.contains(session)) return;
    const Scope& scope = scopes_[session];
    member.send(CVmSvrSessRegisterRspn{theServer, member.channel(theRoom), member.id(session),
                                       describe(session).svrId, 0, session, *result,
                                       scope.resources});
    if (*result != 0) return;
    // The answer has to be out before this, as it carries the resources. Tokens and data follow,
    // and the module comes last, when the member is fully registered.
    enter(member, session);
    sendTokensAndData(member, session);
    if (scope.module) scope.module->onRegister(member);
}

void Conference::relayData(const Member& from, const CVmSvrSessAppData& data) {
    const ScopeId session = scopeOf(data.srcId);
    if (!isIn(from, session)) return;
    const Scope& scope = scopes_[session];
    // Data on a channel number that belongs to the server's node is a request: the module gets it,
    // and it is not relayed.
    const bool isRequest = nodeOf(data.channel) == theServer;
    if (scope.module && (isRequest || data.channel == scope.channel)) {
        const std::string bytes = data.data.FlattenPackage();
        // What he may not say reaches neither the module nor the other clients.
        if (!rights().mayTell(from, *scope.module, bytes))
            return logInfo("Conference::relayData, not his to say, type=", moduleTypeOf(bytes));
        if (isRequest) scope.module->onRequest(from, bytes);
        else scope.module->onBroadcast(from, data.flags, bytes);
    } else if (scope.module) {
        scope.module->onOtherData(from, data.flags, data.data);
    }
    if (isRequest) return;

    // Only the session is taken from the srcId that the client sent; the sender's id is filled in
    // from the member.
    CVmSvrSessAppData relayed{from.id(session), data.channel, data.flags,
                              data.data.DuplicatePackage()};
    // Reliable data goes back to its sender too, other data leaves him out.
    const Member* except = hasAny(data.flags, SendFlags::Reliable) ? nullptr : &from;
    relay(relayed, except);
    if (session != audioSession || data.channel != channelOf(session, "VOIP_SPEAKER")) return;
    // Speech goes out twice, first on the speaker channel where it came in, then on the listeners'
    // channel, with the same sender and flags.
    relayed.channel = channelOf(session, "VOIP_LISTEN");
    relay(relayed, except);
}

void Conference::broadcastAs(UserId user, ScopeId session, SendFlags flags,
                             const std::string& bytes) {
    const Member* from = find(user);
    if (!from || !scopes_.contains(session)) return;
    // The module hears it before the clients do, as in relayData.
    if (const auto& module = scopes_[session].module) module->onBroadcast(*from, flags, bytes);
    relay(
        CVmSvrSessAppData{from->id(session), channelOf(session), flags, CDataPackage::Copy(bytes)});
}

void Conference::sendToAll(ScopeId session, NodeId sender, std::string_view bytes) {
    relay(CVmSvrSessAppData{sender, channelOf(session), SendFlags::Command,
                            CDataPackage::Copy(bytes)});
}

} // namespace local::live
