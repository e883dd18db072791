/*
 * Registers a push token by POST, together with the device and the user's details. The caller
 * fills in the whole input; nothing is added or checked here.
 */
#pragma once

#include "api/account/AccountFields.h"
#include "api/client/LXBaseCommand.h"

struct LXSubmitTokenCommand_input {
    DeviceFields device{};
    QString uid{};
    QString uname{};
    QString proid{};
    QString cityid{};
    QString schid{};
    QString speid{};
    QString year{};
    QString token{};

    static void fields(auto& m, auto&& field) {
        // Passing on the same `field` puts the device's entries beside "uid" and "token", not
        // under a key of their own.
        DeviceFields::fields(m.device, field);
        field(NAMED(uid, uname, proid, cityid, schid, speid, year, token));
    }
};

using LXSubmitTokenCommand_output = LXBaseCommand_output;

/// Tells the service where to push messages for this user.
class LXSubmitTokenCommand
    : public LXCommand<LXSubmitTokenCommand_input, LXSubmitTokenCommand_output> {
public:
    LXSubmitTokenCommand() : LXCommand("/misc/push/add") {}
    void submitTokeInfo(const LXSubmitTokenCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
