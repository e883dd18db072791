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
    int state = 0; // as in the list
    double ctime = 0;
    double duration = 0; // seconds left to pay

    static void fields(auto&& field) {
        field("id", &LXOrderInfoObject::order_id);
        field("ordersn", &LXOrderInfoObject::ordersn);
        field("price", &LXOrderInfoObject::price);
        field("oprice", &LXOrderInfoObject::oprice);
        field("paytype", &LXOrderInfoObject::paytype);
        field("realname", &LXOrderInfoObject::realname);
        field("phone", &LXOrderInfoObject::phone);
        field("qq", &LXOrderInfoObject::qq);
        field("address", &LXOrderInfoObject::address);
        field("state", &LXOrderInfoObject::state);
        field("ctime", &LXOrderInfoObject::ctime);
        field("duration", &LXOrderInfoObject::duration);
    }
};

struct LXOrderDetailSonObject {
    QString good_id;
    QString name;
    QString price;
    QString oprice;
    QString good_template;

    static void fields(auto&& field) {
        field("id", &LXOrderDetailSonObject::good_id);
        field("name", &LXOrderDetailSonObject::name);
        field("price", &LXOrderDetailSonObject::price);
        field("oprice", &LXOrderDetailSonObject::oprice);
        field("template", &LXOrderDetailSonObject::good_template);
    }
};

struct LXOrderDetailObject {
    LXOrderInfoObject info;
    QList<LXOrderDetailSonObject> list;

    static void fields(auto&& field) {
        field("info", &LXOrderDetailObject::info);
        field("list", &LXOrderDetailObject::list);
    }
};

struct LXOrderDetailCommand_input {
    QString order_id;

    static void fields(auto&& field) { field("id", &LXOrderDetailCommand_input::order_id); }
};

struct LXOrderDetailCommand_output : LXBaseCommand_output {
    LXOrderDetailObject orderDetailData;

    static void fields(auto&& field) {
        field("res", &LXOrderDetailCommand_output::orderDetailData);
    }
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
