#pragma once

#include "api/client/LXBaseCommand.h"

struct LXOrderAddCommand_input {
    QString gids{}; // the goods, separated by commas
    QString aids{}; // or the joint offer
    QString phone{};
    QString qq{};
    QString realname{};
    QString address{};
    QString ordersn{};
    QString coupon{}; // its id, or ""

    static void fields(auto& m, auto&& field) {
        field(NAMED(gids, aids, phone, qq, realname, address, ordersn, coupon));
    }
};

using LXOrderAddCommand_output = LXBaseCommand_output;

/// Orders goods. `state` above 0: `res` holds the "id" and the "ordersn" of an order to be paid;
/// -1: there is nothing to pay.
class LXOrderAddCommand : public LXCommand<LXOrderAddCommand_input, LXOrderAddCommand_output> {
public:
    LXOrderAddCommand() : LXCommand("/shop/order/add") {}
    void startAddOrderWith(const LXOrderAddCommand_input& fields, Completion complete) {
        input = fields;
        startPostWithComplete(std::move(complete));
    }
};
