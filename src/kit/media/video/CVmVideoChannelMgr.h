#pragma once

#include <array>
#include <map>

#include "kit/media/CVMLnxThreadTaskImpl.h"
#include "kit/media/video/CVmVideoChannel.h"

/// The pictures of the other users, spread over three decode threads. For the main thread.
class CVmVideoChannelMgr final : private CVmAVThreadSink {
public:
    /// A user who has a renderer keeps it.
    void BindRender(uint64_t userId, IRenderer* renderer);
    void UnbindRender(uint64_t userId);
    void VideoData(uint8_t type, uint64_t userId, const CDataPackage& package);
    std::optional<VideoChannelInfo> GetVideoInfo(uint64_t userId) const;

private:
    struct Entry {
        std::shared_ptr<CVmVideoChannel> channel; // a decode thread may hold it a turn longer
        int task;
    };
    static constexpr int taskCount = 3;

    bool OnThreadRun(int taskIndex, CTimeValueWrapper& wait) override;

    std::mutex lock_; // for changes of the map, and for the decode threads to read it
    std::map<uint64_t, Entry> channels_;
    // Each thread starts with its first channel, and ends before the channels do.
    std::array<std::optional<CVMLnxThreadTaskImpl>, taskCount> tasks_;
};
