#include "kit/media/video/CVmVideoChannelMgr.h"

#include <algorithm>

#include "kit/base/core/CLogWrapper.h"

void CVmVideoChannelMgr::BindRender(uint64_t userId, IRenderer* renderer) {
    logInfo("CVmVideoChannelMgr::BindRender(", userId, ") this=", this);
    if (channels_.contains(userId)) return;

    std::array<int, taskCount> load{};
    for (const auto& [id, entry] : channels_) ++load[entry.task];
    const auto task = static_cast<int>(std::ranges::min_element(load) - load.begin());
    if (!tasks_[task]) tasks_[task].emplace(static_cast<CVmAVThreadSink&>(*this), task);

    std::scoped_lock lock(lock_);
    channels_[userId] = {std::make_shared<CVmVideoChannel>(userId, renderer), task};
}

void CVmVideoChannelMgr::UnbindRender(uint64_t userId) {
    logInfo("CVmVideoChannelMgr::UnbindRender(", userId, ") this=", this);
    const auto found = channels_.find(userId);
    if (found == channels_.end())
        return logInfo("CVmVideoChannelMgr::UnbindRender can not find id", userId);

    found->second.channel->Unbind();
    std::scoped_lock lock(lock_);
    channels_.erase(found);
}

void CVmVideoChannelMgr::VideoData(uint8_t type, uint64_t userId, const CDataPackage& package) {
    const auto found = channels_.find(userId);
    if (found == channels_.end())
        return logInfo("CVmVideoChannelMgr::VideoData(", userId, ") can not find channel");
    found->second.channel->PushPacket(type, package);
    tasks_[found->second.task]->Wake();
}

std::optional<VideoChannelInfo> CVmVideoChannelMgr::GetVideoInfo(uint64_t userId) const {
    const auto found = channels_.find(userId);
    if (found == channels_.end()) return {};
    return found->second.channel->GetInfo();
}

bool CVmVideoChannelMgr::OnThreadRun(int taskIndex, CTimeValueWrapper& wait) {
    std::vector<std::shared_ptr<CVmVideoChannel>> own;
    {
        std::scoped_lock lock(lock_);
        for (const auto& [id, entry] : channels_)
            if (entry.task == taskIndex) own.push_back(entry.channel);
    }
    bool more = false;
    for (const auto& channel : own) more |= channel->OnDecode();
    if (!more) wait = CVMLnxThreadTaskImpl::idleWait;
    return true;
}
