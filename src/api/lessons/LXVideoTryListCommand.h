#pragma once

#include "api/client/LXBaseCommand.h"

/// A lesson that can be watched before buying.
struct LXVideoTryData {
    QString tryvideoID;
    QString name;
    QString subjectid; // its series
    QString vid;
    QString ccid; // the movie at its host
    QString vname;
    QString url;
    QString nextid; // what is played next, set by the list

    static void fields(auto&& field) {
        field("id", &LXVideoTryData::tryvideoID);
        field("name", &LXVideoTryData::name);
        field("subjectid", &LXVideoTryData::subjectid);
        field("vid", &LXVideoTryData::vid);
        field("ccid", &LXVideoTryData::ccid);
        field("vname", &LXVideoTryData::vname);
        field("url", &LXVideoTryData::url);
        field("nextid", &LXVideoTryData::nextid);
    }
};

struct LXVideoTryListCommand_input {
    QString gid;

    static void fields(auto&& field) { field("gid", &LXVideoTryListCommand_input::gid); }
};

struct LXVideoTryListCommand_output : LXBaseCommand_output {
    QList<LXVideoTryData> list;

    static void fields(auto&& field) { field("res.list", &LXVideoTryListCommand_output::list); }
};

class LXVideoTryListCommand
    : public LXCommand<LXVideoTryListCommand_input, LXVideoTryListCommand_output> {
public:
    LXVideoTryListCommand() : LXCommand("/course/video/freelist") {}
    void getTryListWithGoodsID(const QString& goodsID, Completion complete) {
        input = {goodsID};
        startGetWithComplete(std::move(complete));
    }
};
