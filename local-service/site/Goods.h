#pragma once

#include "local-service/site/Pages.h"

namespace local {

// What is sold, made of goods.json, items.json and offers.json.

enum SaleState { OnSale = 1, Over = 4, NotForSale = 10 };

/// A goods as carts, orders and joint offers list it; empty when there is none.
QJsonObject goodsRow(const Service& service, const QString& id);
/// A joint offer with the sum of its prices; empty when there is none. It isn't for sale to a user
/// who has bought lessons of it already.
QJsonObject jointOffer(const Service& service, const QString& id,
                       const QJsonObject* user = nullptr);
/// Each with its share of the offer's price, since an order is the sum of its goods.
QJsonArray goodsOfOffer(const Service& service, const QJsonObject& offer);
/// The ids of the goods that the user has paid for, the latest first.
QStringList boughtGoods(const QJsonObject* user);
/// The ids of the subjects that a goods teaches.
QStringList subjectsOf(const Service& service, const QString& goods);

} // namespace local
