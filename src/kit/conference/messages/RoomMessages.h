/*
 * Defines the layouts by which users enter and leave a room, change roles, privileges and status,
 * open and close sessions, and handle locks, ejections, recording and tokens. The message structs
 * start with srcId and channel, and the channel often holds the room id in requests. Where a
 * request and its response are laid out alike, one template serves both and the number tells them
 * apart. Elsewhere the response slips additional fields in between, so the fields of a request
 * can't be assumed at the same place in its response.
 */
#pragma once

#include "kit/conference/messages/Shapes.h"

// The room: its roster, its resources and sessions, and what its hosts may do. The users that these
// messages name are node ids.

struct CVmSvrRegisterRoomRqst {
    static constexpr uint16_t type = 210;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t roomId = 0;
    uint32_t registerParam = 0;
    MeetingUserInfo user{};
};

struct CVmSvrRegisterRoomRspn {
    static constexpr uint16_t type = 211;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
    uint32_t roomId = 0;
    // Code that takes every nonzero result for a failure would turn down a registration that went
    // through with 9.
    int32_t result = 0; // 9 is a success too
    ResourceList resources{};
};

struct CVmSvrUnRegisterRoomRqst {
    static constexpr uint16_t type = 212;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t roomId = 0;
    int32_t reason = 0;
};

struct CVmSvrUnRegisterRoomRspn {
    static constexpr uint16_t type = 213;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value1 = 0;
    uint32_t value2 = 0;
    uint32_t value3 = 0;
    uint32_t value4 = 0;
};

struct CVmRosterNotifyRoom {
    static constexpr uint16_t type = 231;
    NodeId srcId{};
    uint32_t channel = 0;
    std::vector<RosterUpdateItem> entries{};

    // The count has 16 bits, so a roster holds at most 65535 entries. If it names 5 and brings 3,
    // the list isn't empty and Recover is called; a roster that yields no entry gets no such
    // leniency. The call has to stay last, since a field read after a list that broke off would
    // start at an uncertain place.
    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, counted<uint16_t>(m.entries));
        // A roster may name more entries than it brings.
        if (io.IsReading() && !m.entries.empty()) io.Recover();
    }
};

/// Asks for the roster.
using CVmSvrRoomRosterApplyRq = RoutedNotice<233>;

struct CVmSvrSetUserRoleRoomRqst {
    static constexpr uint16_t type = 214;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
    uint32_t role = 8;

    // The role has 32 bits in memory but one byte on the wire: the default 8 fits, 256 doesn't.
    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.userId, as<uint8_t>(m.role));
    }
};

struct CVmSvrSetUserRoleRoomRspn {
    static constexpr uint16_t type = 215;
    NodeId srcId{};
    uint32_t channel = 0;
    // Stands before userId and has the same type, so swapping the two compiles without complaint
    // and changes whose role is reported.
    NodeId requesterId{};
    NodeId userId{};
    uint32_t role = 8;

    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.requesterId, m.userId, as<uint8_t>(m.role));
    }
};

// The number is a template parameter, so request 216 and response 217 share one layout and are
// still distinct types. Privileges take 64 bits, where role and status are held in 32.
template <uint16_t Type>
struct UserPrivilege {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
    uint64_t privilege = 0;
};

using CVmSvrSetUserPriRoomRqst = UserPrivilege<216>;
using CVmSvrSetUserPriRoomRspn = UserPrivilege<217>;

template <uint16_t Type>
struct UserStatus {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
    uint32_t status = 0;
};

using CVmUserStatusRoomRqst = UserStatus<218>;
using CVmUserStatusRoomRspn = UserStatus<219>;

struct CVmSvrSetUserSortRoomRqst {
    static constexpr uint16_t type = 234;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
    uint64_t sortValue = 0;
};

// Can't share a template with the request, because the id of the user who set the value comes
// before userId.
struct CVmSvrSetUserSortRoomRspn {
    static constexpr uint16_t type = 235;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId value{}; // who set it
    NodeId userId{};
    uint64_t sortValue = 0;
};

using CVmSvrRoomRoleNotify = RoutedValues<236>;
using CVmUpdateResourceRoomRqst = ResourceUpdates<220>; // channel: the room id
using CVmUpdateResourceRoomRspn = ResourceUpdates<221>;

struct CVmSvrRoomCreateSessRqst {
    static constexpr uint16_t type = 227;
    NodeId srcId{};
    uint32_t channel = 0; // the room id
    uint16_t sessionType = 0;
    ResourceList resources{};
};

// Here value comes before the two server ids, while CSessionInfo has it after them. Copy between
// the two by name, not by position.
struct CVmSvrRoomCreateSessRspn {
    static constexpr uint16_t type = 228;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
    uint32_t svrId = 0;
    uint32_t rootSvrId = 0;
    int32_t result = 0;
    uint16_t sessionType = 0;
    ResourceList resources{};
};

