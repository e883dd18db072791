/*
 * Keeps a small list of video senders that is searched from the front, by user or by channel. As 0
 * is the answer for a miss, neither a user nor a channel of 0 can be told from one.
 */
#include "kit/room/video/CVideoSourceMgr.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"

// Overwrites the whole entry in place: when user 7 moves from channel 3 to 5, a search for 3 finds
// nothing, and the new channel has yet to be subscribed.
void CVideoSourceMgr::AddVideo(UserId user, uint32_t channel) {
    const auto known = std::ranges::find(sources_, user, &Source::user);
    if (known == sources_.end()) return sources_.push_back({user, channel});
    *known = {user, channel};
}

void CVideoSourceMgr::RemoveVideo(UserId user) {
    std::erase_if(sources_, [&](const Source& source) { return source.user == user; });
}

UserId CVideoSourceMgr::GetUserIdByChanId(uint32_t channel) const {
    const auto found = std::ranges::find(sources_, channel, &Source::channel);
    return found == sources_.end() ? UserId{} : found->user;
}

uint32_t CVideoSourceMgr::GetChanIdByUserId(UserId user) const {
    const auto found = std::ranges::find(sources_, user, &Source::user);
    return found == sources_.end() ? 0 : found->channel;
}

void CVideoSourceMgr::SetSubcribeInfo(UserId user, bool subscribed) {
    logInfo("CVideoSourceMgr::SetSubcribeInfo, id = ", user, ", bSub = ", subscribed,
            " this=", this);
    const auto found = std::ranges::find(sources_, user, &Source::user);
    // A user without video is passed over, and no entry is made for him.
    if (found != sources_.end()) found->subscribed = subscribed;
}

std::vector<UserId> CVideoSourceMgr::GetSubscribeVideo() const {
    std::vector<UserId> users;
    for (const Source& source : sources_)
        if (source.subscribed) users.push_back(source.user);
    return users;
}
