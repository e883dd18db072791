/*
 * Fetches one order by its id with a GET request. The reply's `res` holds two parts side by side,
 * the order itself with its buyer and payment, and the list of goods in it, which are mapped into
 * `info` and `list`.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXOrderInfoObject {
    QString order_id;
    QString ordersn;
    QString price;   // paid or to pay
    QString oprice;  // before the coupon
    QString paytype; // "1" Alipay, "3" in-app purchase, "4" WeChat Pay
    QString realname;
    QString phone;
    QString qq;
    QString address;
    int state = 0; // as in LXOrderFatherData
    double ctime = 0;
    // A remaining time, not a point in time, so it counts from when the reply was made.
    double duration = 0; // seconds left to pay

    static void fields(auto& m, auto&& field) {
        field("id", m.order_id);
        field(NAMED(ordersn, price, oprice, paytype, realname, phone, qq, address, state, ctime,
                    duration));
    }
};

struct LXOrderDetailSonObject {
    QString good_id;
    QString name;
    QString price;
    QString oprice;
    QString good_template;

    static void fields(auto& m, auto&& field) {
        // `id` here is that of the goods, while in LXOrderInfoObject it is that of the order.
        field("id", m.good_id);
        field(NAMED(name, price, oprice));
        // `template` is a C++ keyword, so the member needs another name and a mapping of its own.
        field("template", m.good_template);
    }
};

struct LXOrderDetailObject {
    LXOrderInfoObject info;
    QList<LXOrderDetailSonObject> list;

    static void fields(auto& m, auto&& field) { field(NAMED(info, list)); }
};

struct LXOrderDetailCommand_input {
    QString order_id;

    static void fields(auto& m, auto&& field) { field("id", m.order_id); }
};

struct LXOrderDetailCommand_output : LXBaseCommand_output {
    LXOrderDetailObject orderDetailData;

    static void fields(auto& m, auto&& field) { field("res", m.orderDetailData); }
};

class LXOrderDetailCommand
    : public LXCommand<LXOrderDetailCommand_input, LXOrderDetailCommand_output> {
public:
    LXOrderDetailCommand() : LXCommand("/shop/order/get") {}
    void getOrderDetailWith(const QString& oid, Completion complete) {
        input = {oid};
        startGetWithComplete(std::move(complete));
    }
};
