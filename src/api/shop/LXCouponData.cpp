#include "api/shop/LXCouponData.h"

#include <algorithm>
#include <cmath>

#include "platform/core/Text.h"

using platform::doubleValue;

namespace {

/// In hundredths of a yuan: sums of whole numbers are exact.
double cents(const QString& yuan) { return std::round(doubleValue(yuan) * 100); }

} // namespace

bool LXCouponData::isUsable(const QList<LXShopCartData>& goods) const {
    double total = 0;
    for (const auto& item : goods) {
        if (item.good_template == tid) total += cents(item.price);
    }
    return cents(full_price) <= total;
}

double LXCouponData::amountOff(const QList<LXShopCartData>& goods) const {
    const double most = doubleValue(cut_price);
    if (type == "1") return most;
    if (type != "2") return 0;
    double total = 0;
    for (const auto& item : goods) total += cents(item.price);
    return std::min(total / 100 * doubleValue(discount), most);
}
