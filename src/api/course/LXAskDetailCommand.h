#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/course/LXCourseCommentData.h"

struct LXAskDetailInfoData {
    QString id;
    QString uid;
    QString uname;
    QString title;
    QString content;
    QString onpic; // address of a picture
    QString subname;
    QString ctime;

    static void fields(auto&& field) {
        field("id", &LXAskDetailInfoData::id);
        field("uid", &LXAskDetailInfoData::uid);
        field("uname", &LXAskDetailInfoData::uname);
        field("title", &LXAskDetailInfoData::title);
        field("content", &LXAskDetailInfoData::content);
        field("onpic", &LXAskDetailInfoData::onpic);
        field("subname", &LXAskDetailInfoData::subname);
        field("ctime", &LXAskDetailInfoData::ctime);
    }
};

struct LXAskDetailCommand_input {
    QString aid;

    static void fields(auto&& field) { field("id", &LXAskDetailCommand_input::aid); }
};

struct LXAskDetailCommand_output : LXBaseCommand_output {
    LXAskDetailInfoData info;
    QList<LXCourseCommentFatherData> list; // the answers

    static void fields(auto&& field) {
        field("res.info", &LXAskDetailCommand_output::info);
        field("res.list", &LXAskDetailCommand_output::list);
    }
};

/// A question to the teachers with its answers.
class LXAskDetailCommand : public LXCommand<LXAskDetailCommand_input, LXAskDetailCommand_output> {
public:
    LXAskDetailCommand() : LXCommand("/course/ask/get") {}
    void getAskDetailWithAid(const QString& aid, Completion complete) {
        input = {aid};
        startGetWithComplete(std::move(complete));
    }
};
