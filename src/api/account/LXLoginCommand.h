#pragma once

#include "api/account/AccountFields.h"
#include "api/account/LXUserDataCommand.h"

struct LXLoginCommand_input {
    DeviceFields device{};
    LinkedAccountFields linked{};
    QString email{}; // the account as typed: name, phone number or address
    QString passwd{};
    int isbind = 0; // 1: also links the account of the other service

    static void fields(auto& m, auto&& field) {
        DeviceFields::fields(m.device, field);
        LinkedAccountFields::fields(m.linked, field);
        field(NAMED(email, passwd, isbind));
    }
};

using LXLoginCommand_output = LXSignInCommand_output;

class LXLoginCommand : public LXCommand<LXLoginCommand_input, LXLoginCommand_output> {
public:
    LXLoginCommand() : LXCommand("/user/login") {}
    void requestWithDictionary(const LXLoginCommand_input& fields, Completion complete) {
        input = fields;
        UserDataCenter::beginSigningIn();
        startPostWithComplete(std::move(complete));
    }
};
