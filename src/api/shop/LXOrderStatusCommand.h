/*
 * Asks for the state of one order, whose id travels under the name "id"; the answer adds no
 * members of its own to those of the base output.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXOrderStatusCommand_input {
    QString oid;

    static void fields(auto& m, auto&& field) { field("id", m.oid); }
};

using LXOrderStatusCommand_output = LXBaseCommand_output;

/// Asks whether an order is paid: `state` is then 1.
class LXOrderStatusCommand
    : public LXCommand<LXOrderStatusCommand_input, LXOrderStatusCommand_output> {
public:
    LXOrderStatusCommand() : LXCommand("/shop/order/getstate") {}
    void getOrderStateWith(const QString& oid, Completion complete) {
        input = {oid};
        startGetWithComplete(std::move(complete));
    }
};
