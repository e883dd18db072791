/*
 * Drives the cart, the order form, the orders and the coupons through their screens: a test opens
 * a route, taps and types by visible text, then reads the texts, the toast or the requests that
 * were sent. ShopTest lends it the app and a local service whose answers can be replaced, delayed,
 * refused or cut off; these changes last until recover(), so a test calls it before it goes on
 * with normal answers. Two plain tests cover Money and the worth of a coupon. Much of the rest is
 * about orders: one whose answer was lost must not be sent again, and one that was refused must
 * not be taken for made.
 */
#include <QRegularExpression>

#include "api/client/UserDataCenter.h"
#include "api/shop/LXCouponData.h"
#include "app/routes/CourseRoutes.h"
#include "shop/ShopTest.h"

namespace {

using Ordering = ShopTest;

TEST(Money, CountsWholeCentsAndNeverGoesBelowZero) {
    // Half a cent rounds up. As a double, 0.285 times 100 is slightly below 28.5, so rounding that
    // product would give 0.28 and not 0.29. Blank, negative, non-numeric and huge input all become
    // zero.
    for (const auto& [yuan, text] : {std::pair{"12.5", "12.50"},
                                     {" 99 ", "99.00"},
                                     {"0.285", "0.29"},
                                     {"", "0.00"},
                                     {"-5", "0.00"},
                                     {"nan", "0.00"},
                                     {"1e99", "0.00"}})
        EXPECT_EQ(Money(yuan).text().toStdString(), text) << yuan;
    // A difference below zero is cut to zero, and 0.15 times 0.1 is 0.015, which rounds to 0.02.
    EXPECT_EQ(Money("10") - Money("10.01"), Money());
    EXPECT_EQ(Money("0.15").times("0.1"), Money("0.02"));
}

TEST(Coupon, SaysWhatItGives) {
    // Below 1 the discount is the share taken off: 0.15 leaves 85 percent, shown as 8.5. From 1 on
    // it is already the figure to show. Text that is no number is shown as it is with the suffix,
    // and an empty one gives an empty worth.
    for (const auto& [discount, worth] : {std::pair{"0.1", "9折"},
                                          {"0.15", "8.5折"},
                                          {" .3 ", "7折"},
                                          {"8.5", "8.5折"},
                                          {"1", "1折"},
                                          {"", ""},
                                          {"半价", "半价折"}}) {
        LXCouponData coupon;
        coupon.type = "2";
        coupon.cut_price = "50";
        coupon.discount = discount;
        EXPECT_EQ(coupon.worth().toStdString(), worth);
        // The same coupon as type 1 ignores its discount and gives the amount in cut_price.
        coupon.type = "1";
        EXPECT_EQ(coupon.worth(), "50元");
    }
}

TEST_F(Ordering, TheCartCountsWhatIsPickedAndOnSale) {
    app.open(routes::Cart{});
    EXPECT_TRUE(app.shows("课程无法购买或已下架"));
    // The total is 1680 and 99; the course that is off sale isn't in it.
    EXPECT_TRUE(app.shows("合计：¥1779.00"));
    app.tap(QPointF(25, 100));
    EXPECT_TRUE(app.shows("合计：¥99.00"));
    // One course is still unpicked, so the first tap picks all and the second clears all. With
    // nothing picked, the checkout button must not leave the cart.
    app.tap("全选").tap("全选").tap("去结算(0)");
    EXPECT_EQ(app.screen()->title(), "购物车");
}

TEST_F(Ordering, ACourseThatSheOwnsSaysSoAndStaysInTheCart) {
    app.service().answer("/shop/cart/get", R"({"state": 1, "res": {"list": [
        {"id": "108", "name": "全程班", "price": "9", "state": 1, "isbuy": "1"},
        {"id": "106", "name": "长难句", "price": "99", "state": 1, "isbuy": "0"}]}})");
    EXPECT_TRUE(app.open(routes::Cart{}).shows("您已购买该课程"));
    // The owned course can't be picked for buying, so its 9 yuan never enter the total. In edit
    // mode it can be picked, because it may still be deleted.
    EXPECT_TRUE(app.tap("全选").tap("全选").shows("合计：¥99.00"));
    EXPECT_TRUE(app.tap("编辑").tap("全程班").shows("删除(1)"));
}

