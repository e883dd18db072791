#pragma once

#include "api/client/LXBaseCommand.h"

/// A recorded lesson.
struct LXVideoListItemData {
    QString itemID;
    QString ccid; // its video, as the player takes it; also the name of its download
    QString vid;  // its video in comments, error reports and play states
    QString name;
    int num = 0;
    QString subjectid;
    QString url; // an encoded link of the application; what follows "&url=" are its exam points
    QString img;
    bool isfree = false;
    QString vname;

    QString chapterID; // filled in by the screens
    QString chapterName;
    QString nextid; // the lesson after it in the play list, empty for the last one

    static void fields(auto& m, auto&& field) {
        field("id", m.itemID);
        field(NAMED(ccid, vid, name, num, subjectid, url, img, isfree, vname));
    }
};

/// A chapter.
struct LXVideoListData {
    QString listID;
    QString subjectid;
    QString name;
    QList<LXVideoListItemData> son;
    bool isfree = false;
    QString vid;

    static void fields(auto& m, auto&& field) {
        field("id", m.listID);
        field(NAMED(subjectid, name, isfree, vid));
        field("sub", m.son);
    }
};

struct LXVideoInfoData {
    QString infoID;
    QString name;
    int nums = 0; // lessons
    int state = 0;
    QString tid;
    int timers = 0;
    QString year;

    static void fields(auto& m, auto&& field) {
        field("id", m.infoID);
        field(NAMED(name, nums, state, tid, timers, year));
    }
};

struct LXVideoData {
    LXVideoInfoData info;
    QList<LXVideoListData> list;

    static void fields(auto& m, auto&& field) { field(NAMED(info, list)); }
};

struct LXVideoListCommand_input {
    QString subjectid;

    static void fields(auto& m, auto&& field) { field(NAMED(subjectid)); }
};

struct LXVideoListCommand_output : LXBaseCommand_output {
    std::optional<LXVideoData> videoData;

    static void fields(auto& m, auto&& field) { field("res", m.videoData); }
};

/// The recorded lessons of a series.
class LXVideoListCommand : public LXCommand<LXVideoListCommand_input, LXVideoListCommand_output> {
public:
    LXVideoListCommand() : LXCommand("/course/video/get") {}
    /// A series is the same in every goods.
    void requestWithGoodsID(const QString& /*goodsID*/, const QString& subjectID,
                            Completion complete) {
        input = {subjectID};
        startGetWithComplete(std::move(complete));
    }
};
