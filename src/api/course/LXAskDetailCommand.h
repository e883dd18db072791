/*
 * Fetches one question by its id, together with its answers. The id goes out by GET, and the
 * question and the list of answers are mapped side by side into the output, each answer carrying
 * its own replies.
 */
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

    static void fields(auto& m, auto&& field) {
        field(NAMED(id, uid, uname, title, content, onpic, subname, ctime));
    }
};

struct LXAskDetailCommand_input {
    QString aid;

    // The service's key is `id`, though the member is called `aid`.
    static void fields(auto& m, auto&& field) { field("id", m.aid); }
};

struct LXAskDetailCommand_output : LXBaseCommand_output {
    LXAskDetailInfoData info;
    QList<LXCourseCommentFatherData> list; // the answers

    static void fields(auto& m, auto&& field) {
        // The dotted keys reach into `res`, which spares a struct for that level.
        field("res.info", m.info);
        field("res.list", m.list);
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
