#pragma once

#include <map>
#include <set>

#include "kit/conference/meeting/MeetingTypes.h"

/// Which user stands behind which node id, as the roster has told it. Unknown ones are 0.
class UserDirectory {
public:
    /// Takes node ids of the room and of its sessions, also of users who have left.
    UserId UserOf(NodeId node) const;
    /// The user who sends from the node: 0 is the server, and UNLISTED_USER anybody who isn't
    /// known. When a user has come back under another node id, the old one isn't his.
    UserId SenderOf(NodeId node) const;
    UserChange<UserId> UsersOf(UserChange<NodeId> change) const;
    NodeId NodeOf(UserId user) const;

    /// Gives those of the changes that are news about a user.
    std::vector<RosterUpdateItem> Apply(const std::vector<RosterUpdateItem>& changes);
    /// The server speaks under several ids.
    void AddServer(uint32_t id);
    /// Before a new join: everybody will be news again.
    void ForgetUsers() { nodes_.clear(); }

    std::vector<MeetingResource> FromWire(const std::vector<ResourceItem>& items) const;
    std::vector<MeetingResourceUpdate> FromWire(const std::vector<ResourceUpdateItem>& items) const;
    ResourceItem ToWire(const MeetingResource& resource) const;
    std::vector<ResourceUpdateItem> ToWire(const std::vector<MeetingResourceUpdate>& updates) const;

private:
    using Users = std::map<NodeId, UserId>;

    MeetingResource FromWire(const ResourceItem& item) const;
    bool Add(const MeetingUserInfo& info);
    bool Remove(Users::iterator present);
    void RemoveServer(NodeId node, std::vector<RosterUpdateItem>& news);

    std::map<UserId, NodeId> nodes_;
    Users present_;
    Users departed_; // what a user did may arrive after they have gone
    std::set<NodeId> servers_;
};
