#pragma once

#include <QList>
#include <QMap>
#include <QString>

#include "api/client/Mapper.h"

/// A recorded lesson that was played for a while.
struct LXPlayRecord {
    QString nid;       // the lesson
    QString nextid;    // the one after it; "0" or empty when there is none
    int state = 0;     // 1: it counts as watched to its end
    int time = 0;      // seconds watched
    QString starttime; // Unix seconds

    static void fields(auto& m, auto&& field) { field(NAMED(nid, nextid, state, time, starttime)); }
    bool operator==(const LXPlayRecord&) const = default;
};

/// By the id of their subject, "0" for lessons without one.
using LXPlayRecords = QMap<QString, QList<LXPlayRecord>>;

/// What a student has watched in any player and the service doesn't know yet. It waits for them
/// while somebody else is signed in, and is lost when the process ends: a record doesn't say whose
/// it is, so the service counts it for whoever sends it.
class LXPlayerStatic {
public:
    static LXPlayerStatic& sharedPlayerStatic(); // of the student who is signed in
    static LXPlayerStatic& of(const QString& uid);

    LXPlayRecords playerStaticDic;
    bool isOnItsWay = false; // an upload: what it holds must not go twice
    /// Removes exactly these: others may have come while they were on their way.
    void remove(const LXPlayRecords& reported);
};
