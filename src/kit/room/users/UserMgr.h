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

    /// There also while I am not in the table.
    const UserInfo& Me() const { return me_; }
    const UserInfo* FindUser(UserId id) const;
    UserInfo* FindUser(UserId id);
    std::vector<const UserInfo*> GetUsers() const; // by id

    /// Whether to do what the sender says about what is the owner's; what has none is the
    /// teacher's. The server hands on only what it allows. So only somebody listed is refused, who
    /// has no role of the staff and no rights beyond those of his role. My own id stands on the
    /// server's answers.
    bool HasSay(UserId sender, UserId owner = {}) const;
    /// The same for a text that says itself who wrote it. Somebody unlisted, unless he is the
    /// server, gives it the name of nobody listed but of those at a browser, who have no sender of
    /// their own.
    bool MayWriteFor(UserId author, UserId sender) const;

    void SetMyId(UserId id);
    void SetMyPrivilege(uint64_t privilege) { me_.privilege = privilege; }

    /// Also updates. My own privilege follows from my role.
    const UserInfo& AddUser(const MeetingUserInfo& user);
    /// Without the role and the rights, since everybody writes his own entry. None for a stranger.
    const UserInfo* UpdateUser(const MeetingUserInfo& user);
    void RemoveUser(UserId id);
    void Clear();

private:
    PrvgStrategy& privileges_;
    UserInfo me_;
    bool meListed_ = false;
    std::map<UserId, UserInfo> others_;
};
