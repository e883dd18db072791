#pragma once

#include "api/client/LXBaseCommand.h"

/// An order as the service prepared and signed it for Alipay.
struct LXAliPayData {
    QString service;
    QString partner;
    QString _input_charset;
    QString notify_url;
    QString out_trade_no;
    QString subject;
    QString payment_type;
    QString seller_id;
    QString total_fee;
    QString body;
    QString it_b_pay;
    QString sign;
    QString sign_type;

    static void fields(auto& m, auto&& field) {
        field(NAMED(service, partner, _input_charset, notify_url, out_trade_no, subject,
                    payment_type, seller_id, total_fee, body, it_b_pay, sign, sign_type));
    }

    /// What the payment kit takes. The signature is over the fields before it, in their order.
    QString orderText() const;
};

/// An order as the service prepared and signed it for WeChat Pay.
struct LXWXPayData {
    QString appid;
    QString mch_id;
    QString nonce_str;
    QString prepay_id;
    QString result_code;
    QString return_code;
    QString return_msg;
    QString sign;
    QString trade_type;
    QString package_value;
    QString timestamp;

    static void fields(auto& m, auto&& field) {
        field(NAMED(appid, mch_id, nonce_str, prepay_id, result_code, return_code, return_msg, sign,
                    trade_type, package_value, timestamp));
    }
};

struct LXOrderPayCommand_input {
    QString order_id;
    QString paytype; // "1" Alipay, "4" WeChat Pay

    static void fields(auto& m, auto&& field) {
        field("id", m.order_id);
        field(NAMED(paytype));
    }
};

struct LXOrderPayCommand_output : LXBaseCommand_output {
    std::optional<LXAliPayData> alipayData;
    std::optional<LXWXPayData> wxpayData;

    static void fields(auto& m, auto&& field) {
        field("res.alipay", m.alipayData);
        field("res.wxpay", m.wxpayData);
    }
};

class LXOrderPayCommand : public LXCommand<LXOrderPayCommand_input, LXOrderPayCommand_output> {
public:
    LXOrderPayCommand() : LXCommand("/shop/pay/add") {}
    void startPayOrderWith(const QString& oid, const QString& type, Completion complete) {
        input = {oid, type};
        startPostWithComplete(std::move(complete));
    }
};
