/*
 * Fetches the user's coupons, either the expired ones or the others. Both public methods go
 * through request, which differs only in the `over` flag, and the reply's `res` yields the page of
 * coupons together with the link to their rules.
 */
#pragma once

#include "api/client/LXListCommand.h"
#include "api/misc/LXH5url.h"
#include "api/shop/LXCouponData.h"

using LXCouponRuleData = LXH5url;

struct LXCouponListData : ListPage<LXCouponData> {
    LXCouponRuleData ruleData;

    static void fields(auto& m, auto&& field) {
        // The rows and paging data belong to the base; without this call only the rules would be
        // mapped.
        ListPage::fields(m, field);
        field("h5url", m.ruleData);
    }
};

struct LXCouponListCommand_input : PageFields<20> {
    QString over; // "1" expired coupons, "0" the others

    static void fields(auto& m, auto&& field) {
        PageFields::fields(m, field);
        field(NAMED(over));
    }
};

struct LXCouponListCommand_output : LXBaseCommand_output {
    LXCouponListData list;

    static void fields(auto& m, auto&& field) { field("res", m.list); }
};

/// The user's coupons, at most the first 20.
class LXCouponListCommand
    : public LXCommand<LXCouponListCommand_input, LXCouponListCommand_output> {
public:
    LXCouponListCommand() : LXCommand("/shop/coupon/list") {}
    void getMyCouponListWith(Completion complete) { request("0", std::move(complete)); }
    void getMyOveredCouponListWith(Completion complete) { request("1", std::move(complete)); }

private:
    void request(const QString& over, Completion complete) {
        // The paging fields keep their initial values, as nothing here moves them on.
        input.over = over;
        startGetWithComplete(std::move(complete));
    }
};
