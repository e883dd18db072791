#pragma once

#include <bitset>

#include "kit/conference/messages/CVmPduBase.h"
#include "local-service/live/Connection.h"

namespace local::live {

/// The room, or the session of that type. Both have resources, tokens, data and a channel for all.
using ScopeId = uint16_t;
inline constexpr ScopeId theRoom = 0, audioSession = 1, videoSession = 2, docSession = 3,
                         chatSession = 4, qaSession = 5, voteSession = 6, desktopSession = 7,
                         fileSession = 8, broadcastSession = 16, lodSession = 20, lastSession = 20;

// The low byte of an id names the scope, the rest a member or the server.
inline constexpr uint32_t roomByte = 0x15;
inline constexpr NodeId theServer{0xFFC00000};
inline constexpr NodeId anotherServer{0x7FFF00}; // nobody is told of it
inline constexpr uint32_t beforeMembers = 0x400000;

constexpr NodeId nodeOf(uint32_t id) { return NodeId{id & ~0xFFu}; }
constexpr ScopeId scopeOf(uint32_t id) { return (id & 0xFF) - roomByte; }
constexpr ScopeId scopeOf(NodeId id) { return scopeOf(toNumber(id)); }
constexpr NodeId idIn(ScopeId scope, NodeId node) {
    return NodeId{toNumber(node) + roomByte + scope};
}

/// Somebody in a conference.
struct Member {
    NodeId node{};
    MeetingUserInfo user{};
    bool returned = false;     // after a lost connection
    CTimeValueWrapper told{};  // the time, last. He asks for it again at once,
    CTimeValueWrapper heard{}; // and so has had all that was sent before
    bool invisible = false;
    std::bitset<lastSession + 1> registered{};
    CSmartPointerT<Connection> command{}; // visitors have none
    CSmartPointerT<Connection> data{};

    NodeId id(ScopeId scope) const { return idIn(scope, node); }
    /// On which he alone is reached there.
    uint32_t channel(ScopeId scope) const { return toNumber(id(scope)); }
    bool isStaff() const { return user.role & 7; }
    bool isListed() const { return registered[theRoom] && !invisible; }

    /// Voice travels beside the commands, and over UDP so does video.
    void send(const CDataPackage& package, SendFlags flags) const {
        if (data && (isVoice(flags) || (isVideo(flags) && data->isUdp()))) data->send(package);
        else if (command) command->send(package);
    }
    template <class Message>
    void send(const Message& message) const {
        if (command) command->send<CVmPduBase>(message);
    }
};

} // namespace local::live
