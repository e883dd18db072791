#pragma once

#include "api/client/LXBaseCommand.h"

struct LXChangeUserDataCommand_input {
    QString proid{}; // region: province and city
    QString cityid{};
    QString schids{};   // target schools, separated by commas
    QString speid{};    // target major
    QString preschid{}; // undergraduate school
    QString year{};

    static void fields(auto& m, auto&& field) {
        field(NAMED(proid, cityid, schids, speid, preschid, year));
    }
};

using LXChangeUserDataCommand_output = LXBaseCommand_output;

/// Changes the profile at the service; the caller stores the change when it was accepted.
class LXChangeUserDataCommand
    : public LXCommand<LXChangeUserDataCommand_input, LXChangeUserDataCommand_output> {
public:
    LXChangeUserDataCommand() : LXCommand("/user/info/add") { isInTurn = true; }
    void requestWithUserInfo(const LXChangeUserDataCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
