#pragma once

#include <cstdint>
#include <vector>

#include "kit/conference/messages/Ids.h"

/// Who sends video on which channel, one at most for each user.
class CVideoSourceMgr {
public:
    void AddVideo(UserId user, uint32_t channel); // not subscribed, also when the user was there
    void RemoveVideo(UserId user);
    void Clear() { sources_.clear(); }

    // 0 when there is none.
    UserId GetUserIdByChanId(uint32_t channel) const;
    uint32_t GetChanIdByUserId(UserId user) const;

    void SetSubcribeInfo(UserId user, bool subscribed);
    std::vector<UserId> GetSubscribeVideo() const;

private:
    struct Source {
        UserId user;
        uint32_t channel;
        bool subscribed = false;
    };

    std::vector<Source> sources_;
};
