#pragma once

#include "api/client/LXBaseCommand.h"

struct LXChangeUserDataCommand_input {
    QString proid; // region: province and city
    QString cityid;
    QString schids;   // target schools, separated by commas
    QString speid;    // target major
    QString preschid; // undergraduate school
    QString year;

    static void fields(auto&& field) {
        field("proid", &LXChangeUserDataCommand_input::proid);
        field("cityid", &LXChangeUserDataCommand_input::cityid);
        field("schids", &LXChangeUserDataCommand_input::schids);
        field("speid", &LXChangeUserDataCommand_input::speid);
        field("preschid", &LXChangeUserDataCommand_input::preschid);
        field("year", &LXChangeUserDataCommand_input::year);
    }
};

using LXChangeUserDataCommand_output = LXBaseCommand_output;

/// Changes the profile at the service; the caller stores the change when it was accepted.
class LXChangeUserDataCommand
    : public LXCommand<LXChangeUserDataCommand_input, LXChangeUserDataCommand_output> {
public:
    LXChangeUserDataCommand() : LXCommand("/user/info/add") {}
    void requestWithUserInfo(const QVariantMap& fields, Completion complete) {
        fillParameters(input, fields);
        startPostWithComplete(std::move(complete));
    }
};