TEST_F(Ordering, TellsWhenAnOfferHasEndedSinceTheFormWasOpened) {
    LXShopCartData goods;
    goods.good_id = "106";
    // The form is handed 9 yuan while the service asks 99. Submitting stops with a notice, and the
    // form then shows the service's price.
    goods.price = "9";
    app.open(routes::OrderForm{.goodsArray = {goods}}).type("请输入真实姓名", "林");
    EXPECT_EQ(app.tap("提交订单").toast(), "订单金额有变动，请确认后再支付");
    EXPECT_TRUE(app.shows("¥99.00"));
}

TEST_F(Ordering, ACouponThatIsGoneLeavesTheForm) {
    app.open(routes::Cart{}).tap("去结算(2)").tap("选择优惠券").tap("数学满1000减100");
    app.service().answer("/shop/coupon/list", R"({"state": 1, "res": {"list": []}})");
    // The chosen coupon's name opens the list of coupons again, which is empty by now. Back on the
    // form the choice is dropped, and the total returns from 1679 to 1779.
    app.tap("数学满1000减100").screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("应付：¥1779.00"));
}

// Money of an empty text is zero, so the cart and the form have to tell a missing price apart
// before they show an amount.
TEST_F(Ordering, APriceThatIsNoNumberIsNeverShownAsFree) {
    app.service().answer("/shop/cart/get", R"({"state": 1, "res": {"list": [
        {"id": "108", "name": "全程班", "price": "", "state": 1}]}})");
    EXPECT_TRUE(app.open(routes::Cart{}).shows("合计：待确认"));
    EXPECT_TRUE(app.tap("去结算(1)").shows("价格待确认"));
    EXPECT_TRUE(app.shows("应付：待确认"));
}

TEST_F(Ordering, WhatTheServiceLeavesOutIsNeitherFreeNorLongAgo) {
    // Finds a price sign followed by a 0 or by nothing, unless a minus stands before it, since a
    // discount of nothing is true. The rest are traces of a missing time read as 0: the year 1970,
    // the first of January, an offer that has ended, zero days.
    static const QRegularExpression untrue("(^|[^-])[¥￥](0|$)|1970|01月01日|报名已结束|0天");
    // Puts the given JSON into a successful answer for one path, opens the route and tests each
    // text on the screen against the pattern.
    const auto open = [&](const QString& path, const QString& res, const auto& route) {
        app.service().answer(path, R"({"state": 1, "res": )" + res.toUtf8() + "}");
        for (const auto& text : app.open(route).texts())
            EXPECT_FALSE(text.contains(untrue)) << (res + ": " + text).toStdString();
    };
    open("/shop/order/list", R"({"list": [{"state": 1, "goods": [{}]}]})", routes::Orders{});
    open("/shop/order/get", R"({"info": {"oprice": "9"}, "list": [{}]})", routes::OrderDetail{"1"});
    open("/shop/activity/get", R"({"info": {}, "list": [{}]})", routes::JointOffer{"1"});
    for (const auto* header : {"{}", R"({"isjoint": 1})", R"({"isbuy": 1})"}) {
        open("/shop/goods/get",
             QString(R"({"header": %1, "activitys": {"goodsactivity": [{}],
                         "nohitlbactivity": [{}]}, "body": {}})")
                 .arg(header),
             routes::CourseDetail{"1"});
    }
    // Each of the three types gets a tab entry with nothing but a state, so its missing texts and
    // times have to be left out.
    for (const int kind : {1, 2, 3}) {
        open("/shop/goods/get",
             QString(R"({"header": {"isbuy": 1}, "service": {"info": {"type": %1,
                         "tabs": [{"list": [{"state": 1}]}]}}})")
                 .arg(kind),
             routes::CourseDetail{"1"});
    }
}

