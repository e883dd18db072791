#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/misc/LXAdvObject.h"

struct LXStartupCommand_input {
    QString year; // "0" while the user has none

    static void fields(auto& m, auto&& field) { field(NAMED(year)); }
};

struct LXStartupCommand_output : LXBaseCommand_output {
    QString ip;
    std::optional<LXAdvObject> myAdvObj; // shown at launch
    bool iospay = false; // some shop and payment features are for purchases in the store only

    static void fields(auto& m, auto&& field) {
        field("res.ip", m.ip);
        field("res.ad", m.myAdvObj);
    }
    void mapped() { iospay = res["iospay"].toInt() == 1; }
};

/// The switches of the application. Every screen reads them from the last answer of the one
/// command.
class LXStartupCommand : public LXCommand<LXStartupCommand_input, LXStartupCommand_output> {
public:
    static LXStartupCommand& defaultCommand();
    void requestWithComplete(Completion complete) { startGetWithComplete(std::move(complete)); }

private:
    LXStartupCommand();
};
