#pragma once

#include "api/client/LXBaseCommand.h"

struct LXChangePwdCommand_input {
    QString passwd;
    QString yaozi; // the ticket that proves the phone number

    static void fields(auto& m, auto&& field) { field(NAMED(passwd, yaozi)); }
};

using LXChangePwdCommand_output = LXBaseCommand_output;

class LXChangePwdCommand : public LXCommand<LXChangePwdCommand_input, LXChangePwdCommand_output> {
public:
    LXChangePwdCommand() : LXCommand("/user/account/passwd") {}
    void requestWithPasswd(const QString& passwd, const QString& yaozi, Completion complete) {
        input = {passwd, yaozi};
        startPostWithComplete(std::move(complete));
    }
};
