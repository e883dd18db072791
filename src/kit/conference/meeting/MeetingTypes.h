#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kit/conference/messages/Records.h"

/// A data centre that the launch data names.
struct IdcEntry {
    std::string id{};
    std::string name{};
    uint32_t type = 0; // the network lines that it serves
    std::string url{}; // what is fetched to see how fast it answers
};

struct MeetingLaunchInfo {
    std::string confId{};
    std::string confName{};
    std::string confPassword{};
    uint32_t serviceType = 0;
    uint64_t siteId = 0;
    UserId userId{};
    std::string mainIdc{};
    std::string albAddress{};
    std::string albAddress2{};
    std::vector<IdcEntry> idcs{};
};

/// A resource of the room or of a session, with its owner as the layers above the meeting know it.
struct MeetingResource {
    uint16_t type = 255;
    std::string description{};
    UserId owner{};
    uint32_t value = 0xFFFFFFFF; // this value means that the text holds instead
    std::string text{};

    bool operator==(const MeetingResource&) const = default;
};

struct MeetingResourceUpdate {
    UpdateAction action{};
    MeetingResource resource{};

    bool operator==(const MeetingResourceUpdate&) const = default;
};

/// A token as it is asked for and reported.
struct MeetingToken {
    std::string name{};
    std::string description{};
    bool set = true; // otherwise it is removed
};

/// What was done to a user, and by whom.
template <class Id>
struct UserChange {
    Id user{};
    Id by{};
};

inline constexpr uint16_t ST_MAX_SESS_TYPE = 21;

/// Data with a higher destination is for one user alone.
inline constexpr uint32_t MAX_CHANNEL_ID = 1022;

// What joins end with, and why a user is out. The server has further numbers of its own.
inline constexpr int CONF_RESULT_CANT_CONNECT = 7;
inline constexpr int CONF_RESULT_CONNECTION_LOST = 8;
inline constexpr int CONF_RESULT_ALSO_OK = 9;
/// Added to the result of a registration when the conference now runs on another server.
inline constexpr int CONF_RESULT_FAILOVER = 0x1000;

constexpr bool isJoinSuccess(int result) {
    const int code = result & ~CONF_RESULT_FAILOVER;
    return code == 0 || code == CONF_RESULT_ALSO_OK;
}

inline constexpr uint32_t RECORD_STOPPED = 2;

// Options that can be read.
inline constexpr uint32_t CONF_OPT_SEND_BW = 3; // uint32_t: bits a second
inline constexpr uint32_t CONF_OPT_RECV_BW = 4; // uint32_t: bits a second
inline constexpr uint32_t CONF_OPT_SETTING = 5; // std::string
