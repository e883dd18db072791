/*
 * Decides whether a member's message, request or resource change is allowed. Each check lets those
 * who lead pass at once and then looks for a reason why the matter is the member's own: the module
 * names him as owner, the request is about him, or the resource is his or nobody's. The role table
 * has to be read from the settings first, because leading is measured against it.
 */
#include "local-service/live/Rights.h"

#include <algorithm>

#include "kit/base/core/Xml.h"

namespace local::live {
namespace {

// Refused to everybody who doesn't lead, whatever they contain.
constexpr uint16_t leadersRequests[] = {
    CVmSvrRoomLockRqst::type,        CVmSvrRoomPublish_Rqst::type,   CVmSvrRoomRecord_Rqst::type,
    CVmSvrRoomShutUp_rqst::type,     CVmRoomEjectUserRqst::type,     CVmSvrRoomEjectUser_rqst::type,
    CVmSvrSetUserRoleRoomRqst::type, CVmSvrSetUserPriRoomRqst::type, CVmSvrRoomUserData_Rqst::type,
    CVmSvrRoomCreateSessRqst::type,  CVmSvrRoomDestorySessRqst::type};

/// What the class goes by: whether it is locked, whose video is the main one, whether all may
/// write, and whether they may ask.
constexpr std::pair<ScopeId, uint16_t> leadersResources[] = {
    {theRoom, 17}, {videoSession, 15}, {chatSession, 26}, {qaSession, 12}};

/// Whoever has the word loses it while there is one.
bool isFilmChannel(const ResourceItem& resource) {
    return resource.type == RESOURCE_CHANNEL && resource.description.ends_with("_LIVE_ON_DEMAND");
}

} // namespace

void Rights::read(const std::string& settings) {
    const auto conf = xml::parse(settings);
    const auto* privileges = xml::child(conf.get(), "globalpriviledge");
    table_.Load(privileges ? xml::print(*privileges) : "");
}

bool Rights::leads(const Member& member) const {
    const MeetingUserInfo& user = member.user;
    // Only bits beyond those of the role count. If the role gives binary 0011, a privilege of 0111
    // leaves 0100 and he leads, while 0001 leaves nothing.
    return member.isStaff() || (user.privilege & ~ofRole(user.role));
}

bool Rights::mayTell(const Member& member, const Module& module, const std::string& bytes) const {
    // A module that keeps the default ownerOf names the sender, so all his messages to it pass.
    return leads(member) || module.ownerOf(member, bytes) == member.user.userId;
}

bool Rights::mayAsk(const Member& member, const CVmPduBase& request) const {
    if (leads(member)) return true;
    if (std::ranges::count(leadersRequests, request.GetType())) return false;
    // Stays true for a request that none of the handlers below takes. A new request meant for
    // leaders must therefore be added to leadersRequests, or everybody may make it.
    bool isAboutHimself = true;
    const auto check = [&](const auto& change) {
        isAboutHimself = nodeOf(toNumber(change.userId)) == member.node;
    };
    request.Dispatch([&](const CVmUserStatusRoomRqst& set) { check(set); },
                     [&](const CVmSvrSetUserSortRoomRqst& set) { check(set); },
                     [&](const CVmRosterNotifyRoom& notice) {
                         // One entry about somebody else is enough to refuse the whole notice.
                         for (const RosterUpdateItem& entry : notice.entries)
                             isAboutHimself &= entry.user.userId == member.user.userId;
                     });
    return isAboutHimself;
}

bool Rights::mayChange(const Member& member, ScopeId scope, const ResourceItem* held,
                       const ResourceItem& wanted) const {
    if (leads(member)) return true;
    const auto isHis = [&](NodeId owner) { return nodeOf(toNumber(owner)) == member.node; };
    // Whoever imports a template of the votes notes it for all.
    if (held) return isHis(held->owner) || scope == voteSession;
    // A resource that doesn't exist yet may be added for oneself or without an owner. The reserved
    // ones are matched by scope and type together: 26 is refused in the chat session, but not by
    // this list in another.
    const bool isNobodys = wanted.owner == NO_OWNER || wanted.owner == NodeId{};
    return (isNobodys || isHis(wanted.owner)) && !isFilmChannel(wanted) &&
           !std::ranges::count(leadersResources, std::pair(scope, wanted.type));
}

} // namespace local::live