TEST_F(Ordering, GoodsLeaveTheCartOnlyWhenTheServiceAgrees) {
    // No list has this size, so -1 at the end of the first half proves that no notice was sent.
    // The notice carries the goods that remain: 2 after one of three is deleted.
    qsizetype left = -1;
    platform::observe(app.screen(), routes::cartDeleteNotify,
                      [&](auto& goods) { left = goods.size(); });
    app.open(routes::Cart{}).tap("编辑").tap("上一年度真题解析班");
    refuse("/shop/cart/del");
    app.tap("删除(1)");
    EXPECT_EQ(app.toast(), "服务繁忙");
    EXPECT_EQ(left, -1);

    app.service().recover();
    // The pick outlives the refusal, so the same button works again without picking anew.
    app.tap("删除(1)");
    EXPECT_EQ(left, 2);
    app.tap("全选").tap("删除(2)");
    EXPECT_EQ(app.service().requests("/shop/cart/del").last()["gids"], "108,106");
    EXPECT_EQ(app.tap("购物车是空的很寂寞").screenName(), "LXWebViewController");
}

TEST_F(Ordering, TheFormKeepsWhatWasTypedAndIsSentOnceWithItsCoupon) {
    app.open(routes::Cart{}).tap("去结算(2)").tap("提交订单");
    EXPECT_EQ(app.toast(), "请填写姓名");
    app.type("请输入真实姓名", "林小雨").tap("选择优惠券");
    // This coupon doesn't fit the goods in the form, so it isn't offered.
    EXPECT_FALSE(app.shows("政治满300减50"));
    app.tap("数学满1000减100");
    EXPECT_TRUE(app.shows("应付：¥1679.00"));

    app.service().trouble("/shop/order/add", {.refuse = true});
    EXPECT_TRUE(app.tap("提交订单").shows("林小雨"));
    app.service().recover();
    // Forgets the refused try, so the count below is about the double tap alone.
    app.service().forgetRequests();
    EXPECT_TRUE(tapTwice("提交订单").pass(1s).shows("¥1679.00"));
    EXPECT_EQ(sent("/shop/order/add"), 1);

    // Leaving the page after the order leads to the cart and not back to the form, which could
    // otherwise be submitted a second time.
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("去结算(0)")) << "the form is gone, and so are its goods";
}

TEST_F(Ordering, ALostAnswerMakesNoSecondOrder) {
    app.open(routes::Cart{}).tap("去结算(2)").type("请输入真实姓名", "林小雨");
    // The service has made the order, but its answer never arrives. The form therefore asks what
    // to do instead of reporting a failure.
    EXPECT_TRUE(submitUnheard().shows("没有收到提交结果"));
    EXPECT_TRUE(app.tap("取消").tap("提交订单").shows("没有收到提交结果"));
    EXPECT_EQ(app.tap("我的订单").screen()->title(), "我的订单");

    app.service().recover();
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("林小雨"));
    // The submit finds the lost order in the list and shows it there. The count of 1 proves that
    // no second order was sent.
    EXPECT_TRUE(app.tap("提交订单").shows("共2件商品，合计：¥1779.00"));
    EXPECT_EQ(sent("/shop/order/add"), 1);
}

TEST_F(Ordering, ANewFormKnowsOfAnOrderThatTheStudentHasNotHeardOf) {
    const auto open = [&](const QString& id) {
        LXShopCartData goods;
        goods.good_id = id;
        app.open(routes::OrderForm{.goodsArray = {goods}}).type("请输入真实姓名", "林");
    };
    open("106");
    // The doubt has to outlive the restart: a new form with the same course leads to the orders
    // instead of ordering again.
    submitUnheard().tap("取消").restart().service().recover();
    open("106");
    EXPECT_EQ(app.tap("提交订单").screen()->title(), "我的订单");

    open("108");
    app.service().trouble("/shop/order/add", {.delay = 100});
    touch("提交订单");
    // Waits for the second order to reach the service, 106 having been the first. Leaving the form
    // earlier would test a request that was never sent.
    waitFor([&] { return sent("/shop/order/add") == 2; });
    app.screen()->popView(); // before the answer
    app.pass(1s);
    open("108");
    EXPECT_EQ(app.tap("提交订单").screen()->title(), "我的订单");
    EXPECT_EQ(sent("/shop/order/add"), 2);

    open("109");
    // A success without an order in it gives no id to pay for, so the form stays.
    app.service().answer("/shop/order/add", R"({"state": 1})");
    EXPECT_EQ(app.tap("提交订单").screen()->title(), "确认订单")
        << "there is nothing to be paid yet";
}

