#pragma once

#include "api/client/LXListCommand.h"

struct LXExerciseData {
    QString exerciseId;
    QString sid;
    QString title;
    QString utotal;    // users who did it
    QString arpercent; // right answers of all users: "68%"
    QString rpercent;  // right answers of this user
    int state = 0;     // of the user: 0 not begun, 1 finished, 2 unfinished
    int mkstate = 0;   // of a mock exam: 0 not begun, 1 open, 2 over
    QString year;
    QString timers; // minutes
    QString starttime;

    static void fields(auto& m, auto&& field) {
        field("id", m.exerciseId);
        field(NAMED(sid, title, utotal, arpercent, rpercent, state, mkstate, year, timers,
                    starttime));
    }
};

using LXExerciseListData = ListPage<LXExerciseData>;

struct LXExerciseListCommand_input : PageFields<10> {
    QString sid = "";
    QString type; // "1" daily practice, "2" past papers, "3" mock exams

    static void fields(auto& m, auto&& field) {
        PageFields::fields(m, field);
        field(NAMED(sid, type));
    }
};

struct LXExerciseListCommand_output : LXBaseCommand_output {
    LXExerciseListData list;

    static void fields(auto& m, auto&& field) { field("res", m.list); }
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
