#pragma once

#include "api/account/AccountFields.h"
#include "api/account/LXUserDataCommand.h"

using LXBindUserCommand_input = LinkedAccountFields;
using LXBindUserCommand_output = LXSignInCommand_output;

/// Signs in with an account of another service. State 0: that account is linked to none of ours
/// yet.
class LXBindUserCommand : public LXCommand<LXBindUserCommand_input, LXBindUserCommand_output> {
public:
    LXBindUserCommand() : LXCommand("/user/login/open") {}
    void requestWithDictionary(const LXBindUserCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
