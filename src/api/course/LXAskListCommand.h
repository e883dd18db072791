/*
 * Fetches the user's questions page by page, for one subject or for all. The input adds the
 * subject to the paging fields, and the output adds the list of subjects to a page of questions.
 * getAskListWithSid sets the subject and leaves the paging to startPage.
 */
#pragma once

#include "api/client/LXListCommand.h"

struct LXCourseSubjectData {
    QString sid;
    QString name;

    static void fields(auto& m, auto&& field) {
        field("id", m.sid);
        field(NAMED(name));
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

    static void fields(auto& m, auto&& field) {
        field("id", m.askid);
        field(NAMED(title, content, uid, uname, head, sid, subname, snums, replays, state, ctime));
    }
};

struct LXCourseAskListData : ListPage<LXCourseAskData> {
    QList<LXCourseSubjectData> subject; // where the user may ask

    static void fields(auto& m, auto&& field) {
        // This `fields` hides the one of the base, so the page's own fields are mapped only
        // through this call.
        ListPage::fields(m, field);
        field(NAMED(subject));
    }
};

struct LXAskListCommand_input : PageFields<20> {
    QString sid; // "0" for all subjects

    static void fields(auto& m, auto&& field) {
        // Without this call the request would lack the paging fields.
        PageFields::fields(m, field);
        field(NAMED(sid));
    }
};

struct LXAskListCommand_output : LXBaseCommand_output {
    LXCourseAskListData askListData;

    static void fields(auto& m, auto&& field) { field("res", m.askListData); }
};

/// The questions that the user asked.
class LXAskListCommand : public LXListCommand<LXAskListCommand_input, LXAskListCommand_output> {
public:
    LXAskListCommand() : LXListCommand("/course/ask/list") {}
    void getAskListWithSid(const QString& sid, bool refresh, Completion complete) {
        // Only the subject is set here, because assigning a whole new input would also reset the
        // paging fields.
        input.sid = sid;
        startPage(refresh, std::move(complete));
    }
};