// Makes goods with an id and a price, which is what the form needs to compare amounts with the
// service.
LXShopCartData goodsOf(const QString& id, const QString& price) {
    LXShopCartData goods;
    goods.good_id = id;
    goods.price = price;
    return goods;
}

TEST_F(Ordering, AnOrderThatWasThereBeforeIsNotTheOneWhoseAnswerWasLost) {
    // Each list resembles an order that the service already has. The refused submits never reach
    // it, so the third one has to create a new order and must not mistake the old one for a lost
    // one.
    for (const auto& goods : {QList{goodsOf("106", "99")}, // part of an order
                              QList{goodsOf("105", "1380"), goodsOf("106", "99")}, // still unpaid
                              QList{goodsOf("110", "199")}}) {                     // with a coupon
        app.open(routes::OrderForm{.goodsArray = goods}).type("请输入真实姓名", "林");
        app.service().trouble("/shop/order/add", {.refuse = true});
        EXPECT_EQ(app.tap("提交订单").tap("提交订单").toast(), "网络链接失败");
        app.service().recover();
        EXPECT_TRUE(app.tap("提交订单").pass(1s).shows("确认支付"));
        app.screen()->popView();
        app.pass(1s);
    }
}

TEST_F(Ordering, ALostOrderIsKnownByItsGoodsWhateverTheyCost) {
    const auto open = [&](const QString& price) -> App& {
        auto goods = goodsOf("108", price);
        goods.good_template = "13";
        return app.open(routes::OrderForm{.goodsArray = {goods}}).type("请输入真实姓名", "林");
    };
    // The first form has the price 1980 and a coupon, the second 1680 and none. The lost order is
    // still recognised, because the goods are compared and not the amounts.
    open("1980").tap("选择优惠券").tap("数学满1000减100"); // it costs 1680 by now
    submitUnheard().tap("取消").service().recover();
    EXPECT_EQ(open("1680").tap("提交订单").screen()->title(), "我的订单");
    EXPECT_EQ(sent("/shop/order/add"), 1);
}

TEST_F(Ordering, ATapWithoutANetworkHasOrderedNothing) {
    // An unpaid order with just these goods exists, so a look at the list would suggest success.
    // The failed tap itself has to settle that nothing was ordered.
    const QList sameAsAnUnpaidOrder{goodsOf("105", "1380"), goodsOf("106", "99")};
    app.open(routes::OrderForm{.goodsArray = sameAsAnUnpaidOrder}).type("请输入真实姓名", "林");
    app.service().trouble("", {.refuse = true});
    EXPECT_EQ(app.tap("提交订单").toast(), "网络链接失败");
    app.service().recover();
    EXPECT_TRUE(app.tap("提交订单").pass(1s).shows("确认支付"));
}

TEST_F(Ordering, ARefusalLeavesNoDoubtBehind) {
    app.open(routes::OrderForm{.goodsArray = {goodsOf("106", "99")}});
    app.type("请输入真实姓名", "林");
    // The second refusal brings up the sign-in, which is why the test signs in afterwards.
    for (const auto refusal : {R"({"state": 0, "errmsg": "服务繁忙"})", R"({"state": -100000})"}) {
        app.service().answer("/shop/order/add", refusal);
        app.tap("提交订单");
    }
    app.type("密码", "123456").tap("登录").pass(1s);
    app.service().recover();
    // While the list of orders is refused, the submit stops with that message. Once it answers,
    // the same tap goes on to the payment and not to the orders, as it would after a lost answer.
    refuse("/shop/order/list");
    EXPECT_EQ(app.tap("提交订单").toast(), "服务繁忙");
    app.service().recover();
    EXPECT_TRUE(app.tap("提交订单").pass(1s).shows("确认支付"));
}

TEST_F(Ordering, NobodySeesTheNumberOfAStudentWhoHasSignedOut) {
    EXPECT_TRUE(app.open(routes::OrderForm{}).shows("13800138000"));
    // The form takes the phone number from the signed-in student, so after the session a new form
    // has only its prompt.
    UserDataCenter::endSession();
    EXPECT_TRUE(app.open(routes::OrderForm{}).shows("请输入手机号"));
}

