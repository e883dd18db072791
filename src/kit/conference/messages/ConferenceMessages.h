#pragma once

#include "kit/conference/messages/Shapes.h"

// Joining and leaving a conference, its rooms and its clock.

struct CVmSvrJoinConfRqst {
    static constexpr uint16_t type = 110;
    static constexpr int failure = RESULT_WRONG_STATE;
    uint8_t clientKind = 1;
    std::string confId{};
    std::string confName{};
    std::string confPassword{};
    uint64_t siteId = 0;
    uint32_t confSeats = 0;
    uint32_t panelistSeats = 0;
    UserId userId{};
    uint32_t ipOwner = 0;
    uint32_t serviceType = 0;
    std::string topServer{}; // both addresses without a scheme
    std::string connectServer{};
    uint32_t startTime = 0; // seconds since 1970
    uint32_t endTime = 0;
    uint32_t confFlags = 0;
    uint32_t version = 100;
    uint16_t joinOption = 1;
    ResourceList confResources{};
    ResourceList roomResources{}; // of the default room, with the failover token last
    std::optional<MeetingUserInfo> user{};

    /// With as much of the name as the server takes.
    void SetUser(MeetingUserInfo me);

    static void fields(auto& m, auto&& io) {
        io(m.clientKind, m.confId, m.confName, m.confPassword, m.siteId, m.confSeats,
           m.panelistSeats, m.userId, as<uint8_t>(m.ipOwner), as<uint8_t>(m.serviceType),
           m.topServer, m.connectServer, m.startTime, m.endTime, m.confFlags, m.version,
           m.joinOption, counted<uint16_t>(m.confResources), counted<uint16_t>(m.roomResources),
           flagged<uint8_t>(m.user));
    }
};

struct CVmSvrJoinConfRspn {
    static constexpr uint16_t type = 111;
    int32_t result = 0;
    NodeId nodeId{};
    uint32_t leaveChannel = 0;
    uint32_t roomControlChannel = 0;
    uint32_t roomId = 0; // of the default room
    uint32_t roomChannel = 0;
    std::vector<std::string> servers{}; // "host:port"
    ResourceList confResources{};
    ResourceList roomResources{};

    static void fields(auto& m, auto&& io) {
        auto confCount = countOf<uint16_t>(m.confResources);
        auto roomCount = countOf<uint16_t>(m.roomResources);
        io(m.result, m.nodeId, m.leaveChannel, m.roomControlChannel, confCount, m.roomId,
           m.roomChannel, roomCount, counted<uint16_t>(m.servers),
           elements(m.confResources, confCount), elements(m.roomResources, roomCount));
    }
};

struct CVmSvrLeaveConfRqst {
    static constexpr uint16_t type = 112;
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId srcId{};
    uint32_t channel = 0; // the leave channel
    int32_t reason = 0;
    bool closeConference = false;
};

struct CVmSvrLeaveConfRspn {
    static constexpr uint16_t type = 113;
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
    int32_t result = 0;
    uint8_t flag = 0;
    NodeId nodeId{}; // who has left
};

struct CVmSvrCreateRoomRqst {
    static constexpr uint16_t type = 114;
    NodeId srcId{};
    uint32_t channel = 0; // the room control channel
    NodeId owner{};
    ResourceList resources{};
};

struct CVmSvrCreateRoomRspn {
    static constexpr uint16_t type = 115;
    NodeId srcId{};
    uint32_t channel = 0;
    int32_t result = 0;
    NodeId owner{};
    uint32_t roomId = 0;
    uint32_t roomChannel = 0;
    ResourceList resources{};
};

struct CVmSvrDestoryRoomRqst {
    static constexpr uint16_t type = 116;
    NodeId srcId{};
    uint32_t channel = 0; // the room control channel
    NodeId nodeId{};
    uint32_t roomId = 0;
    uint32_t value = 0;
};

struct CVmSvrDestoryRoomRspn {
    static constexpr uint16_t type = 117;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId nodeId{}; // who destroyed it
    uint32_t roomId = 0;
    int32_t result = 0;
};

struct CVmSvrConfCloseNotify {
    static constexpr uint16_t type = 118;
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string confId{};
    uint32_t detail = 0;
    int32_t reason = 0;
};

/// The first message on the data transport.
struct CVmSvrBindDataChannRqst {
    static constexpr uint16_t type = 119;
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId nodeId{};
    std::string confId{};
};

struct CVmSvrBindDataChannRspn {
    static constexpr uint16_t type = 120;
    static constexpr int failure = RESULT_WRONG_STATE;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string confId{};
    int32_t result = 0;
};

struct CVmSvrLeaveConfRspnEx : CVmSvrLeaveConfRspn {
    static constexpr uint16_t type = 124;
    uint64_t extra = 0;

    static void fields(auto& m, auto&& io) { io(static_cast<CVmSvrLeaveConfRspn&>(m), m.extra); }
};

struct CVmSvrRealtimeStampSyncCheck {
    static constexpr uint16_t type = 125;
    uint32_t timeStamp = 0; // the conference's time as the client has it
    uint32_t tick = 0;
};

struct CVmSvrRealtimeStampSyncSet {
    static constexpr uint16_t type = 126;
    uint32_t rootTime = 0;
    uint32_t tick = 0; // of the check that this answers
};

struct CVmSvrConfEndTimeChangeNotify {
    static constexpr uint16_t type = 127;
    NodeId srcId{};
    uint32_t channel = 0;
    uint64_t endTime = 0;
};

struct CRoomInfo {
    uint32_t roomId = 0;
    uint32_t roomChannel = 0;
    NodeId owner{};
    ResourceList resources{};
};

struct CVmCreateRoomNotify {
    static constexpr uint16_t type = 130;
    NodeId srcId{};
    uint32_t channel = 0;
    std::vector<CRoomInfo> rooms{};
};

struct CVmUserReconnectNotify {
    static constexpr uint16_t type = 143;
    NodeId srcId{};
    uint32_t channel = 0;
    UserId userId{};
    uint32_t kind = 0;    // 0 to 3
    std::string target{}; // the id of a data centre, or the address of a server
};

// Channels, and what the server grants.

struct CVmSvrMcuJoinChannRqst {
    static constexpr uint16_t type = 20210;
    NodeId userId{};
    uint32_t joinedChannel = 0;
};

struct CVmSvrMcuJoinChannRspn {
    static constexpr uint16_t type = 20211;
    uint32_t joinedChannel = 0;
    uint32_t channel = 0; // the user who asked
    int32_t result = 0;
};

using CVmSvrMcuLeaveChannRqst = RoutedValue<20212>; // channel: the one to leave

struct CVmSvrMcuLeaveChannRspn {
    static constexpr uint16_t type = 20213;
    NodeId srcId{};
    uint32_t channel = 0; // the one that was left
    int32_t result = 0;
};

struct CVmSvrMcuBWReport {
    static constexpr uint16_t type = 20215;
    uint32_t bandwidth = 0;
    uint16_t target = 0; // only 0xFFFF counts
    bool flag = false;
};
