#pragma once

#include "api/client/LXBaseCommand.h"

struct LXChangeSubjectCommand_input {
    QString ids; // of all chosen subjects, separated by commas

    static void fields(auto& m, auto&& field) { field(NAMED(ids)); }
};

using LXChangeSubjectCommand_output = LXBaseCommand_output;

class LXChangeSubjectCommand
    : public LXCommand<LXChangeSubjectCommand_input, LXChangeSubjectCommand_output> {
public:
    LXChangeSubjectCommand() : LXCommand("/course/subject/add") { isInTurn = true; }
    void startChangeSubjectWith(const QString& ids, Completion complete) {
        input = {ids};
        startPostWithComplete(std::move(complete));
    }
};
