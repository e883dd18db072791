#pragma once

#include "api/LXBaseCommand.h"

struct LXPracticePauseCommand_input {
    QString sheetID;
    int type = 0;

    static void fields(auto&& field) {
        field("id", &LXPracticePauseCommand_input::sheetID);
        field("type", &LXPracticePauseCommand_input::type);
    }
};

/// Stops and restarts the clock of a sheet.
class LXPracticePauseCommand : public LXCommand<LXPracticePauseCommand_input> {
public:
    LXPracticePauseCommand() : LXCommand("/zode/action/control") {}
    void pauseCurrentPractice(int kind, const QString& sheetID, Completion complete) {
        path = kind == 1 ? "/zode/action/pause" : "/zode/action/continue";
        input = {sheetID};
        startPostWithComplete(std::move(complete));
    }
};
