/*
 * Asks the service for the shop orders of one state, a page at a time. Each struct's `fields`
 * pairs its members with their names in the exchange, and nested structs bring their own pairs
 * along. The command only sets the state and leaves paging to its base class.
 */
#pragma once

#include "api/client/LXListCommand.h"
#include "api/misc/LXH5url.h"

using LXOrderH5urlData = LXH5url;

struct LXOrderGoodData {
    QString gid;
    QString name;
    QString price;
    QString oprice;

    static void fields(auto& m, auto&& field) {
        field("id", m.gid);
        field(NAMED(name, price, oprice));
    }
};

struct LXOrderFatherData {
    QString order_id;
    QString ordersn;
    QString price; // to pay
    QString oprice;
    int state = 0; // 1 paid, 2 to be paid, 9 closed
    QList<LXOrderGoodData> goods;

    static void fields(auto& m, auto&& field) {
        field("id", m.order_id);
        field(NAMED(ordersn, price, oprice, state, goods));
    }
};

struct LXOrderListData : ListPage<LXOrderFatherData> {
    LXOrderH5urlData h5url; // where to ask

    static void fields(auto& m, auto&& field) {
        // This `fields` hides the inherited one, so the base's members are mapped only because of
        // this call.
        ListPage::fields(m, field);
        field(NAMED(h5url));
    }
};

struct LXOrderListCommand_input : PageFields<10> {
    int state = 0; // 0 all orders

    static void fields(auto& m, auto&& field) {
        PageFields::fields(m, field);
        field(NAMED(state));
    }
};

struct LXOrderListCommand_output : LXBaseCommand_output {
    LXOrderListData list;

    static void fields(auto& m, auto&& field) { field("res", m.list); }
};

class LXOrderListCommand
    : public LXListCommand<LXOrderListCommand_input, LXOrderListCommand_output> {
public:
    LXOrderListCommand() : LXListCommand("/shop/order/list") {}
    void getOrderListWith(int state, bool refresh, Completion complete) {
        // Set before the page is started, so that the request goes out with the new state.
        input.state = state;
        startPage(refresh, std::move(complete));
    }
};
