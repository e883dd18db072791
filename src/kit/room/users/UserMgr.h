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

    /// A listed member of the staff, or the server.
    bool SpeaksForStaff(UserId sender) const;
    /// Whether to believe the sender that what he sends is the author's. Staff and server hand on
    /// what others have said. Of what the server keeps, they aren't always named as the senders,
    /// nor are those at a browser of what they say.
    bool MaySpeakFor(UserId author, UserId sender) const;
    /// The same for a session whose messages the server keeps: who sent one may have left, or lost
    /// the connection since from which it comes.
    bool MayHaveSpokenFor(UserId author, UserId sender) const;
    /// Whether to believe the sender what bears no name, and so passes for the teacher's. False for
    /// a listed participant who isn't of the staff.
    bool MayLead(UserId sender) const;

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
