#pragma once

#include "api/client/Outbox.h"

struct LXPracticePauseCommand_input {
    QString sheetID;
    int type = 0;

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetID);
        field(NAMED(type));
    }
};

using LXPracticePauseCommand_output = LXBaseCommand_output;

/// Stops and restarts the clock of a sheet. The service lists a sheet that it has made for the
/// student only once it has heard of a stop, so that must reach it.
class LXPracticePauseCommand
    : public LXCommand<LXPracticePauseCommand_input, LXPracticePauseCommand_output> {
public:
    LXPracticePauseCommand() : LXCommand("/zode/action/control") {}
    void pauseCurrentPractice(int kind, const QString& sheetID, Completion complete) {
        input = {sheetID};
        path = kind == 1 ? pausePath : "/zode/action/continue";
        if (kind == 1) Outbox::ofStudent().post(sheetID, *this, std::move(complete));
        else startPostWithComplete(std::move(complete));
    }
    /// What the service will hear if the program is killed while the sheet is answered there.
    void pauseAfter(const platform::Life& screen, const QString& sheetID) {
        input = {sheetID};
        path = pausePath;
        Outbox::ofStudent().keep(sheetID, *this, screen);
    }

private:
    static constexpr auto pausePath = "/zode/action/pause";
};
