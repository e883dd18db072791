#pragma once

#include "api/client/LXBaseCommand.h"

struct LXBindPhoneCommand_input {
    QString phone;
    QString code;
    int type = 0; // 0 binds the phone, 1 confirms it to reset the password

    static void fields(auto& m, auto&& field) { field(NAMED(phone, code, type)); }
};

using LXBindPhoneCommand_output = LXBaseCommand_output;

/// With type 1, `res` holds "yaozi" as for LXIsCodeCommand.
class LXBindPhoneCommand : public LXCommand<LXBindPhoneCommand_input, LXBindPhoneCommand_output> {
public:
    LXBindPhoneCommand() : LXCommand("/user/account/phone") { isInTurn = true; }
    void startPostBindPhoneWith(const QString& phone, const QString& code, int type,
                                Completion complete) {
        input = {phone, code, type};
        startPostWithComplete(std::move(complete));
    }
};
