#pragma once

#include <QList>
#include <QString>

#include "api/shop/LXShopCartData.h"
#include "app/routes/Screens.h"
#include "platform/core/Notifications.h"
#include "platform/core/Weak.h"

namespace routes {

struct Cart {};

struct OrderForm {
    QList<LXShopCartData> goodsArray;
    bool isjoint = false; // the joint offer `aids` is ordered, not the goods one by one
    QString aids{};
    QString h5url{};                             // of the customer service
    platform::Weak<LXViewController> parentVC{}; // shows the orders after a free enrolment
};

struct Orders {};

struct OrderDetail {
    QString oid;
};

struct Coupons {};

/// Tells which goods are left after some were taken out of the cart.
inline constexpr platform::Notification<QList<LXShopCartData>> cartDeleteNotify{
    "shoppingCartCenterDeleteSubjectNotify"};

/// The service has, or may have, put goods into the cart or taken some out.
inline constexpr auto cartChangedNotify = "CartChangedNotify";

} // namespace routes
