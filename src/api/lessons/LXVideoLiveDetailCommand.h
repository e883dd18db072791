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

    static void fields(auto&& field) {
        field("id", &LXLiveDetailSubSonData::lid);
        field("name", &LXLiveDetailSubSonData::name);
        field("state", &LXLiveDetailSubSonData::state);
        field("starttime", &LXLiveDetailSubSonData::starttime);
        field("endtime", &LXLiveDetailSubSonData::endtime);
        field("timers", &LXLiveDetailSubSonData::timers);
        field("number", &LXLiveDetailSubSonData::number);
        field("studentctoken", &LXLiveDetailSubSonData::studentctoken);
        field("coursenumber", &LXLiveDetailSubSonData::coursenumber);
        field("coursetoken", &LXLiveDetailSubSonData::coursetoken);
        field("advurl", &LXLiveDetailSubSonData::advurl);
        field("start", &LXLiveDetailSubSonData::start);
        field("end", &LXLiveDetailSubSonData::end);
        field("teacherid", &LXLiveDetailSubSonData::teacherid);
        field("url", &LXLiveDetailSubSonData::url);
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

    static void fields(auto&& field) {
        field("id", &LXLiveDetailSublistData::lid);
        field("name", &LXLiveDetailSublistData::name);
        field("sub", &LXLiveDetailSublistData::subSonData);
        field("starttime", &LXLiveDetailSublistData::starttime);
        field("endtime", &LXLiveDetailSublistData::endtime);
        field("teacherid", &LXLiveDetailSublistData::teacherid);
        field("timers", &LXLiveDetailSublistData::timers);
        field("state", &LXLiveDetailSublistData::state);
        field("end", &LXLiveDetailSublistData::end);
        field("url", &LXLiveDetailSublistData::url);
    }
};

struct LXLiveDetailList {
    QList<LXLiveDetailSublistData> sublist;

    static void fields(auto&& field) { field("list", &LXLiveDetailList::sublist); }
};

struct LXVideoLiveDetailCommand_input {
    QString shopid;
    QString lessonid;

    static void fields(auto&& field) {
        field("gid", &LXVideoLiveDetailCommand_input::shopid);
        field("id", &LXVideoLiveDetailCommand_input::lessonid);
    }
};

struct LXVideoLiveDetailCommand_output : LXBaseCommand_output {
    LXLiveDetailList liveList;

    static void fields(auto&& field) { field("res", &LXVideoLiveDetailCommand_output::liveList); }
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
