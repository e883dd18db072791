/*
 * Works out what a coupon shows as its worth, whether a cart qualifies for it and how much it
 * takes off.
 */
#include "api/shop/LXCouponData.h"

#include <algorithm>

#include "platform/core/Text.h"

QString LXCouponData::worth() const {
    const auto& value = type == "2" ? discount : cut_price;
    if (platform::isBlank(value)) return {};
    if (type != "2") return value + "元";
    const double share = Money::isAmount(discount) ? discount.trimmed().toDouble() : 0;
    // Covers a `discount` that is no amount as well, since its share is 0: the text is then shown
    // as it came.
    if (share <= 0 || share >= 1) return discount + "折";
    // "0.15" gives (1 - 0.15) * 10, shown as "8.5折".
    return platform::format("%g折", (1 - share) * 10); // what is left to pay, in tenths
}

bool LXCouponData::isUsable(const QList<LXShopCartData>& goods) const {
    auto fitting = goods;
    fitting.removeIf([this](const auto& item) { return item.good_template != tid; });
    return Money(full_price) <= totalOf(fitting);
}

Money LXCouponData::amountOff(const QList<LXShopCartData>& goods) const {
    const Money most(cut_price);
    if (type == "1") return most;
    // With `discount` "0.1" and `cut_price` "20", a total of 300 gives 20, not 30.
    return type == "2" ? std::min(totalOf(goods).times(discount), most) : Money();
}
