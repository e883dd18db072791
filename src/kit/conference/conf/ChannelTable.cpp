/*
 * Keeps one entry for each channel number, with its user, its receiver and how far joining or
 * leaving has come. The table sends nothing itself. The results of Register, BeginLeaving and
 * RemoveUser tell the caller which requests are due.
 */
#include "kit/conference/conf/ChannelTable.h"

int ChannelTable::Register(NodeId user, uint32_t channel, IChannelCallback* receiver,
                           bool requested) {
    const auto [place, added] = channels_.try_emplace(channel, Channel{.user = user});
    Channel& entry = place->second;
    // No new request is needed for a channel that is registered in the same way and isn't being
    // left. Its receiver is replaced even then, but the first user stays.
    const bool known = !added && !entry.leaving && entry.requested == requested;
    entry = {entry.user, receiver, requested, !requested, false};
    return known ? RESULT_ALREADY_EXISTS : RESULT_OK;
}

void ChannelTable::Confirm(uint32_t channel, int result) {
    const auto found = channels_.find(channel);
    // Once a channel is confirmed, a later refusal can't remove it.
    if (found == channels_.end() || found->second.confirmed) return;
    found->second.confirmed = true;
    if (result != RESULT_OK) channels_.erase(found);
}

bool ChannelTable::BeginLeaving(uint32_t channel) {
    const auto found = channels_.find(channel);
    if (found != channels_.end()) found->second.leaving = true;
    return found != channels_.end();
}

void ChannelTable::ConfirmLeaving(uint32_t channel) {
    const auto found = channels_.find(channel);
    if (found == channels_.end()) return;
    // A channel that was joined again meanwhile is no longer marked, so the late answer leaves it
    // in place.
    if (found->second.leaving) {
        channels_.erase(found);
    } else {
        logWarn("CConf::RemoveChannel, channel state is wrong, dwChannel=", channel);
    }
}

std::vector<uint32_t> ChannelTable::RemoveUser(NodeId user) {
    std::vector<uint32_t> requested;
    for (const auto& [id, channel] : channels_)
        if (channel.user == user && channel.requested) requested.push_back(id);
    std::erase_if(channels_, [&](const auto& entry) { return entry.second.user == user; });
    return requested;
}

void ChannelTable::RemoveReceiver(const IChannelCallback* receiver) {
    std::erase_if(channels_, [&](const auto& entry) { return entry.second.receiver == receiver; });
}

IChannelCallback* ChannelTable::Find(uint32_t channel) const {
    const auto found = channels_.find(channel);
    return found == channels_.end() ? nullptr : found->second.receiver;
}
