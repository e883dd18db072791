/*
 * Translates between the node ids of one conference and the users behind them, and rewrites
 * resources from wire form to the form used above and back. Roster changes enter through Apply,
 * which updates the maps and passes on what is news; the lookups then read those maps. Node ids
 * are reduced with inRoom before they serve as keys, so that an id from a session finds the same
 * user as his id in the room.
 */
#include "kit/conference/meeting/UserDirectory.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/conference/common/NodeIds.h"
#include "kit/conference/meeting/IMeetingSession.h"

// The present users are searched first, so a node id that was given out again yields its current
// user and not the one who left it. Ids that aren't user nodes give 0.
UserId UserDirectory::UserOf(NodeId node) const {
    if (!isUserNode(node)) return {};
    for (const Users* users : {&present_, &departed_})
        if (const auto found = users->find(inRoom(node)); found != users->end())
            return found->second;
    return {};
}

UserId UserDirectory::SenderOf(NodeId node) const {
    const UserId user = UserOf(node);
    // If user 7 left node A and came back as node B, departed_ still leads from A to 7, but nodes_
    // now holds 7 with B. A isn't present any more, so what it sends isn't taken as his.
    const bool isHis = present_.contains(inRoom(node)) || !nodes_.contains(user);
    if (user != UserId{} && isHis) return user;
    // The sender counts as the server if the id isn't a user node, was registered through
    // AddServer, or equals the server part of its own id once both are reduced to the room.
    const bool isServer = !isUserNode(node) || servers_.contains(inRoom(node)) ||
                          inRoom(node) == inRoom(serverOf(node));
    // An unknown sender must stay apart from 0, which callers read as the server.
    return isServer ? UserId{} : UNLISTED_USER;
}

// The two ids are resolved differently: a user acted upon may have left and is still named, while
// the one who acted must be told from the server and from strangers.
UserChange<UserId> UserDirectory::UsersOf(UserChange<NodeId> change) const {
    return {.user = UserOf(change.user), .by = SenderOf(change.by)};
}

// Stored reduced to the room, because SenderOf looks the id up in that form.
void UserDirectory::AddServer(uint32_t id) { servers_.insert(inRoom(NodeId{id})); }

// Knows only users with a current node: one who has left gives node 0, as does everybody after
// ForgetUsers until the roster adds them again.
NodeId UserDirectory::NodeOf(UserId user) const {
    const auto found = nodes_.find(user);
    return found == nodes_.end() ? NodeId{} : found->second;
}

std::vector<RosterUpdateItem> UserDirectory::Apply(const std::vector<RosterUpdateItem>& changes) {
    std::vector<RosterUpdateItem> news;
    news.reserve(changes.size());
    for (const RosterUpdateItem& change : changes) {
        switch (change.action) {
            case UpdateAction::Add:
            case UpdateAction::Modify:
                // Add stands first so that the maps are updated for a Modify too. A repeated Add
                // of a known user changes his node without being news, while a Modify is passed on
                // in either case.
                if (Add(change.user) || change.action == UpdateAction::Modify)
                    news.push_back(change);
                break;
            case UpdateAction::Remove: {
                const auto present = present_.find(inRoom(change.user.nodeId));
                if (present != present_.end() && Remove(present)) news.push_back(change);
                break;
            }
            case UpdateAction::RemoveServer:
                RemoveServer(change.user.nodeId, news);
                break;
            default:
                break;
        }
    }
    return news;
}

/// Whether the user is new.
bool UserDirectory::Add(const MeetingUserInfo& info) {
    const NodeId node = inRoom(info.nodeId);
    // The node may have belonged to someone else, whose entry is replaced here.
    present_[node] = info.userId;
    return nodes_.insert_or_assign(info.userId, node).second;
}

/// Whether the user is gone with the node, and not back under another one already.
bool UserDirectory::Remove(Users::iterator present) {
    // Copied, not referenced, because the erase below destroys the entry.
    const auto [node, user] = *present;
    present_.erase(present);
    departed_[node] = user;
    // When user 7 has been added under node B before the removal of node A arrives, NodeOf gives
    // B. His entry then stays and the removal of A isn't news.
    return NodeOf(user) == node && nodes_.erase(user) > 0;
}

// Relies on the order of the map: the nodes of one server lie next to each other, starting no
// lower than serverOf(node), so the walk can end at the first node of another server.
void UserDirectory::RemoveServer(NodeId node, std::vector<RosterUpdateItem>& news) {
    auto present = present_.lower_bound(serverOf(node));
    while (present != present_.end() && serverOf(present->first) == serverOf(node)) {
        RosterUpdateItem gone{.action = UpdateAction::Remove};
        gone.user.userId = present->second;
        // The iterator moves on before Remove erases the old entry; erasing from a map leaves the
        // other iterators valid.
        if (Remove(present++)) news.push_back(std::move(gone));
    }
}

// An owner who has left is still found, through departed_. No owner and an unknown owner both
// become user 0.
MeetingResource UserDirectory::FromWire(const ResourceItem& item) const {
    return {.type = item.type,
            .description = item.description,
            .owner = item.owner == NO_OWNER ? UserId{} : UserOf(item.owner),
            .value = item.value,
            .text = item.text};
}

std::vector<MeetingResource> UserDirectory::FromWire(const std::vector<ResourceItem>& items) const {
    std::vector<MeetingResource> resources;
    resources.reserve(items.size());
    for (const ResourceItem& item : items) resources.push_back(FromWire(item));
    return resources;
}

std::vector<MeetingResourceUpdate> UserDirectory::FromWire(
    const std::vector<ResourceUpdateItem>& items) const {
    std::vector<MeetingResourceUpdate> updates;
    updates.reserve(items.size());
    for (const auto& [action, item] : items) {
        // Has to precede the log line, which reads the translated owner from the last element.
        updates.push_back({action, FromWire(item)});
        logInfo("CSimpleConfWrapper::ResourceUpdate2Simple,update type=", action,
                ",resource type=", item.type, ",userid=", item.owner,
                ",res descp=", item.description, ",owner g id=", updates.back().resource.owner);
    }
    return updates;
}

// The owner goes out as his id in the room, even if the resource once came with one of his session
// ids.
ResourceItem UserDirectory::ToWire(const MeetingResource& resource) const {
    return {.type = resource.type,
            .owner = NodeOf(resource.owner),
            .description = resource.description,
            .value = resource.value,
            .text = resource.text};
}

std::vector<ResourceUpdateItem> UserDirectory::ToWire(
    const std::vector<MeetingResourceUpdate>& updates) const {
    std::vector<ResourceUpdateItem> items;
    items.reserve(updates.size());
    for (const auto& [action, resource] : updates) items.push_back({action, ToWire(resource)});
    return items;
}