TEST_F(Ordering, AJointOfferIsOrderedByItsIdAndAFreeCourseNeedsNoPayment) {
    // A joint offer has no goods of its own; the id in aids stands in for them.
    app.open(routes::OrderForm{.goodsArray = {}, .isjoint = true, .aids = "612"});
    EXPECT_TRUE(app.type("请输入真实姓名", "林").tap("提交订单").pass(1s).shows("¥1599.00"));

    LXShopCartData free;
    free.good_id = "112";
    app.open(routes::OrderForm{.goodsArray = {free},
                               .parentVC = AppDelegate::shared().studyMainVC.get()});
    app.type("请输入真实姓名", "林").tap("提交订单");
    EXPECT_EQ(app.toast(), "提交报名成功");
    EXPECT_TRUE(app.pass(1s).shows("零基础备考第一课"));
    EXPECT_EQ(app.screen()->navigation()->screens().size(), 2);
}

TEST_F(Ordering, AnOrderIsCancelledAndDeleted) {
    app.open(routes::Orders{}).tap("已付款");
    EXPECT_FALSE(app.shows("去付款"));
    app.tap("全部").tap("英语一全程班").tap("取消订单").tap("确定");
    EXPECT_TRUE(app.shows("已关闭"));
    EXPECT_TRUE(app.tap("删除订单").shows("是否确认删除？"));
    EXPECT_EQ(app.tap("确定").pass(1s).screen()->title(), "我的订单");
    EXPECT_FALSE(app.shows("二十天读懂长难句"));
    EXPECT_TRUE(app.toast().isNull());
}

TEST_F(Ordering, ARefusalIsToldWhereverSheIsAndOnlyToHer) {
    // One request that can be refused: its path, the button that sends it, and the steps that lead
    // to that button.
    struct Begun {
        const char* path;
        const char* button;
        std::function<void()> open;
    };
    const std::array all{
        Begun{"/shop/coupon/add", "添加",
              [this] { app.open(routes::Coupons{}).type("请输入兑换码", "KAOYAN"); }},
        Begun{"/shop/cart/del", "删除(3)",
              [this] { app.open(routes::Cart{}).tap("编辑").tap("全选"); }},
        Begun{"/shop/order/add", "提交订单",
              [this] {
                  app.open(routes::OrderForm{.goodsArray = {goodsOf("106", "99")}})
                      .type("请输入真实姓名", "林");
              }},
        Begun{"/shop/order/addstate", "确定",
              [this] { app.open(routes::OrderDetail{"7013"}).tap("取消订单"); }},
    };
    // Sends the request and leaves the screen before the answer arrives, so the message can't
    // depend on the screen that asked.
    const auto leave = [this](const Begun& begun) -> App& {
        refuse(begun.path);
        begun.open();
        return app.tapAndLeave(begun.button, begun.path);
    };
    for (const auto& begun : all) {
        EXPECT_EQ(leave(begun).settle().toast(), "服务繁忙") << begun.path;
        // Lets the toast vanish; otherwise the next case could pass with the message of this one.
        app.pass(3s);
    }
    leave(all.back());
    UserDataCenter::endSession();
    EXPECT_TRUE(app.settle().toast().isNull());
}

TEST_F(Ordering, WhatIsDoneBehindHerBackIsSeenWhereverSheIs) {
    // Counts the texts that say closed, so a change in the list can be told from one that was
    // there before.
    const auto closed = [this] { return app.texts().count("已关闭"); };
    app.open(routes::Orders{}).tap("英语一全程班");
    EXPECT_EQ(closed(), 0);
    app.tap("取消订单").tapAndLeave("确定", "/shop/order/addstate").settle();
    EXPECT_EQ(closed(), 1);

    // Two coupon pages lie on each other. The upper one is left during the request, and the lower
    // one has to show the new coupon by itself.
    app.open(routes::Coupons{}).open(routes::Coupons{}).type("请输入兑换码", "KAOYAN");
    app.tapAndLeave("添加", "/shop/coupon/add").settle();
    EXPECT_TRUE(app.shows("英语满1000减150"));

    EXPECT_TRUE(app.open(routes::CourseDetail{"110"}).shows("3"));
    app.tap("购物车").tap("编辑").tap("全选").tapAndLeave("删除(3)", "/shop/cart/del").settle();
    EXPECT_FALSE(app.shows("3")) << "the badge of the cart";

    app.open(routes::OrderForm{.goodsArray = {goodsOf("108", "1680")}});
    app.type("请输入真实姓名", "林").tapAndLeave("提交订单", "/shop/order/add").settle();
    EXPECT_EQ(app.toast(), "订单已提交，请到“我的订单”付款");
}

