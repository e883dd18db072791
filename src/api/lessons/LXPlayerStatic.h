#pragma once

#include <QString>

#include "api/client/Mapper.h"
#include "platform/core/Weakly.h"

/// A recorded lesson that was played for a while.
struct LXPlayRecord {
    QString nid;       // the lesson
    QString nextid;    // the one after it; "0" or empty when there is none
    int state = 0;     // 1: it counts as watched to its end
    int time = 0;      // seconds watched
    QString starttime; // Unix seconds

    static void fields(auto& m, auto&& field) { field(NAMED(nid, nextid, state, time, starttime)); }
};

/// What a student has watched in any player. A record doesn't say whose it is, and the service
/// counts it for whoever sends it, so it waits in her own outbox.
struct LXPlayerStatic {
    /// Takes the place of the last record about the same watching. It goes out once the player is
    /// gone, also by a sudden end of the program. `subject`: its id, "0" for a lesson without one.
    static void add(const QString& student, const QString& subject, const LXPlayRecord& record,
                    const QString& about, const platform::Life& player = {});
};
