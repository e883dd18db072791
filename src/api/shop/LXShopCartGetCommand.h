#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/misc/LXH5url.h"
#include "api/shop/LXShopCartData.h"

using LXShopMessageAdminData = LXH5url;

struct LXShopCartGetCommand_output : LXBaseCommand_output {
    QList<LXShopCartData> cartArray;
    LXShopMessageAdminData messageData; // where to ask

    static void fields(auto& m, auto&& field) {
        field("res.list", m.cartArray);
        field("res.h5url", m.messageData);
    }
};

using LXShopCartGetCommand_input = LXBaseCommand_input;

/// The cart. `res` also holds "courseurl", the link that an empty cart offers.
class LXShopCartGetCommand
    : public LXCommand<LXShopCartGetCommand_input, LXShopCartGetCommand_output> {
public:
    LXShopCartGetCommand() : LXCommand("/shop/cart/get") {}
    void getShopCartWith(Completion complete) { startGetWithComplete(std::move(complete)); }
};
