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

    static void fields(auto&& field) {
        field("service", &LXAliPayData::service);
        field("partner", &LXAliPayData::partner);
        field("_input_charset", &LXAliPayData::_input_charset);
        field("notify_url", &LXAliPayData::notify_url);
        field("out_trade_no", &LXAliPayData::out_trade_no);
        field("subject", &LXAliPayData::subject);
        field("payment_type", &LXAliPayData::payment_type);
        field("seller_id", &LXAliPayData::seller_id);
        field("total_fee", &LXAliPayData::total_fee);
        field("body", &LXAliPayData::body);
        field("it_b_pay", &LXAliPayData::it_b_pay);
        field("sign", &LXAliPayData::sign);
        field("sign_type", &LXAliPayData::sign_type);
    }

    /// What the payment kit takes. The signature is over the fields before it, in their order.
    QString orderText() const;
};

/// The same for WeChat Pay.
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

    static void fields(auto&& field) {
        field("appid", &LXWXPayData::appid);
        field("mch_id", &LXWXPayData::mch_id);
        field("nonce_str", &LXWXPayData::nonce_str);
        field("prepay_id", &LXWXPayData::prepay_id);
        field("result_code", &LXWXPayData::result_code);
        field("return_code", &LXWXPayData::return_code);
        field("return_msg", &LXWXPayData::return_msg);
        field("sign", &LXWXPayData::sign);
        field("trade_type", &LXWXPayData::trade_type);
        field("package_value", &LXWXPayData::package_value);
        field("timestamp", &LXWXPayData::timestamp);
    }
};

struct LXOrderPayCommand_input {
    QString order_id;
    QString paytype; // "1" Alipay, "4" WeChat Pay

    static void fields(auto&& field) {
        field("id", &LXOrderPayCommand_input::order_id);
        field("paytype", &LXOrderPayCommand_input::paytype);
    }
};

struct LXOrderPayCommand_output : LXBaseCommand_output {
    std::optional<LXAliPayData> alipayData;
    std::optional<LXWXPayData> wxpayData;

    static void fields(auto&& field) {
        field("res.alipay", &LXOrderPayCommand_output::alipayData);
        field("res.wxpay", &LXOrderPayCommand_output::wxpayData);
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
