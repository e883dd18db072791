#pragma once

#include "Service.h"

namespace local {

// What is sold, made of goods.json, items.json and offers.json.

/// Runs the consultation and other pages in the application.
QString pageLink(const QString& path);
QJsonObject consultation();

/// A goods as carts, orders and joint offers list it; empty when there is none.
QJsonObject goodsRow(const Service& service, const QString& id);
/// A joint offer with the sum of its prices; empty when there is none.
QJsonObject jointOffer(const Service& service, const QString& id);
/// The ids of the goods that the user has paid for, the latest first.
QStringList boughtGoods(const QJsonObject* user);

QStringList texts(const QJsonValue& list);

} // namespace local
