/*
 * Keeps the resources, tokens and user data of a scope, which is the room or one of its sessions,
 * and lets members enter and leave it. handleScope sorts requests by type, and its helpers drop
 * those whose sender isIn does not find in the scope. A change is made in scopes_ first and then
 * relayed, so that the clients follow the same state. leave goes through update and setToken as
 * well, and sendTokensAndData gives a member what is set already.
 */
#include <algorithm>

#include "local-service/live/Conference.h"

namespace local::live {

bool Conference::handleScope(const Member& from, const CVmPduBase& pdu) {
    const auto updateIn = [&](ScopeId scope, const auto& request) {
        if (isIn(from, scope)) update(scope, from.id(scope), request.updates);
    };
    const auto setTokenIn = [&](ScopeId scope, const auto& request) {
        // The owner in the request only says whether the token is to have one. The id itself is
        // the sender's, so he cannot take a token in another's name.
        if (isIn(from, scope))
            setToken(from, scope,
                     {request.tokenName, request.desc, request.setOrRemove,
                      request.ownerId == NO_OWNER ? NO_OWNER : from.id(scope)});
    };
    // The empty notice only picks the type of the answer, which differs between the room and a
    // session.
    const auto setDataIn = [&](ScopeId scope, const auto& request, auto notice) {
        if (!isIn(from, scope)) return;
        scopes_[scope].data[request.key] = request.value;
        relay(notice = {from.id(scope), channelOf(scope), request.key, request.value});
    };
    return pdu.Dispatch(
        [&](const CVmUpdateResourceRoomRqst& request) { updateIn(theRoom, request); },
        [&](const CVmSvrSessUpdateResourceRqst& request) {
            updateIn(scopeOf(request.srcId), request);
        },
        [&](const CVmSvrRoomToken_Rqst& request) { setTokenIn(theRoom, request); },
        [&](const CVmSvrSessToken_Rqst& request) { setTokenIn(scopeOf(request.srcId), request); },
        [&](const CVmSvrRoomUserData_Rqst& request) {
            setDataIn(theRoom, request, CVmSvrRoomUserData_Rspn{});
        },
        [&](const CVmSvrSessUserData_Rqst& request) {
            setDataIn(scopeOf(request.srcId), request, CVmSvrSessUserData_Rspn{});
        });
}

bool Conference::isIn(const Member& member, ScopeId scope) const {
    // The range is checked first, because scope can come from an id that a client sent, and would
    // otherwise index past the end of registered.
    return scope <= lastSession && member.registered[scope];
}

// The first channel of that name counts. 0 means that there is no such scope or channel.
uint32_t Conference::channelOf(ScopeId scope, std::string_view name) const {
    if (!scopes_.contains(scope)) return 0;
    for (const ResourceItem& item : scopes_.at(scope).resources)
        if (item.type == RESOURCE_CHANNEL && item.description == name) return item.value;
    return 0;
}

uint32_t Conference::addChannel(ScopeId scope, const std::string& name, uint32_t channel) {
    if (channel == 0) channel = openChannel();
    scopes_[scope].resources.push_back({RESOURCE_CHANNEL, NO_OWNER, name, channel});
    return channel;
}

// He is put on the channel for all before he asks for it, so that he misses nothing in between.
void Conference::enter(Member& member, ScopeId scope) {
    member.registered[scope] = true;
    subscribe(member, channelOf(scope), true);
}

// His camera and his tokens go with him.
void Conference::leave(Member& member, ScopeId scope) {
    if (!isIn(member, scope)) return;
    member.registered[scope] = false;
    Scope& held = scopes_[scope];
    // The module hears of it while his resources and tokens are still in the scope.
    if (held.module) held.module->onLeave(member);

    std::vector<ResourceUpdateItem> removals;
    // Removals are only collected here, since apply erases from the very list that this loop
    // walks.
    for (const ResourceItem& item : held.resources) {
        if (item.type != RESOURCE_CHANNEL) continue;
        subscribe(member, item.value, false);
        if (item.owner == member.id(scope) && item.description.starts_with("VIDEO_"))
            removals.push_back({UpdateAction::Remove, item});
    }
    update(scope, member.id(scope), removals);
    // This walks a copy, because setToken erases his tokens from the original map.
    for (const auto& [name, token] : std::map(held.tokens))
        if (token.owner == member.id(scope))
            setToken(member, scope, {name, token.description, false});
}

void Conference::update(ScopeId scope, NodeId by, const std::vector<ResourceUpdateItem>& updates) {
    if (!scopes_.contains(scope)) return;
    std::vector<ResourceUpdateItem> done;
    // What is relayed is what apply returns, not what was asked for: refused changes drop out, and
    // an Add may have become a Modify.
    for (const ResourceUpdateItem& each : updates)
        if (auto change = apply(scope, find(toNumber(by)), each))
            done.push_back(std::move(*change));
    if (done.empty()) return;
    if (scope == theRoom) relay(CVmUpdateResourceRoomRspn{by, channelOf(scope), std::move(done)});
    else relay(CVmSvrSessUpdateResourceRspn{by, channelOf(scope), std::move(done)});
}

// A resource is known by its type and name; a channel that is to go, by its number. Of two clients
// that add the same one, the first decides, and the second is set right.
std::optional<ResourceUpdateItem> Conference::apply(ScopeId id, const Member* by,
                                                    ResourceUpdateItem update) {
    Scope& scope = scopes_[id];
    ResourceItem& wanted = update.resource;
    const bool isChannel = wanted.type == RESOURCE_CHANNEL;
    const bool removes = update.action == UpdateAction::Remove;
    const auto held = std::ranges::find_if(scope.resources, [&](const ResourceItem& item) {
        return item.type == wanted.type &&
               (isChannel && removes ? item.value == wanted.value
                                     : item.description == wanted.description);
    });

    const bool isThere = held != scope.resources.end();
    // Adding what is already there changes nothing, so it needs no right; the client just learns
    // the held value.
    const bool isNews = !isThere || update.action != UpdateAction::Add;
    if (by && isNews && !rights().mayChange(*by, id, isThere ? &*held : nullptr, wanted))
        return std::nullopt;
    if (!isThere) {
        // A Modify of something unknown adds it. A channel gets its number from openChannel,
        // whatever the client sent, and is not added when that gives 0.
        if (removes || (isChannel && (wanted.value = openChannel()) == 0)) return std::nullopt;
        return {{UpdateAction::Add, scope.resources.emplace_back(wanted)}};
    }
    if (removes) {
        // The scope's own channel cannot be removed here, since relayData knows the data for the
        // module by its number.
        if (isChannel && held->value == scope.channel) return std::nullopt;
        // wanted refers into update. Moving the held item there before the erase lets the notice
        // carry the whole resource, and keeps the number for channels_.
        wanted = std::move(*held);
        scope.resources.erase(held);
        if (isChannel) channels_.erase(wanted.value);
        return update;
    }
    if (isChannel) return std::nullopt;
    if (update.action == UpdateAction::Modify) *held = wanted;
    // One client adds a resource with the value 5, then another adds the same name with 7: the 5
    // stays, and a Modify with 5 goes out, which corrects the second.
    return {{UpdateAction::Modify, *held}};
}

// A token that somebody owns is his alone to change.
void Conference::setToken(const Member& by, ScopeId scope, const CTokenInfo& token) {
    auto& tokens = scopes_[scope].tokens;
    const NodeId me = by.id(scope);
    const auto held = tokens.find(token.name);
    const bool taken =
        held != tokens.end() && held->second.owner != NO_OWNER && held->second.owner != me;
    if (!taken && token.set) tokens[token.name] = token;
    if (!taken && !token.set) tokens.erase(token.name);

    const int result = taken ? RESULT_ALREADY_EXISTS : RESULT_OK;
    // A refusal goes to the asker alone, a success to the whole scope. Removing a token that is
    // not there counts as a success too.
    const uint32_t to = taken ? toNumber(me) : channelOf(scope);
    if (scope == theRoom)
        relay(CVmSvrRoomToken_Rspn{theServer, to, token.name, token.description, token.set, result,
                                   me});
    else
        relay(CVmSvrSessToken_Rspn{theServer, to, me, 0, token.name, token.description, token.set,
                                   result});
}

void Conference::sendTokensAndData(const Member& to, ScopeId scope) const {
    std::vector<CTokenInfo> tokens;
    // The scope must exist, as at throws otherwise. Both lists are sent even when they are empty.
    for (const auto& [name, token] : scopes_.at(scope).tokens) tokens.push_back(token);
    std::vector<CUserDataInfo> data;
    for (const auto& [key, value] : scopes_.at(scope).data) data.push_back({key, value});

    if (scope == theRoom) {
        to.send(CVmSvrRoomTokenListNotify{theServer, to.channel(scope), tokens});
        to.send(CVmSvrRoomUserDataListNotify{theServer, to.channel(scope), data});
    } else {
        to.send(CVmSvrSessTokenListNotify{theServer, to.channel(scope), tokens});
        to.send(CVmSvrSessUserDataListNotify{theServer, to.channel(scope), data});
    }
}

} // namespace local::live
