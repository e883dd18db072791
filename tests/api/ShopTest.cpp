#include "ApiTest.h"
#include "api/shop/LXAddCartCommand.h"
#include "api/shop/LXAddCouponCommand.h"
#include "api/shop/LXAppleCheckCommand.h"
#include "api/shop/LXCouponListCommand.h"
#include "api/shop/LXOrderAddCommand.h"
#include "api/shop/LXOrderCancelCommand.h"
#include "api/shop/LXOrderDetailCommand.h"
#include "api/shop/LXOrderListCommand.h"
#include "api/shop/LXOrderPayCommand.h"
#include "api/shop/LXOrderStatusCommand.h"
#include "api/shop/LXReplaceCommand.h"
#include "api/shop/LXShopCartDelCommand.h"
#include "api/shop/LXShopCartGetCommand.h"

namespace {

class ShopTest : public ApiTest {};

TEST_F(ShopTest, EachRequestSendsItsFields) {
    expectSent({
        {"GET /shop/cart/get", sends(&LXShopCartGetCommand::getShopCartWith), {}},
        {"POST /shop/cart/add",
         sends(&LXAddCartCommand::addCartWithGids, "101"),
         {{"gids", "101"}}},
        {"POST /shop/cart/replace",
         sends(&LXReplaceCommand::replaceGoods, "101"),
         {{"gid", "101"}}},
        {"POST /shop/cart/del",
         sends(&LXShopCartDelCommand::startDelShopWithGids, "1,2,3"),
         {{"gids", "1,2,3"}}},
        {"POST /shop/order/add",
         sends(&LXOrderAddCommand::startAddOrderWith,
               LXOrderAddCommand_input{.gids = "101", .phone = "110", .coupon = ""}),
         {{"gids", "101"}, {"phone", "110"}, {"coupon", ""}}},
        {"GET /shop/order/list",
         sends(&LXOrderListCommand::getOrderListWith, 0, true),
         {{"state", "0"}, {"skip", "0"}, {"psize", "10"}}},
        {"GET /shop/order/list",
         sends(&LXOrderListCommand::getOrderListWith, 2, false),
         {{"state", "2"}, {"skip", "10"}, {"psize", "10"}}},
        {"GET /shop/order/get",
         sends(&LXOrderDetailCommand::getOrderDetailWith, "7"),
         {{"id", "7"}}},
        {"POST /shop/order/addstate",
         sends(&LXOrderCancelCommand::startCancelOrderWith, 9, "7"),
         {{"state", "9"}, {"id", "7"}}},
        {"GET /shop/order/getstate",
         sends(&LXOrderStatusCommand::getOrderStateWith, "7"),
         {{"id", "7"}}},
        {"POST /shop/pay/add",
         sends(&LXOrderPayCommand::startPayOrderWith, "7", "4"),
         {{"id", "7"}, {"paytype", "4"}}},
        {"POST /shop/pay/applecheck",
         sends(&LXAppleCheckCommand::startAppleCheckWith,
               LXAppleCheckCommand_input{
                   .optional = "cmVjZWlwdA==", .ordersn = "A7", .amount = "98"}),
         {{"optional", "cmVjZWlwdA=="}, {"ordersn", "A7"}, {"amount", "98"}}},
        {"GET /shop/coupon/list",
         sends(&LXCouponListCommand::getMyCouponListWith),
         {{"over", "0"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /shop/coupon/list",
         sends(&LXCouponListCommand::getMyOveredCouponListWith),
         {{"over", "1"}, {"skip", "0"}, {"psize", "20"}}},
        {"POST /shop/coupon/add",
         sends(&LXAddCouponCommand::startAddCouponWith, "KAOYAN"),
         {{"num", "KAOYAN"}}},
    });
}

TEST_F(ShopTest, SimilarGoodsInTheCartAreToldWithTheRefusal) {
    answers_["/shop/cart/add"] = {.body = R"({"state": -1, "res": {"list": [
        {"cartsID": 5, "name": "考研政治全程班", "price": 1280.5, "oprice": null}]}})"};
    QList<LXConflictData> conflicts;
    LXAddCartCommand().addCartWithGids("101", [&](auto* output, bool failed) {
        EXPECT_TRUE(failed);
        EXPECT_EQ(output->state, -1);
        conflicts = output->replaceData.list;
    });
    waitFor([&] { return !conflicts.isEmpty(); });
    EXPECT_EQ(conflicts[0].price, "1280.5");
    EXPECT_TRUE(conflicts[0].oprice.isNull());
}

