#pragma once

#include <cstdint>

/// Each module has a session of its own.
enum SessionType : uint16_t {
    SESSION_AUDIO = 1,
    SESSION_VIDEO = 2,
    SESSION_DOC = 3,
    SESSION_CHAT = 4,
    SESSION_QA = 5,
    SESSION_VOTE = 6,
    SESSION_AS = 7,
    SESSION_FT = 8,
    SESSION_BROADCAST = 16,
    SESSION_LOD = 20
};
