#pragma once

#include "api/client/LXListCommand.h"

struct LXExerciseData {
    QString exerciseId;
    QString sid;
    QString title;
    QString utotal;    // users who did it
    QString arpercent; // their right answers: "68%"
    QString rpercent;  // the user's own
    int state = 0;     // of the user: 0 not begun, 1 finished, 2 unfinished
    int mkstate = 0;   // of a mock exam: 0 not begun, 1 open, 2 over
    QString year;
    QString timers; // minutes
    QString starttime;

    static void fields(auto&& field) {
        field("id", &LXExerciseData::exerciseId);
        field("sid", &LXExerciseData::sid);
        field("title", &LXExerciseData::title);
        field("utotal", &LXExerciseData::utotal);
        field("arpercent", &LXExerciseData::arpercent);
        field("rpercent", &LXExerciseData::rpercent);
        field("state", &LXExerciseData::state);
        field("mkstate", &LXExerciseData::mkstate);
        field("year", &LXExerciseData::year);
        field("timers", &LXExerciseData::timers);
        field("starttime", &LXExerciseData::starttime);
    }
};

using LXExerciseListData = ListPage<LXExerciseData>;

struct LXExerciseListCommand_input : PageFields<10> {
    QString sid = "";
    QString type; // "1" daily practice, "2" past papers, "3" mock exams

    static void fields(auto&& field) {
        PageFields::fields(field);
        field("sid", &LXExerciseListCommand_input::sid);
        field("type", &LXExerciseListCommand_input::type);
    }
};

struct LXExerciseListCommand_output : LXBaseCommand_output {
    LXExerciseListData list;

    static void fields(auto&& field) { field("res", &LXExerciseListCommand_output::list); }
};

/// The papers of a subject.
class LXExerciseListCommand
    : public LXListCommand<LXExerciseListCommand_input, LXExerciseListCommand_output> {
public:
    LXExerciseListCommand() : LXListCommand("/zode/sheet/list") {}
    void getExerciseListWith(const QString& sid, const QString& ftype, bool refresh,
                             Completion complete) {
        setList(sid, ftype);
        startPage(refresh, std::move(complete));
    }
    /// One row, as it is now. The pages go on from where they are.
    void getExerciseListWithIndex(const QString& sid, const QString& ftype, int index,
                                  Completion complete) {
        LXExerciseListCommand row;
        row.setList(sid, ftype);
        row.input.skip = index;
        row.input.psize = 1;
        row.startGetWithComplete(std::move(complete));
    }

private:
    void setList(const QString& sid, const QString& ftype) {
        input.sid = sid.isNull() ? "" : sid;
        input.type = ftype;
    }
};
