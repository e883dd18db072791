#pragma once

#include "api/client/LXBaseCommand.h"

/// What the user has done in a subject.
struct LXExerciseCountData {
    QString sid;
    QString rightrate; // "76%"
    QString qtotals;   // questions
    QString dodays;
    QString orightrate; // users who are behind: "64%"

    static void fields(auto& m, auto&& field) {
        field(NAMED(sid, rightrate, qtotals, dodays, orightrate));
    }
};

struct LXExerciseModuleData {
    QString name;
    QString subtitle;
    QString url; // opened through the router
    QString img;

    static void fields(auto& m, auto&& field) { field(NAMED(name, subtitle, url, img)); }
};

/// The practice page of a subject.
struct LXExerciseHomeData {
    QString sid;
    QString name;
    QString color; // "3495E8"
    LXExerciseCountData count;
    QList<LXExerciseModuleData> tmodule; // the large entries on top, without pictures
    QList<LXExerciseModuleData> bmodule; // the others

    static void fields(auto& m, auto&& field) {
        field("id", m.sid);
        field(NAMED(name, color, count, tmodule, bmodule));
    }
};

struct LXExerciseHomeCommand_output : LXBaseCommand_output {
    QList<LXExerciseHomeData> exerciseDataArray; // one for each subject of the user

    static void fields(auto& m, auto&& field) { field("res.list", m.exerciseDataArray); }
};

using LXExerciseHomeCommand_input = LXBaseCommand_input;

class LXExerciseHomeCommand
    : public LXCommand<LXExerciseHomeCommand_input, LXExerciseHomeCommand_output> {
public:
    LXExerciseHomeCommand() : LXCommand("/zode/index") {}
    void getExerciseIndexWith(Completion complete) { startGetWithComplete(std::move(complete)); }
};
