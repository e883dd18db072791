#pragma once

#include "api/account/AccountFields.h"
#include "api/account/LXUserDataCommand.h"

struct LXRegisterCommand_input {
    DeviceFields device{};
    LinkedAccountFields linked{};
    QString phone{};
    QString uname{};
    QString passwd{};
    QString code{}; // received by text message
    int isbind = 0; // 1: also links the account of the other service

    static void fields(auto& m, auto&& field) {
        DeviceFields::fields(m.device, field);
        LinkedAccountFields::fields(m.linked, field);
        field(NAMED(phone, uname, passwd, code, isbind));
    }
};

using LXRegisterCommand_output = LXSignInCommand_output;

class LXRegisterCommand : public LXCommand<LXRegisterCommand_input, LXRegisterCommand_output> {
public:
    LXRegisterCommand() : LXCommand("/user/register") {}
    void requestWithDictionary(const LXRegisterCommand_input& fields, Completion complete) {
        input = fields;
        UserDataCenter::beginSigningIn();
        startPostWithComplete(std::move(complete));
    }
};
