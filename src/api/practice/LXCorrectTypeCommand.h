/*
 * Fetches the list of error kinds, each an id with its name, by a GET that takes no input from the
 * caller.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXCorrectTypeListData {
    QString cid;
    QString name;

    static void fields(auto& m, auto&& field) {
        // Written out because the key is "id" while the member is `cid`.
        field("id", m.cid);
        field(NAMED(name));
    }
};

struct LXCorrectTypeCommand_output : LXBaseCommand_output {
    QList<LXCorrectTypeListData> list;

    static void fields(auto& m, auto&& field) { field("res.list", m.list); }
};

/// The kinds of errors that can be reported.
class LXCorrectTypeCommand : public LXCommand<LXNoInput, LXCorrectTypeCommand_output> {
public:
    LXCorrectTypeCommand() : LXCommand("/course/debug/gettype") {}
    void getCorrectTypeList(Completion complete) { startGetWithComplete(std::move(complete)); }
};
