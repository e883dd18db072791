/*
 * Keeps my own record in me_, apart from the others_ map, and answers who has a say. My id is
 * never a key of others_: SetMyId erases it there and AddUser routes it to me_. While meListed_ is
 * false, lookups and lists leave me out.
 */
#include "kit/room/users/UserMgr.h"

#include <algorithm>
#include <utility>

#include "kit/conference/meeting/IMeetingSession.h"
#include "kit/room/users/PrvgStrategy.h"

namespace {

UserInfo recordOf(const MeetingUserInfo& user) {
    return {user.userId, user.name,       user.role, user.privilege,
            user.status, user.clientType, user.info, user.keptValue};
}

} // namespace

const UserInfo* UserMgr::FindUser(UserId id) const {
    if (id == me_.id) return meListed_ ? &me_ : nullptr;
    const auto found = others_.find(id);
    return found == others_.end() ? nullptr : &found->second;
}

UserInfo* UserMgr::FindUser(UserId id) {
    return const_cast<UserInfo*>(std::as_const(*this).FindUser(id));
}

std::vector<const UserInfo*> UserMgr::GetUsers() const {
    std::vector<const UserInfo*> users;
    for (const auto& [id, user] : others_) users.push_back(&user);
    // others_ is already in order of id, so my record goes in at its sorted place: id 5 between 3
    // and 9.
    if (meListed_) users.insert(std::ranges::lower_bound(users, me_.id, {}, &UserInfo::id), &me_);
    return users;
}

bool UserMgr::HasSay(UserId sender, UserId owner) const {
    const UserInfo* user = FindUser(sender);
    if (!user || user == &me_ || sender == owner) return true;
    // With privilege 0b110 and role bits 0b010, 0b100 is left over, which gives a say.
    return user->HasRole(ROLE_STAFF) || (user->privilege & ~privileges_.GetRoleBits(user->role));
}

bool UserMgr::MayWriteFor(UserId author, UserId sender) const {
    // HasSay also agrees for an unlisted sender, so one with a nonzero id must be kept from it and
    // judged by the author he names.
    if (sender == UserId{} || FindUser(sender)) return HasSay(sender, author);
    const UserInfo* named = FindUser(author);
    return !named || named->HasRole(ROLE_WEB_ATTENDEE);
}

void UserMgr::SetMyId(UserId id) {
    if (id == me_.id) return;
    me_.id = id;
    meListed_ = false;
    others_.erase(id);
}

const UserInfo& UserMgr::AddUser(const MeetingUserInfo& user) {
    if (user.userId != me_.id) return others_[user.userId] = recordOf(user);
    me_ = recordOf(user);
    meListed_ = true;
    // Replaces the privilege that came with the record, before UpdateMyRole calls the sink, so
    // that Me() is already complete by then. UpdateMyRole is silent when the role is unchanged.
    me_.privilege = privileges_.GetRoleBits(me_.role);
    privileges_.UpdateMyRole(me_.role);
    return me_;
}

const UserInfo* UserMgr::UpdateUser(const MeetingUserInfo& user) {
    UserInfo* record = FindUser(user.userId);
    if (!record) return nullptr;
    UserInfo updated = recordOf(user);
    updated.role = record->role;
    updated.privilege = record->privilege;
    return &(*record = std::move(updated));
}

void UserMgr::RemoveUser(UserId id) {
    if (id == me_.id) meListed_ = false;
    others_.erase(id);
}

void UserMgr::Clear() {
    meListed_ = false;
    others_.clear();
}
