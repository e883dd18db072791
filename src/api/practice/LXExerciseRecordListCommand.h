/*
 * Fetches, ten rows to a page, the sheets that the user worked on in a subject.
 * getExerciseRecordListWith sets the subject and leaves paging to startPage, and the reply's `res`
 * is mapped into one page of records.
 */
#pragma once

#include "api/client/LXListCommand.h"

/// A sheet that the user worked on.
struct LXExerciseRecordData {
    QString sheetid;
    QString title;
    qint64 subtime = 0;
    QString rnums;        // right answers
    QString wnums;        // wrong answers
    QString qnums;        // questions
    QString recordTypeID; // other than 0: a timed sheet
    QString recordTypeName;
    int state = 0; // 0 unfinished, 1 finished
    QString endtime;

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetid);
        field(NAMED(title, subtime, rnums, wnums, qnums, state, endtime));
        // `typeid` and `typename` are C++ keywords, so no member can bear these names and NAMED
        // can't map them.
        field("typeid", m.recordTypeID);
        field("typename", m.recordTypeName);
    }
};

using LXExerciseRecordListData = ListPage<LXExerciseRecordData>;

struct LXExerciseRecordListCommand_input : PageFields<10> {
    QString sid;

    static void fields(auto& m, auto&& field) {
        // This function hides the one of the base, so the paging fields must be passed on here.
        PageFields::fields(m, field);
        field(NAMED(sid));
    }
};

struct LXExerciseRecordListCommand_output : LXBaseCommand_output {
    LXExerciseRecordListData list;

    static void fields(auto& m, auto&& field) { field("res", m.list); }
};

class LXExerciseRecordListCommand
    : public LXListCommand<LXExerciseRecordListCommand_input, LXExerciseRecordListCommand_output> {
public:
    LXExerciseRecordListCommand() : LXListCommand("/zode/record/list") {}
    void getExerciseRecordListWith(const QString& sid, bool refresh, Completion complete) {
        // Sets one member only: assigning a new input would reset the paging fields too.
        input.sid = sid;
        startPage(refresh, std::move(complete));
    }
};
