#pragma once

#include "kit/conference/messages/ModuleMessage.h"

// What one participant does to another, or to all, unless it is said in XML.

enum class ControlOp : uint8_t {
    OpenMic = 1,
    CloseMic = 2,
    OpenCamera = 3,
    CloseCamera = 4,
    ForbidChat = 6,
    AllowChat = 7,
    UseClient = 8,
    Eject = 10,
    InviteWebAudio = 13,
    CloseWebAudio = 14,
    MoveToTop = 16,
    ResetOrder = 17,
    AllHandsDown = 19,
    EjectWithReason = 20
};

inline constexpr uint16_t PDU_TYPE_ROOM_AV_CTRL = 0x1001;
inline constexpr uint16_t PDU_TYPE_ROOM_ROLLCALL_RESULT = 0x1002;
inline constexpr uint16_t PDU_TYPE_ROOM_AV_CTRL_2 = 0x1003;
inline constexpr uint16_t PDU_TYPE_ROOM_QUERY_USER_LOG = 0x1004;

template <uint16_t Type, class Id>
struct RoomControlMessage {
    static constexpr uint16_t type = Type;
    ControlOp op{};
    Id target{}; // 0: everyone
    uint32_t reserved = 0;
    std::string text{};
};
using ControlByNode = RoomControlMessage<PDU_TYPE_ROOM_AV_CTRL, NodeId>;
using ControlByUser = RoomControlMessage<PDU_TYPE_ROOM_AV_CTRL_2, UserId>;

/// For the server to keep.
struct RollcallResultMessage {
    static constexpr uint16_t type = PDU_TYPE_ROOM_ROLLCALL_RESULT;
    std::string xml{};

    static void fields(auto& m, auto&& io) { io(counted<uint32_t>(m.xml)); }
};

/// Asks some users to upload their logs.
struct UserLogQuery {
    enum class Whom : uint8_t { Organizers, Presenters, ByName, ById, All, AllToo };

    static constexpr uint16_t type = PDU_TYPE_ROOM_QUERY_USER_LOG;
    Whom whom{};
    std::string text{};

    static void fields(auto& m, auto&& io) { io(m.whom, counted<uint32_t>(m.text)); }
};

using ControlPdu = ModulePdu<ControlByNode, ControlByUser, RollcallResultMessage, UserLogQuery>;
