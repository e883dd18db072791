#pragma once

#include "api/client/LXBaseCommand.h"

/// A class. Its live room and its replay have numbers and passwords of their own.
struct LXLiveDetailSubSonData {
    QString lid;
    QString name;
    int state = 0; // 0 not begun, 1 on air, 2 over, 3 over with a replay
    QString starttime;
    QString endtime;
    QString timers; // minutes of the replay
    QString number;
    QString studentctoken;
    QString coursenumber;
    QString coursetoken;
    QString advurl; // what its message button opens
    QString start;
    QString end;
    QString teacherid;
    QString url;

    static void fields(auto& m, auto&& field) {
        field("id", m.lid);
        field(NAMED(name, state, starttime, endtime, timers, number, studentctoken, coursenumber,
                    coursetoken, advurl, start, end, teacherid, url));
    }
};

/// A chapter.
struct LXLiveDetailSublistData {
    QString lid;
    QString name;
    QList<LXLiveDetailSubSonData> subSonData;
    QString starttime;
    QString endtime;
    QString teacherid;
    QString timers;
    int state = 0;
    QString end;
    QString url;

    static void fields(auto& m, auto&& field) {
        field("id", m.lid);
        field(NAMED(name, starttime, endtime, teacherid, timers, state, end, url));
        field("sub", m.subSonData);
    }
};

struct LXLiveDetailList {
    QList<LXLiveDetailSublistData> sublist;

    static void fields(auto& m, auto&& field) { field("list", m.sublist); }
};

struct LXVideoLiveDetailCommand_input {
    QString shopid;
    QString lessonid;

    static void fields(auto& m, auto&& field) {
        field("gid", m.shopid);
        field("id", m.lessonid);
    }
};

struct LXVideoLiveDetailCommand_output : LXBaseCommand_output {
    LXLiveDetailList liveList;

    static void fields(auto& m, auto&& field) { field("res", m.liveList); }
};

/// The classes of a live course.
class LXVideoLiveDetailCommand
    : public LXCommand<LXVideoLiveDetailCommand_input, LXVideoLiveDetailCommand_output> {
public:
    LXVideoLiveDetailCommand() : LXCommand("/course/live/get") {}
    void getVideoLiveDetailByshopid(const QString& shopid, const QString& lessonid,
                                    Completion complete) {
        input = {shopid, lessonid};
        startGetWithComplete(std::move(complete));
    }
};
