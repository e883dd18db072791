#pragma once

#include <QList>
#include <QMap>
#include <QString>

/// A recorded lesson that was played for a while.
struct LXPlayRecord {
    QString nid;       // the lesson
    QString nextid;    // the one after it; "0" or empty when there is none
    int state = 0;     // 1: it counts as watched to its end
    int time = 0;      // seconds watched
    QString starttime; // Unix seconds

    static void fields(auto&& field) {
        field("nid", &LXPlayRecord::nid);
        field("nextid", &LXPlayRecord::nextid);
        field("state", &LXPlayRecord::state);
        field("time", &LXPlayRecord::time);
        field("starttime", &LXPlayRecord::starttime);
    }
    bool operator==(const LXPlayRecord&) const = default;
};

/// By the id of their subject, "0" for lessons without one.
using LXPlayRecords = QMap<QString, QList<LXPlayRecord>>;

/// What was watched and not yet reported, of all players. It is lost when the process ends,
/// and when another student signs in.
class LXPlayerStatic {
public:
    static LXPlayerStatic& sharedPlayerStatic();

    LXPlayRecords playerStaticDic;
    /// Removes exactly these: others may have come while they were on their way.
    void remove(const LXPlayRecords& reported);
};
