#pragma once

#include "api/client/LXListCommand.h"
#include "api/misc/LXH5url.h"

using LXOrderH5urlData = LXH5url;

struct LXOrderGoodData {
    QString gid;
    QString name;
    QString price;
    QString oprice;

    static void fields(auto&& field) {
        field("id", &LXOrderGoodData::gid);
        field("name", &LXOrderGoodData::name);
        field("price", &LXOrderGoodData::price);
        field("oprice", &LXOrderGoodData::oprice);
    }
};

struct LXOrderFatherData {
    QString order_id;
    QString ordersn;
    QString price; // to pay
    QString oprice;
    int state = 0; // 1 paid, 2 to be paid, 9 closed
    QList<LXOrderGoodData> goods;

    static void fields(auto&& field) {
        field("id", &LXOrderFatherData::order_id);
        field("ordersn", &LXOrderFatherData::ordersn);
        field("price", &LXOrderFatherData::price);
        field("oprice", &LXOrderFatherData::oprice);
        field("state", &LXOrderFatherData::state);
        field("goods", &LXOrderFatherData::goods);
    }
};

struct LXOrderListData : ListPage<LXOrderFatherData> {
    LXOrderH5urlData h5url; // where to ask

    static void fields(auto&& field) {
        ListPage::fields(field);
        field("h5url", &LXOrderListData::h5url);
    }
};

struct LXOrderListCommand_input : PageFields<10> {
    int state = 0; // 0 all orders

    static void fields(auto&& field) {
        PageFields::fields(field);
        field("state", &LXOrderListCommand_input::state);
    }
};

struct LXOrderListCommand_output : LXBaseCommand_output {
    LXOrderListData list;

    static void fields(auto&& field) { field("res", &LXOrderListCommand_output::list); }
};

class LXOrderListCommand
    : public LXListCommand<LXOrderListCommand_input, LXOrderListCommand_output> {
public:
    LXOrderListCommand() : LXListCommand("/shop/order/list") {}
    void getOrderListWith(int state, bool refresh, Completion complete) {
        input.state = state;
        startPage(refresh, std::move(complete));
    }
};
