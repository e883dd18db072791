#pragma once

#include <QList>

#include "api/shop/LXShopCartData.h"

/// Takes something off the price of goods of one category.
struct LXCouponData {
    QString coupon_id;
    QString uid;
    QString phone;
    QString tid;  // the category of goods
    QString type; // "1" takes off `cut_price`, "2" the share `discount` of the total
    QString title;
    QString state; // "2" used
    QString sday;
    QString eday;
    QString full_price; // what the goods of the category must cost together
    QString cut_price;  // for type "2" the most that is taken off
    QString discount;
    QString tname;
    QString info; // rules

    static void fields(auto& m, auto&& field) {
        field("id", m.coupon_id);
        field(NAMED(uid, phone, tid, type, title, state, sday, eday, full_price, cut_price,
                    discount, tname, info));
    }

    QString worth() const; // "50元", or "9折" for a tenth off
    bool isUsable(const QList<LXShopCartData>& goods) const;
    Money amountOff(const QList<LXShopCartData>& goods) const;
};
