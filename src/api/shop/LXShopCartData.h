#pragma once

#include <QStringList>

#include "api/client/Mapper.h"
#include "api/shop/Money.h"

/// A goods in the cart, or about to be ordered.
struct LXShopCartData {
    QString good_id;
    QString name;
    QString isbuy;         // "1" when the user has it already
    QString good_template; // its category, for which coupons are valid
    QString price;         // in yuan
    QString oprice;        // before an offer
    int state = 0;         // 1 on sale

    static void fields(auto& m, auto&& field) {
        field("id", m.good_id);
        field(NAMED(name, isbuy, price, oprice, state));
        field("template", m.good_template);
    }

    bool canBeBought() const { return state == 1 && isbuy != "1"; }
};

inline Money totalOf(const QList<LXShopCartData>& goods) {
    Money total;
    for (const auto& item : goods) total += Money(item.price);
    return total;
}

/// The ids of the goods as requests take them, separated by commas.
inline QString idsOf(const QList<LXShopCartData>& goods) {
    QStringList ids;
    for (const auto& item : goods) ids << item.good_id;
    return ids.join(',');
}
