#pragma once

#include "api/client/LXListCommand.h"

struct LXCourseSubjectData {
    QString sid;
    QString name;

    static void fields(auto&& field) {
        field("id", &LXCourseSubjectData::sid);
        field("name", &LXCourseSubjectData::name);
    }
};

/// A question to the teachers.
struct LXCourseAskData {
    QString askid;
    QString title;
    QString content;
    QString uid;
    QString uname;
    QString head;
    QString sid;
    QString subname;
    QString snums;
    QString replays;
    QString state; // "1" solved
    double ctime = 0;

    static void fields(auto&& field) {
        field("id", &LXCourseAskData::askid);
        field("title", &LXCourseAskData::title);
        field("content", &LXCourseAskData::content);
        field("uid", &LXCourseAskData::uid);
        field("uname", &LXCourseAskData::uname);
        field("head", &LXCourseAskData::head);
        field("sid", &LXCourseAskData::sid);
        field("subname", &LXCourseAskData::subname);
        field("snums", &LXCourseAskData::snums);
        field("replays", &LXCourseAskData::replays);
        field("state", &LXCourseAskData::state);
        field("ctime", &LXCourseAskData::ctime);
    }
};

struct LXCourseAskListData : ListPage<LXCourseAskData> {
    QList<LXCourseSubjectData> subject; // where the user may ask

    static void fields(auto&& field) {
        ListPage::fields(field);
        field("subject", &LXCourseAskListData::subject);
    }
};

struct LXAskListCommand_input : PageFields<20> {
    QString sid; // "0" for all subjects

    static void fields(auto&& field) {
        PageFields::fields(field);
        field("sid", &LXAskListCommand_input::sid);
    }
};

struct LXAskListCommand_output : LXBaseCommand_output {
    LXCourseAskListData askListData;

    static void fields(auto&& field) { field("res", &LXAskListCommand_output::askListData); }
};

/// The questions that the user asked.
class LXAskListCommand : public LXListCommand<LXAskListCommand_input, LXAskListCommand_output> {
public:
    LXAskListCommand() : LXListCommand("/course/ask/list") {}
    void getAskListWithSid(const QString& sid, bool refresh, Completion complete) {
        input.sid = sid;
        startPage(refresh, std::move(complete));
    }
};
