/*
 * Sends a coupon code with a POST request and maps the reply's `res` straight into one coupon,
 * with no list around it.
 */
#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/shop/LXCouponData.h"

struct LXAddCouponCommand_input {
    QString num;

    static void fields(auto& m, auto&& field) { field(NAMED(num)); }
};

struct LXAddCouponCommand_output : LXBaseCommand_output {
    LXCouponData couponData;

    static void fields(auto& m, auto&& field) { field("res", m.couponData); }
};

/// Adds the coupon of a code that the user typed.
class LXAddCouponCommand : public LXCommand<LXAddCouponCommand_input, LXAddCouponCommand_output> {
public:
    LXAddCouponCommand() : LXCommand("/shop/coupon/add") {}
    void startAddCouponWith(const QString& code, Completion complete) {
        // The code goes out just as it was passed in; nothing is trimmed here.
        input = {code};
        startPostWithComplete(std::move(complete));
    }
};
