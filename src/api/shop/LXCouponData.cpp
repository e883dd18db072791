#include "api/shop/LXCouponData.h"

#include <algorithm>

bool LXCouponData::isUsable(const QList<LXShopCartData>& goods) const {
    auto fitting = goods;
    fitting.removeIf([this](const auto& item) { return item.good_template != tid; });
    return Money(full_price) <= totalOf(fitting);
}

Money LXCouponData::amountOff(const QList<LXShopCartData>& goods) const {
    const Money most(cut_price);
    if (type == "1") return most;
    return type == "2" ? std::min(totalOf(goods).times(discount), most) : Money();
}
