#pragma once

#include "api/AccountFields.h"
#include "api/LXUserDataCommand.h"

/// Signs in with an account of another service. State 0: that account is linked to none of ours
/// yet.
class LXBindUserCommand : public LXCommand<LinkedAccountFields, LXUserDataCommand_output> {
public:
    LXBindUserCommand() : LXCommand("/user/login/open") {}
    void requestWithDictionary(const QVariantMap& fields, Completion complete) {
        fillParameters(input, fields);
        startPostWithComplete(std::move(complete));
    }
};
