/*
 * Changes the state of an order with a POST request; cancelling and deleting share one path, and
 * the number in `state` tells them apart.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXOrderCancelCommand_input {
    int state = 0; // 9 cancels an order that is to be paid, 4 deletes a closed one
    QString order_id;

    static void fields(auto& m, auto&& field) {
        field(NAMED(state));
        field("id", m.order_id);
    }
};

using LXOrderCancelCommand_output = LXBaseCommand_output;

class LXOrderCancelCommand
    : public LXCommand<LXOrderCancelCommand_input, LXOrderCancelCommand_output> {
public:
    LXOrderCancelCommand() : LXCommand("/shop/order/addstate") {}
    void startCancelOrderWith(int state, const QString& oid, Completion complete) {
        // By position: the state first, then the order's id.
        input = {state, oid};
        startPostWithComplete(std::move(complete));
    }
};
