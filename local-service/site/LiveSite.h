#pragma once

#include <QString>

namespace local {

// The site of the live classes knows a room of every number. It lets everybody attend whose watch
// password isn't "wrong"; the accounts "teacher" and "assistant", with their names as passwords,
// come in as organizer and panelist.

/// The webcast of a room, which is also its conference at the live server.
inline QString liveClassId(const QString& roomNumber) { return "class-" + roomNumber; }

} // namespace local
