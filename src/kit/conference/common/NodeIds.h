#pragma once

#include "kit/conference/meeting/MeetingTypes.h"

constexpr bool isUserNode(NodeId node) { return toNumber(node) >= 4096; }

/// The id in the room of the user who has this one, in the room or in any session.
constexpr NodeId inRoom(NodeId node) {
    return NodeId{(toNumber(node) & ~0xFFu) | ST_MAX_SESS_TYPE};
}

constexpr NodeId inSession(NodeId node, uint16_t sessionType) {
    return NodeId{toNumber(inRoom(node)) + sessionType};
}

/// The lowest id of the server to which the node is connected.
constexpr NodeId serverOf(NodeId node) { return NodeId{toNumber(node) & 0xFFC00000}; }
