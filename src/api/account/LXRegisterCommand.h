#pragma once

#include "api/account/AccountFields.h"
#include "api/account/LXUserDataCommand.h"

struct LXRegisterCommand_input : DeviceFields, LinkedAccountFields {
    QString phone;
    QString uname;
    QString passwd;
    QString code;   // received by text message
    int isbind = 0; // 1: the new account is for the other account

    static void fields(auto& m, auto&& field) {
        DeviceFields::fields(m, field);
        LinkedAccountFields::fields(m, field);
        field(NAMED(phone, uname, passwd, code, isbind));
    }
};

using LXRegisterCommand_output = LXSignInCommand_output;

class LXRegisterCommand : public LXCommand<LXRegisterCommand_input, LXRegisterCommand_output> {
public:
    LXRegisterCommand() : LXCommand("/user/register") {}
    void requestWithDictionary(const QVariantMap& fields, Completion complete) {
        fillParameters(input, fields);
        startPostWithComplete(std::move(complete));
    }
};
