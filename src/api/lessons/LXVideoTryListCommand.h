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

    static void fields(auto& m, auto&& field) {
        field("id", m.tryvideoID);
        field(NAMED(name, subjectid, vid, ccid, vname, url, nextid));
    }
};

struct LXVideoTryListCommand_input {
    QString gid;

    static void fields(auto& m, auto&& field) { field(NAMED(gid)); }
};

struct LXVideoTryListCommand_output : LXBaseCommand_output {
    QList<LXVideoTryData> list;

    static void fields(auto& m, auto&& field) { field("res.list", m.list); }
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
