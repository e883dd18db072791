#pragma once

#include "api/client/LXBaseCommand.h"

struct LXIsCodeCommand_input {
    QString phone;
    QString code;
    QString type; // "1": to reset the password

    static void fields(auto& m, auto&& field) { field(NAMED(phone, code, type)); }
};

using LXIsCodeCommand_output = LXBaseCommand_output;

/// `res` holds "yaozi", the ticket that LXChangePwdCommand needs.
class LXIsCodeCommand : public LXCommand<LXIsCodeCommand_input, LXIsCodeCommand_output> {
public:
    LXIsCodeCommand() : LXCommand("/user/check/iscode") {}
    void requestWithPhone(const QString& phone, const QString& code, const QString& type,
                          Completion complete) {
        input = {phone, code, type};
        startPostWithComplete(std::move(complete));
    }
};