TEST_F(ShopTest, OrdersAreReadWhateverFormTheirNumbersHave) {
    const auto page = answered<LXOrderListCommand>(R"({"state": 1, "res": {"total": 2, "list": [
        {"id": 7, "state": "2", "price": "99.00", "goods": [{"id": 101, "name": "长难句"}]},
        {"id": "8", "state": 9, "goods": {"0": {}}}], "h5url": {"url": "velmar://?act=h5"}}})");
    ASSERT_EQ(page->list.list.size(), 2);
    EXPECT_EQ(page->list.total, "2");
    EXPECT_EQ(page->list.h5url.url, "velmar://?act=h5");
    EXPECT_EQ(page->list.list[0].order_id, "7");
    EXPECT_EQ(page->list.list[0].state, 2);
    EXPECT_EQ(page->list.list[0].goods[0].gid, "101");
    EXPECT_TRUE(page->list.list[1].goods.isEmpty());

    const auto detail = answered<LXOrderDetailCommand>(
        R"({"state": 1, "res": {"info": {"id": 7, "price": 99, "duration": "3599.5"},
            "list": [{"id": 101, "template": 11}]}})");
    const auto& info = detail->orderDetailData.info;
    EXPECT_EQ(info.price, "99");
    EXPECT_TRUE(info.oprice.isNull());
    EXPECT_TRUE(info.paytype.isNull());
    EXPECT_EQ(info.duration, 3599.5);
    EXPECT_EQ(detail->orderDetailData.list[0].good_template, "11");
}

TEST_F(ShopTest, ThePaymentKitGetsExactlyWhatWasSigned) {
    const auto output = answered<LXOrderPayCommand>(R"({"state": 1, "res": {"alipay": {
        "sign_type": "RSA", "sign": "a+b/c=", "total_fee": "0.01", "subject": "政治 & 英语",
        "service": "mobile.securitypay.pay", "_input_charset": "utf-8", "extra": "1"}}})");
    ASSERT_TRUE(output->alipayData);
    EXPECT_FALSE(output->wxpayData);
    EXPECT_EQ(output->alipayData->orderText(),
              R"(service="mobile.securitypay.pay"&_input_charset="utf-8"&subject="政治 & 英语")"
              R"(&total_fee="0.01"&sign="a%2Bb%2Fc%3D"&sign_type="RSA")");
}

TEST_F(ShopTest, CouponsTakeOffWhatTheySay) {
    using Goods = std::vector<std::pair<QString, QString>>; // category and price
    const struct {
        QVariantMap coupon;
        Goods goods;
        bool isUsable;
        double off;
    } cases[] = {
        {{{"type", 1}, {"full_price", 300}, {"cut_price", 50}}, {{"11", "300"}}, true, 50},
        {{{"type", 1}, {"full_price", 0.3}, {"cut_price", 0.1}},
         {{"11", "0.1"}, {"11", "0.2"}},
         true,
         0.1},
        {{{"type", 1}, {"full_price", 300}, {"cut_price", 50}},
         {{"11", "299.99"}, {"12", "500"}},
         false,
         50},
        {{{"type", 2}, {"discount", 0.1}, {"cut_price", 50}},
         {{"11", "100"}, {"12", "200"}},
         true,
         30},
        {{{"type", 2}, {"discount", 0.1}, {"cut_price", 50}}, {{"11", "800"}}, true, 50},
        {{{"type", 3}, {"cut_price", 50}}, {{"11", "800"}}, true, 0},
    };
    for (const auto& [fields, goods, isUsable, off] : cases) {
        LXCouponData coupon;
        fillParameters(coupon, fields);
        coupon.tid = "11";
        QList<LXShopCartData> order;
        for (const auto& [category, price] : goods) {
            LXShopCartData item;
            item.good_template = category;
            item.price = price;
            order << item;
        }
        EXPECT_EQ(coupon.isUsable(order), isUsable);
        EXPECT_EQ(coupon.amountOff(order).text(), QString::number(off, 'f', 2));
    }
}

} // namespace
