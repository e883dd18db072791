#pragma once

#include "kit/conference/meeting/MeetingTypes.h"

constexpr bool isUserNode(NodeId node) { return toNumber(node) >= 4096; }

/// Turns any id of a user, from the room or one of its sessions, into his id in the room.
constexpr NodeId inRoom(NodeId node) {
    return NodeId{(toNumber(node) & ~0xFFu) | ST_MAX_SESS_TYPE};
}

constexpr NodeId inSession(NodeId node, uint16_t sessionType) {
    return NodeId{toNumber(inRoom(node)) + sessionType};
}

/// The lowest id of the server to which the node is connected.
constexpr NodeId serverOf(NodeId node) { return NodeId{toNumber(node) & 0xFFC00000}; }
