#pragma once

#include "kit/conference/messages/Records.h"

// Calling somebody into the room.

struct CVmSvrRoomInviteTeleUser {
    static constexpr uint16_t type = 310;
    NodeId srcId{};
    uint32_t channel = 0;
    UserId userId{};
    std::string userName{};
    std::string phoneNumber{};
};

struct CVmSvrRoomTeleStatusNotify {
    static constexpr uint16_t type = 311;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t status = 0; // 0: calls can be made
};

struct CVmSvrRoomTeleCallFailver {
    static constexpr uint16_t type = 312;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t status = 0;
    std::string phoneNumber{};
    uint32_t callStatus = 0;
};

struct CVmSvrRoomCancelInviteTeleUser {
    static constexpr uint16_t type = 313;
    NodeId srcId{};
    uint32_t channel = 0;
    UserId userId{};
    std::string phoneNumber{};
};
