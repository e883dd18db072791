#include "api/client/Mapper.h"
#include "api/shop/LXCouponData.h"
#include "local-service/site/Goods.h"

namespace local {
namespace {

enum OrderState { Paid = 1, Unpaid = 2, Deleted = 4, Closed = 9 };

constexpr int secondsToPay = 24 * 3600;

// The cart, the orders and the coupons stand in the user's own record.

/// Changes the entries of one of these lists that `change` knows; tells whether there were any.
bool changeEntries(QJsonObject& user, const QString& list, auto change) {
    bool found = false;
    auto entries = user[list].toArray();
    for (qsizetype i = 0; i < entries.size(); ++i) {
        auto entry = entries[i].toObject();
        if (!change(entry)) continue;
        entries[i] = entry;
        found = true;
    }
    user[list] = entries;
    return found;
}

void removeFromCart(QJsonObject& user, const QStringList& goods) {
    QJsonArray left;
    for (const auto& id : texts(user["cart"])) {
        if (!goods.contains(id)) left.append(id);
    }
    user["cart"] = left;
}

/// What stands in the way of buying a goods; empty when nothing does.
QString objection(const QJsonObject& user, const QJsonObject& goods) {
    if (goods["state"] != 1) return "课程无法购买或已下架";
    if (boughtGoods(&user).contains(goods["id"].toString())) return "您已购买该课程";
    return {};
}

QJsonObject showCart(const Service& service, const QJsonObject& user) {
    QJsonArray list;
    for (const auto& id : texts(user["cart"])) {
        auto row = goodsRow(service, id);
        row["isbuy"] = QString::number(boughtGoods(&user).contains(id));
        list.append(row);
    }
    return success(
        {}, {{"list", list}, {"h5url", consultation()}, {"courseurl", pageLink("/shop/center")}});
}

/// Goods of the same category are too similar to buy both.
QStringList similarInCart(const Service& service, const QJsonObject& user,
                          const QJsonObject& goods) {
    QStringList similar;
    for (const auto& id : texts(user["cart"])) {
        if (goodsRow(service, id)["template"] == goods["template"]) similar << id;
    }
    return similar;
}

QJsonObject addToCart(const Service& service, QJsonObject& user, const Request& request) {
    for (const auto& id : splitIds(request["gids"])) {
        const auto goods = goodsRow(service, id);
        if (const auto message = objection(user, goods); !message.isEmpty())
            return refusal(message);
        const auto similar = similarInCart(service, user, goods);
        if (similar.contains(id)) return refusal("该课程已在购物车中");
        if (!similar.isEmpty()) {
            QJsonArray conflicts;
            for (const auto& other : similar) {
                auto row = goodsRow(service, other);
                row["cartsID"] = other;
                conflicts.append(row);
            }
            auto answer = refusal("购物车中已有相似课程", -1);
            answer["res"] = QJsonObject{{"list", conflicts}};
            return answer;
        }
        auto cart = user["cart"].toArray();
        cart.prepend(id);
        user["cart"] = cart;
    }
    return success("已加入购物车");
}

QJsonObject replaceInCart(const Service& service, QJsonObject& user, const Request& request) {
    const auto goods = goodsRow(service, request["gid"]);
    if (const auto message = objection(user, goods); !message.isEmpty()) return refusal(message);
    removeFromCart(user, similarInCart(service, user, goods));
    Request add;
    add.fields["gids"] = request["gid"];
    const auto answer = addToCart(service, user, add);
    return answer["state"] == 1 ? success("替换成功") : answer;
}

LXCouponData readCoupon(const QJsonObject& object) {
    LXCouponData coupon;
    fillParameters(coupon, object.toVariantMap());
    return coupon;
}

bool isOver(const QJsonObject& coupon) {
    return coupon["state"] == "2" || coupon["eday"].toDouble() < platform::Clock::unixTime();
}

QJsonObject shownCoupon(const QJsonObject& user, QJsonObject coupon) {
    for (const auto day : {"sday", "eday"}) {
        const auto time = QDateTime::fromSecsSinceEpoch(coupon[day].toInteger());
        coupon[day] = time.toString("yyyy-MM-dd");
    }
    coupon["uid"] = user["uid"];
    coupon["phone"] = user["phone"];
    return coupon;
}

QJsonObject listCoupons(const QJsonObject& user, const Request& request) {
    QJsonArray list;
    for (const auto& entry : objects(user["coupons"])) {
        if (isOver(entry) == (request["over"] == "1")) list.append(shownCoupon(user, entry));
    }
    return success(
        {},
        {{"list", list},
         {"h5url", QJsonObject{{"name", "使用规则"}, {"url", pageLink("/shop/coupon/rules")}}}});
}

QJsonObject redeemCode(const Service& service, QJsonObject& user, const Request& request) {
    for (auto coupon : objects(service.rows("coupons"))) {
        if (coupon.take("code").toString() != request["num"].trimmed().toUpper()) continue;
        auto coupons = user["coupons"].toArray();
        if (!find(coupons, coupon["id"].toString()).isEmpty()) return refusal("该兑换码已被使用");
        coupons.prepend(coupon);
        user["coupons"] = coupons;
        return success("添加成功", shownCoupon(user, coupon));
    }
    return refusal("兑换码不存在或已失效");
}

double secondsLeft(const QJsonObject& order) {
    return order["ctime"].toDouble() + secondsToPay - platform::Clock::unixTime();
}

QString numberOf(const QJsonObject& order) {
    const auto time = QDateTime::fromSecsSinceEpoch(order["ctime"].toInteger());
    return time.toString("yyyyMMddhhmmss") + order["id"].toString();
}

/// Gives each order its number, and closes those that were not paid in time or that hold something
/// which another order has bought meanwhile.
void updateOrders(QJsonObject& user) {
    const auto isBought = [bought = boughtGoods(&user)](const QString& id) {
        return bought.contains(id);
    };
    changeEntries(user, "orders", [&](QJsonObject& order) {
        if (!order.contains("ordersn")) order["ordersn"] = numberOf(order);
        if (order["state"] != Unpaid) return true;
        if (secondsLeft(order) <= 0 || std::ranges::any_of(texts(order["goods"]), isBought))
            order["state"] = Closed;
        return true;
    });
}

QJsonArray goodsOf(const Service& service, const QJsonObject& order) {
    const auto offer = jointOffer(service, order["aids"].toString());
    if (!offer.isEmpty()) return goodsOfOffer(service, offer);
    QJsonArray goods;
    for (const auto& id : texts(order["goods"])) goods.append(goodsRow(service, id));
    return goods;
}

QJsonObject addOrder(const Service& service, QJsonObject& user, const Request& request) {
    const auto offer = jointOffer(service, request["aids"], &user);
    if (!offer.isEmpty() && offer["state"] != OnSale) return refusal("该联报活动已无法购买");
    const auto ordered = offer.isEmpty() ? splitIds(request["gids"]) : texts(offer["goods"]);
    if (ordered.isEmpty()) return refusal("请选择课程");

    QJsonObject order{{"goods", QJsonArray::fromStringList(ordered)}, {"aids", request["aids"]}};
    QList<LXShopCartData> goods;
    for (const auto& entry : goodsOf(service, order)) {
        const auto row = entry.toObject();
        if (const auto message = objection(user, row); !message.isEmpty()) return refusal(message);
        LXShopCartData item;
        fillParameters(item, row.toVariantMap());
        goods << item;
    }
    auto price = totalOf(goods);
    if (const auto id = request["coupon"]; !id.isEmpty()) {
        const auto coupon = find(user["coupons"].toArray(), id);
        if (coupon.isEmpty() || isOver(coupon) || !readCoupon(coupon).isUsable(goods))
            return refusal("优惠券不可用");
        price = price - readCoupon(coupon).amountOff(goods);
        changeEntries(user, "coupons", [&](QJsonObject& entry) {
            if (entry["id"] == id) entry["state"] = "2";
            return entry["id"] == id;
        });
    }

    auto orders = user["orders"].toArray();
    const auto id = QString::number(7100 + orders.size());
    order["id"] = id;
    order["price"] = price.text();
    order["oprice"] = totalOf(goods).text();
    order["state"] = price > Money() ? Unpaid : Paid;
    order["ctime"] = platform::Clock::date().toSecsSinceEpoch();
    order["ordersn"] = numberOf(order);
    for (const auto field : {"realname", "phone", "qq", "address"}) order[field] = request[field];
    orders.prepend(order);
    user["orders"] = orders;
    removeFromCart(user, ordered);

    auto answer = success("订单提交成功", {{"id", id}, {"ordersn", order["ordersn"]}});
    if (price == Money()) answer["state"] = -1;
    return answer;
}

QJsonObject listOrders(const Service& service, const QJsonObject& user, const Request& request) {
    const int wanted = request["state"].toInt();
    QJsonArray list;
    for (auto order : objects(user["orders"])) {
        const auto state = order["state"].toInt();
        if (state == Deleted || (wanted != 0 && wanted != state)) continue;
        order["goods"] = goodsOf(service, order);
        list.append(order);
    }
    return success({}, {{"list", list}, {"h5url", consultation()}});
}

QJsonObject showOrder(const Service& service, const QJsonObject& user, const Request& request) {
    auto order = find(user["orders"].toArray(), request["id"]);
    if (order.isEmpty() || order["state"] == Deleted) return refusal("订单不存在");
    if (order["state"] == Unpaid) order["duration"] = secondsLeft(order);
    return success({}, {{"info", order}, {"list", goodsOf(service, order)}});
}

QJsonObject changeOrder(QJsonObject& user, const Request& request) {
    const int state = request["state"].toInt();
    const bool isChanged = changeEntries(user, "orders", [&](QJsonObject& order) {
        if (order["id"] != request["id"]) return false;
        const bool isAllowed = (state == Closed && order["state"] == Unpaid) ||
                               (state == Deleted && order["state"] == Closed);
        if (isAllowed) order["state"] = state;
        return isAllowed;
    });
    if (!isChanged) return refusal("操作失败，请刷新后重试");
    return success(state == Closed ? "订单已取消" : "订单已删除");
}

QJsonObject preparePayment(const Service& service, QJsonObject& user, const Request& request) {
    const auto order = find(user["orders"].toArray(), request["id"]);
    if (order["state"] != Unpaid) return refusal("订单已支付或已关闭");
    changeEntries(user, "orders", [&](QJsonObject& entry) {
        if (entry["id"] == request["id"]) entry["paytype"] = request["paytype"];
        return true;
    });
    const auto number = order["ordersn"].toString();
    const auto sign = QString::fromLatin1(("signed " + number).toUtf8().toBase64());
    const auto title = goodsOf(service, order)[0].toObject()["name"].toString();
    if (request["paytype"] == "4")
        return success({}, {{"wxpay", QJsonObject{{"appid", "wxlocal"},
                                                  {"mch_id", "1900000109"},
                                                  {"nonce_str", "local" + number},
                                                  {"prepay_id", number},
                                                  {"result_code", "SUCCESS"},
                                                  {"return_code", "SUCCESS"},
                                                  {"return_msg", "OK"},
                                                  {"trade_type", "APP"},
                                                  {"package_value", "Sign=WXPay"},
                                                  {"timestamp", order["ctime"]},
                                                  {"sign", sign}}}});
    return success({}, {{"alipay", QJsonObject{{"service", "mobile.securitypay.pay"},
                                               {"partner", "2088000000000000"},
                                               {"_input_charset", "utf-8"},
                                               {"notify_url", "http://{host}/partner/pay"},
                                               {"out_trade_no", number},
                                               {"subject", title},
                                               {"payment_type", "1"},
                                               {"seller_id", "shop@example.com"},
                                               {"total_fee", order["price"]},
                                               {"body", title},
                                               {"it_b_pay", "30m"},
                                               {"sign", sign},
                                               {"sign_type", "RSA"}}}});
}

/// Whoever was paid names the number of the order somewhere in what he says.
QJsonObject acceptPayment(Service& service, const QString& message, const QString& paytype = {}) {
    for (auto& user : service.users()) {
        const bool isPaid = changeEntries(user, "orders", [&](QJsonObject& order) {
            if (order["state"] != Unpaid || !message.contains(numberOf(order))) return false;
            order["state"] = Paid;
            if (!paytype.isEmpty()) order["paytype"] = paytype;
            return true;
        });
        if (isPaid) return success("支付成功");
    }
    return refusal("没有待支付的订单");
}

/// A receipt whose answer was lost comes again, and is accepted again.
QJsonObject checkReceipt(Service& service, const QJsonObject& user, const Request& request) {
    if (request["optional"].isEmpty()) return refusal("凭证无效");
    for (const auto& order : objects(user["orders"])) {
        if (order["ordersn"] == request["ordersn"] && order["state"] == Paid)
            return success("支付成功");
    }
    return acceptPayment(service, request["ordersn"], "3");
}

} // namespace

QStringList boughtGoods(const QJsonObject* user) {
    QStringList bought;
    if (!user) return bought;
    for (const auto& order : objects((*user)["orders"])) {
        if (order["state"] == Paid) bought += texts(order["goods"]);
    }
    bought.removeDuplicates();
    return bought;
}

void addShop(Service& service) {
    const auto handle = [&service](const QString& path, auto handler) {
        service.handleForUser(path, [&service, handler](QJsonObject& user, const Request& request) {
            updateOrders(user);
            return handler(service, user, request);
        });
    };
    handle("/shop/cart/get",
           [](auto& service, auto& user, auto&) { return showCart(service, user); });
    handle("/shop/cart/add", addToCart);
    handle("/shop/cart/replace", replaceInCart);
    handle("/shop/cart/del", [](auto&, auto& user, auto& request) {
        removeFromCart(user, splitIds(request["gids"]));
        return success("删除成功");
    });
    handle("/shop/coupon/list",
           [](auto&, auto& user, auto& request) { return listCoupons(user, request); });
    handle("/shop/coupon/add", redeemCode);
    handle("/shop/order/add", addOrder);
    handle("/shop/order/list", listOrders);
    handle("/shop/order/get", showOrder);
    handle("/shop/order/addstate",
           [](auto&, auto& user, auto& request) { return changeOrder(user, request); });
    handle("/shop/order/getstate", [](auto&, auto& user, auto& request) {
        const auto order = find(user["orders"].toArray(), request["id"]);
        return order["state"] == Paid ? success("支付成功") : refusal("订单尚未支付");
    });
    handle("/shop/pay/add", preparePayment);
    handle("/shop/pay/applecheck", checkReceipt);
    service.handle("/partner/pay", [&](const Request& r) {
        const bool isPaid = acceptPayment(service, r.fields.values().join(' '))["state"] == 1;
        return QJsonObject{{"code", isPaid ? 0 : -1}};
    });
}

} // namespace local
