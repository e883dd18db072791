#pragma once

#include "api/client/LXBaseCommand.h"

struct LXAppleCheckCommand_input {
    QString optional{}; // the receipt in Base64
    QString ordersn{};
    QString amount{};

    static void fields(auto& m, auto&& field) { field(NAMED(optional, ordersn, amount)); }
};

using LXAppleCheckCommand_output = LXBaseCommand_output;

/// Shows the receipt of an in-app purchase to the service, which accepts it with `state` 1.
class LXAppleCheckCommand
    : public LXCommand<LXAppleCheckCommand_input, LXAppleCheckCommand_output> {
public:
    LXAppleCheckCommand() : LXCommand("/shop/pay/applecheck") {}
    void startAppleCheckWith(const LXAppleCheckCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
