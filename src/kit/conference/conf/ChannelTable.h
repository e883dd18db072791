#pragma once

#include <map>
#include <vector>

#include "kit/conference/messages/CVmPduBase.h"

class IChannelCallback {
public:
    virtual ~IChannelCallback() = default;
    virtual void OnChannelData(const CVmPduBase& pdu) = 0;
};

/// Who gets the messages of which channel, and how far the server knows that.
class ChannelTable {
public:
    /// RESULT_ALREADY_EXISTS: only the receiver has changed, and nothing needs to be requested.
    int Register(NodeId user, uint32_t channel, IChannelCallback* receiver, bool requested);
    void Confirm(uint32_t channel, int result);

    /// Whether the channel is there. It stays until the server has confirmed.
    bool BeginLeaving(uint32_t channel);
    void ConfirmLeaving(uint32_t channel);

    /// Gives those of the removed channels that were requested from the server.
    std::vector<uint32_t> RemoveUser(NodeId user);
    void RemoveReceiver(const IChannelCallback* receiver);
    void Clear() { channels_.clear(); }

    IChannelCallback* Find(uint32_t channel) const;

private:
    struct Channel {
        NodeId user{};
        IChannelCallback* receiver = nullptr;
        bool requested = false;
        bool confirmed = false;
        bool leaving = false;
    };

    std::map<uint32_t, Channel> channels_;
};
