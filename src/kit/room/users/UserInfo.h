#pragma once

#include <cstdint>
#include <string>

#include "kit/conference/messages/Ids.h"

enum UserRoleBits : uint32_t {
    ROLE_ORGANIZER = 0x1,
    ROLE_PRESENTER = 0x2,
    ROLE_PANELIST = 0x4,
    ROLE_STAFF = ROLE_ORGANIZER | ROLE_PRESENTER | ROLE_PANELIST,
    ROLE_ATTENDEE = 0x8,
    ROLE_WEB_ATTENDEE = 0x10, // in a browser, which takes its commands as XML
    ROLE_MEDIA = 0x20
};

enum UserStatusBits : uint32_t {
    STATUS_HAS_MIC = 0x1,
    STATUS_HAS_CAMERA = 0x2,
    STATUS_MIC_OPEN = 0x4,
    STATUS_CAMERA_OPEN = 0x8,
    STATUS_MIC_MUTED = 0x10,
    STATUS_CHAT_FORBIDDEN = 0x80,
    STATUS_ROLLCALL_ANSWERED = 0x200,
    STATUS_ROLLCALL_ASKED = 0x400,
    STATUS_ROLLCALL_MISSED = STATUS_ROLLCALL_ANSWERED | STATUS_ROLLCALL_ASKED,
    STATUS_VIDEO_ACTIVE = 0x2000,
    STATUS_HAND_UP = 0x8000
};

/// Where a user is named, this stands for all of them.
inline constexpr UserId EVERYONE{};
/// Media files that are played into the class are seen and heard as this user.
inline constexpr UserId LOD_USER{0x7F00000000000000};

/// One participant.
struct UserInfo {
    UserId id{};
    std::string name;
    uint32_t role = ROLE_ATTENDEE;
    uint64_t privilege = 0;
    uint32_t status = 0;
    uint32_t userType = 0; // the kind of client
    std::string extra;
    uint64_t order = 0;

    bool HasRole(uint32_t bits) const { return role & bits; }
};
