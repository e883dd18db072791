#pragma once

#include "local-service/site/Pages.h"

namespace local {

// What is sold, made of goods.json, items.json and offers.json.

/// A goods as carts, orders and joint offers list it; empty when there is none.
QJsonObject goodsRow(const Service& service, const QString& id);
/// A joint offer with the sum of its prices; empty when there is none.
QJsonObject jointOffer(const Service& service, const QString& id);
/// Each with its share of the offer's price, since an order is the sum of its goods.
QJsonArray goodsOfOffer(const Service& service, const QJsonObject& offer);
/// The ids of the goods that the user has paid for, the latest first.
QStringList boughtGoods(const QJsonObject* user);

} // namespace local
