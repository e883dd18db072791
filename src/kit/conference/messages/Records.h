#pragma once

#include <string>
#include <vector>

#include "kit/base/core/WireMessage.h"
#include "kit/conference/messages/Ids.h"

// The records that messages of several groups carry.

// The types of resource that the conference itself looks at; modules have further ones.
inline constexpr uint16_t RESOURCE_CHANNEL = 0; // the value is its id, the description its name
inline constexpr uint16_t RESOURCE_TOKEN = 4;
inline constexpr uint16_t RESOURCE_ROOT_TIME = 9;
inline constexpr uint16_t RESOURCE_AUDIO_CODEC = 22;

/// Something that a conference, a room or a session holds for all its members.
struct ResourceItem {
    static constexpr uint32_t isText = 0xFFFFFFFF;

    uint16_t type = 255;
    NodeId owner = NO_OWNER;
    std::string description{};
    uint32_t value = isText;
    std::string text{}; // travels only with the value isText

    bool operator==(const ResourceItem&) const = default;

    static void fields(auto& m, auto&& io) {
        io(m.type, m.owner, m.description, m.value);
        if (m.value == isText) io(m.text);
    }
};

using ResourceList = std::vector<ResourceItem>;

struct MeetingUserInfo {
    NodeId nodeId{};
    UserId userId{};
    uint32_t role = 8;
    uint64_t privilege = 0;
    uint32_t status = 0;
    uint32_t reserved1 = 0;
    uint32_t clientType = 0;
    uint64_t keptValue = 0; // the server's: it goes back as it came
    uint64_t reserved2 = 0;
    std::string name{};
    std::string info{};

    bool operator==(const MeetingUserInfo&) const = default;

    static void fields(auto& m, auto&& io) {
        io(m.nodeId, m.userId, as<uint8_t>(m.role), m.privilege, m.status, m.reserved1,
           m.clientType, m.keptValue, m.reserved2, m.name, m.info);
    }
};

enum class UpdateAction : uint8_t {
    Add,
    Remove,
    Modify,
    JoinChannel, // this and the next are asked of a session and never sent
    LeaveChannel,
    RemoveServer, // in a roster: every user of the server on which this one is
};

struct ResourceUpdateItem {
    UpdateAction action{};
    ResourceItem resource{};

    bool operator==(const ResourceUpdateItem&) const = default;
};

struct RosterUpdateItem {
    UpdateAction action{};
    MeetingUserInfo user{};

    bool operator==(const RosterUpdateItem&) const = default;
};

struct CTokenInfo {
    std::string name{};
    std::string description{};
    bool set = false;
    NodeId owner{};

    bool operator==(const CTokenInfo&) const = default;

    static void fields(auto& m, auto&& io) {
        io(m.name, m.description, as<uint32_t>(m.set), m.owner);
    }
};

struct CUserDataInfo {
    std::string key{};
    std::string value{};

    bool operator==(const CUserDataInfo&) const = default;
};

/// The settings of one of the room's queues.
struct SequenceInfo {
    uint32_t param1 = 0;
    uint32_t maxSequenceNum = 0;
    uint32_t maxSequencePerUser = 0;
    uint32_t param2 = 0;
    bool enabled = false;

    bool operator==(const SequenceInfo&) const = default;

    static void fields(auto& m, auto&& io) {
        int32_t enabled = m.enabled;
        io(m.param1, m.maxSequenceNum, m.maxSequencePerUser, m.param2, enabled);
        if (io.IsReading()) m.enabled = enabled > 0;
    }
};

/// An entry of one of the room's queues.
struct SequenceItem {
    NodeId userId{};
    uint32_t itemValue = 0xFFFFFFFF;
    std::string itemKey{}; // the server gives it
    std::string itemData{};
    uint8_t itemType = 0; // 1 doesn't count against the limits

    bool operator==(const SequenceItem&) const = default;
};
