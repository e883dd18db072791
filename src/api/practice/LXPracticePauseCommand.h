#pragma once

#include "api/client/LXBaseCommand.h"

struct LXPracticePauseCommand_input {
    QString sheetID;
    int type = 0;

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetID);
        field(NAMED(type));
    }
};

using LXPracticePauseCommand_output = LXBaseCommand_output;

/// Stops and restarts the clock of a sheet.
class LXPracticePauseCommand
    : public LXCommand<LXPracticePauseCommand_input, LXPracticePauseCommand_output> {
public:
    LXPracticePauseCommand() : LXCommand("/zode/action/control") {}
    void pauseCurrentPractice(int kind, const QString& sheetID, Completion complete) {
        path = kind == 1 ? "/zode/action/pause" : "/zode/action/continue";
        input = {sheetID};
        startPostWithComplete(std::move(complete));
    }
};
