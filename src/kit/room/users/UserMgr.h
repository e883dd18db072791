#pragma once

#include <map>
#include <vector>

#include "kit/room/users/UserInfo.h"

class PrvgStrategy;
struct MeetingUserInfo;

/// The participants of the class, myself included.
class UserMgr {
public:
    explicit UserMgr(PrvgStrategy& privileges) : privileges_(privileges) {}

    /// My record, which is there also while I am not in the table.
    const UserInfo& Me() const { return me_; }
    const UserInfo* FindUser(UserId id) const;
    UserInfo* FindUser(UserId id);
    std::vector<const UserInfo*> GetUsers() const; // by id

    /// Whether to do what the sender says about something of the owner's, or of the teacher's where
    /// none is named. The server hands on only what it allows, and signs with any id, also with
    /// mine. So only somebody listed is refused, without a role of the staff or rights beyond those
    /// of his role.
    bool HasSay(UserId sender, UserId owner = {}) const;
    /// Whom a live text may name as its author:
    ///
    ///     the server, and who is listed and has a say   anybody
    ///     somebody else who is listed                   himself
    ///     somebody unlisted                             who isn't listed, or is at a browser
    bool MayWriteFor(UserId author, UserId sender) const;

    void SetMyId(UserId id);
    void SetMyPrivilege(uint64_t privilege) { me_.privilege = privilege; }

    /// Adds the user or replaces his record. My own privilege follows from my role.
    const UserInfo& AddUser(const MeetingUserInfo& user);
    /// Keeps role and rights, since everybody writes his own entry. Null for a stranger.
    const UserInfo* UpdateUser(const MeetingUserInfo& user);
    void RemoveUser(UserId id);
    void Clear();

private:
    PrvgStrategy& privileges_;
    UserInfo me_;
    bool meListed_ = false;
    std::map<UserId, UserInfo> others_;
};