TEST_F(Ordering, ACartInFrontFollowsWhatSheHasBegunElsewhere) {
    const auto leave = [this](const char* button, const char* path) {
        // Counts from here, since the cart has already been loaded. Exactly two more loads are
        // due: one as it comes to the front and one when the answer arrives. A missing second load
        // would leave old goods on the screen.
        const int before = sent("/shop/cart/get");
        app.tapAndLeave(button, path).settle();
        EXPECT_EQ(sent("/shop/cart/get") - before, 2) << path << ": as it appears, and the answer";
    };
    app.open(routes::Cart{}).open(routes::CourseDetail{"110"});
    leave("加入购物车", "/shop/cart/add");
    app.open(routes::Cart{}).tap("编辑").tap("二十天读懂长难句");
    leave("删除(1)", "/shop/cart/del");
    app.pass(1s).tap("去结算(2)").type("请输入真实姓名", "林");
    leave("提交订单", "/shop/order/add");
}

TEST_F(Ordering, DeletingAnOrderFarDownLeavesTheListWhereItIs) {
    app.open(routes::Orders{});
    for (int page = 0; page < 3; ++page) {
        ui::Window::shared().renderNow(); // it scrolls what has been laid out
        ui::Window::shared().turnWheel({187, 400}, {0, -9000});
        app.pass(1s).pass(1s);
    }
    // The last order number on the screen marks the place. If the deletion reloaded the list from
    // its top, this text would be gone.
    const auto below = app.texts().filter("订单号:").last();
    app.tap("删除订单").tap("确定").pass(1s);
    EXPECT_TRUE(app.shows(below)) << hands::joined(app.texts());
}

TEST_F(Ordering, AnOrderRunsOutWhileItIsShown) {
    platform::Clock::advance(300ms);
    app.open(routes::OrderDetail{"7012"});
    // The order costs 199 and its coupon takes 20 off, which leaves 179.
    EXPECT_TRUE(app.shows("-¥20.00") && app.shows("合计：¥179.00"));
    EXPECT_EQ(app.texts().filter("请在00:21:").size(), 1);
    // A little over 21 minutes are left, so 22 minutes run past the end. The open page has to
    // close the order by itself.
    EXPECT_TRUE(app.pass(22min).shows("已关闭"));
    EXPECT_FALSE(app.shows("去付款"));
}

TEST_F(Ordering, ACodeAddsItsCouponAndAWrongOneStaysInTheField) {
    app.open(routes::Coupons{}).type("请输入兑换码", "KAO").tap("添加");
    EXPECT_EQ(app.toast(), "兑换码不存在或已失效");
    // The field is found by its present text, and typing appends to it: KAO becomes KAOYAN. The
    // list has been asked for twice, on opening and after the success, but not after the wrong
    // code.
    app.type("KAO", "YAN").tap("添加");
    EXPECT_EQ(app.toast(), "添加成功");
    EXPECT_EQ(sent("/shop/coupon/list"), 2);

    // The service adds the coupon but its answer is cut off. The coupon appears all the same, and
    // the code stays in the field because no success was heard.
    app.service().trouble("/shop/coupon/add", {.cutAt = 2});
    EXPECT_TRUE(app.type("请输入兑换码", "SHUXUE88").tap("添加").shows("数学满800减88"));
    EXPECT_TRUE(app.shows("SHUXUE88"));
    EXPECT_EQ(app.tap("查看过期优惠券").texts().filter("(已使用)").size(), 1);
}

} // namespace
