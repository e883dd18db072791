/*
 * Removes goods from the cart with one request, which carries their ids as a single text that the
 * caller has already joined; the answer is the plain base output.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXShopCartDelCommand_input {
    QString gids; // separated by commas

    static void fields(auto& m, auto&& field) { field(NAMED(gids)); }
};

using LXShopCartDelCommand_output = LXBaseCommand_output;

class LXShopCartDelCommand
    : public LXCommand<LXShopCartDelCommand_input, LXShopCartDelCommand_output> {
public:
    LXShopCartDelCommand() : LXCommand("/shop/cart/del") {}
    void startDelShopWithGids(const QString& gids, Completion complete) {
        input = {gids};
        startPostWithComplete(std::move(complete));
    }
};
