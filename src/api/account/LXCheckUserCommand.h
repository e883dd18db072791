#pragma once

#include "api/client/LXBaseCommand.h"

struct LXCheckUserCommand_input {
    QString email; // or a phone number

    static void fields(auto& m, auto&& field) { field(NAMED(email)); }
};

using LXCheckUserCommand_output = LXBaseCommand_output;

/// State 1: the account exists. State 0: it is free, although the request then counts as failed.
class LXCheckUserCommand : public LXCommand<LXCheckUserCommand_input, LXCheckUserCommand_output> {
public:
    LXCheckUserCommand() : LXCommand("/user/check/user") { mayRepeat = true; }
    void requestWithEmail(const QString& email, Completion complete) {
        input = {email};
        startPostWithComplete(std::move(complete));
    }
};
