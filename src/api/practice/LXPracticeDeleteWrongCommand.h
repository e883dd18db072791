/*
 * Takes a sub-question off the user's wrong questions with a POST request.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXPracticeDeleteWrongCommand_input {
    QString fid; // the sub-question
    QString sid;

    static void fields(auto& m, auto&& field) { field(NAMED(fid, sid)); }
};

using LXPracticeDeleteWrongCommand_output = LXBaseCommand_output;

class LXPracticeDeleteWrongCommand
    : public LXCommand<LXPracticeDeleteWrongCommand_input, LXPracticeDeleteWrongCommand_output> {
public:
    LXPracticeDeleteWrongCommand() : LXCommand("/zode/wrong/del") {}
    void deleteTestID(const QString& testID, const QString& sid, Completion complete) {
        // Filled by position: `testID` becomes `fid`. Both are texts, so swapping them would still
        // compile but send the wrong ids.
        input = {testID, sid};
        startPostWithComplete(std::move(complete));
    }
};