struct CVmSvrRoomDestorySessRqst {
    static constexpr uint16_t type = 229;
    NodeId srcId{};
    uint32_t channel = 0; // the room id
    uint16_t sessionType = 0;
    int32_t reason = 0;
};

// Has one value more than the request, between channel and sessionType.
struct CVmRoomSvrDestorySessRspn {
    static constexpr uint16_t type = 230;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t value = 0;
    uint16_t sessionType = 0;
    int32_t reason = 0;
};

struct CSessionInfo {
    uint32_t svrId = 0;
    uint32_t rootSvrId = 0;
    uint32_t value = 0;
    uint16_t sessionType = 0;
};

// One notice can list several sessions. Its entries have neither a result nor resources, which
// CVmSvrRoomCreateSessRspn does carry.
struct CVmSvrRoomCreateSessNotify {
    static constexpr uint16_t type = 232;
    NodeId srcId{};
    uint32_t channel = 0;
    std::vector<CSessionInfo> sessions{};
};

// Names no wire width for lock, unlike CVmSvrRoomToken_Rspn, which widens its bool to 32 bits.
template <uint16_t Type>
struct RoomLock {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    bool lock = false;
};

using CVmSvrRoomLockRqst = RoomLock<222>; // channel: the room id
using CVmSvrRoomLockRspn = RoomLock<223>;

template <uint16_t Type>
struct EjectUser {
    static constexpr uint16_t type = Type;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
};

/// The server passes the request on, unchanged, to the ejected user, whose id is the channel.
using CVmRoomEjectUserRqst = EjectUser<224>;
using CVmSvrRoomEjectUserRspn = EjectUser<225>;

// Begins like the request 224 and adds two values behind userId; the separate number tells a
// reader that they follow.
struct CVmSvrRoomEjectUser_rqst {
    static constexpr uint16_t type = 238;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId userId{};
    uint32_t value1 = 0;
    uint32_t value2 = 0; // what the caller gave
};

using CVmSvrRoomShutUp_rqst = RoutedValues<239>;
using CVmSvrRoomShutUp_Notify = RoutedValues<240>;
using CVmSvrRoomappData = RoutedAppData<226>; // channel: the destination

/// Carries a message of the family CVmRoomModulePduBase.
using CVmRoomAppDataBase = RoutedData<3010>;

struct CVmSvrRoomPublish_Rqst {
    static constexpr uint16_t type = 250;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t publishType = 2;
    uint32_t publishParam = 0;
};

// Reports who handled the request and an additional value before the type, and doesn't return
// publishParam.
struct CVmSvrRoomPublish_Rspn {
    static constexpr uint16_t type = 251;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId handleUser{};
    uint32_t value = 0;
    uint32_t publishType = 2;
};

struct CVmSvrRoomRecord_Rqst {
    static constexpr uint16_t type = 252;
    NodeId srcId{};
    uint32_t channel = 0;
    uint32_t recordType = 2;
};

// The handling user is put before recordType, which is therefore not at the place it has in the
// request.
struct CVmSvrRoomRecord_Rspn {
    static constexpr uint16_t type = 253;
    NodeId srcId{};
    uint32_t channel = 0;
    NodeId handleUser{};
    uint32_t recordType = 2;
};

struct CVmSvrRoomRecord_Status {
    static constexpr uint16_t type = 260;
    NodeId srcId{};
    uint32_t channel = 0;
    // A status in which nobody sets this reads as stopped.
    uint32_t actionType = 2; // 2: stopped
    std::string url{};
};

using CVmSvrRoomToken_Rqst = TokenRequest<254>;

struct CVmSvrRoomToken_Rspn {
    static constexpr uint16_t type = 255;
    NodeId srcId{};
    uint32_t channel = 0;
    std::string tokenName{};
    std::string desc{};
    bool setOrRemove = false;
    int32_t result = 0;
    NodeId ownerId{};
    uint32_t value = 0;

    // Spelled out because setOrRemove is a bool in memory and 32 bits on the wire. It goes through
    // trueIfOne, whereas the flag of a CTokenInfo goes through as, so the two conversions
    // shouldn't be taken for the same.
    static void fields(auto& m, auto&& io) {
        io(m.srcId, m.channel, m.tokenName, m.desc, trueIfOne<uint32_t>(m.setOrRemove), m.result,
           m.ownerId, m.value);
    }
};

using CVmSvrRoomTokenListNotify = TokenList<256>;
using CVmSvrRoomUserData_Rqst = UserData<257>;
using CVmSvrRoomUserData_Rspn = UserData<258>;
using CVmSvrRoomUserDataListNotify = UserDataList<259>;
