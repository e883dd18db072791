#pragma once

#include "api/client/LXBaseCommand.h"

struct LXSendCodeCommand_input {
    QString phone;
    QString type; // "0" to register or bind a phone, "1" to reset the password

    static void fields(auto& m, auto&& field) { field(NAMED(phone, type)); }
};

using LXSendCodeCommand_output = LXBaseCommand_output;

class LXSendCodeCommand : public LXCommand<LXSendCodeCommand_input, LXSendCodeCommand_output> {
public:
    LXSendCodeCommand() : LXCommand("/user/check/sendcode") {}
    void requestWithPhone(const QString& phone, const QString& type, Completion complete) {
        input = {phone, type};
        startPostWithComplete(std::move(complete));
    }
};
