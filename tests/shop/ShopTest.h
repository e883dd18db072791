#pragma once

#include <gtest/gtest.h>

#include "app/routes/ShopRoutes.h"
#include "support/App.h"

/// 小雨 in the shop. Her cart holds 数学一全程班 (1680), 二十天读懂长难句 (99) and a course that is
/// no longer sold; her newest order, 7013 over 1479, is still to be paid.
class ShopTest : public testing::Test {
protected:
    int sent(const QString& path) { return int(app.service().requests(path).size()); }
    void refuse(const QString& path) {
        app.service().answer(path, R"({"state": 0, "errmsg": "服务繁忙"})");
    }
    /// Doesn't wait for what follows.
    QPointF touch(const QString& text) {
        const auto* view = app.find(text);
        const auto at = view->convertTo(nullptr, view->bounds()).center();
        hands::tap(at);
        return at;
    }
    App& tapTwice(const QString& text) { return app.tap(touch(text)); }
    /// Nothing is heard any more as soon as the order has arrived.
    App& submitUnheard() {
        const int before = sent("/shop/order/add");
        app.service().trouble("/shop/order/add", {.delay = 100, .cutAt = 2});
        touch("提交订单");
        waitFor([&] { return sent("/shop/order/add") > before; });
        app.service().trouble("/shop/order/list", {.refuse = true});
        return app.pass(1s);
    }

    App app{{.signedIn = true}};
};
