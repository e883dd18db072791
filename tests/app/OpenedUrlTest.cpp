#include "platform/kits/OpenedUrls.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/kits/Partners.h"
#include "tests/support/App.h"
#include "tests/support/WaitFor.h"

namespace {

using platform::Partners;

struct PayScreen : LXViewController, platform::PaymentReceiver {
    void onResp(int errorCode) override { results << errorCode; }
    QList<int> results;
};

std::shared_ptr<PayScreen> holdPayScreen() {
    auto screen = std::make_shared<PayScreen>();
    AppDelegate::shared().payViewController = screen;
    return screen;
}

TEST(OpenedUrl, GoesToThePartnerThatItIsFrom) {
    App app;
    EXPECT_TRUE(AppDelegate::shared().openUrl("wxsample://pay/?code=0")); // nobody waits
    const auto screen = holdPayScreen();
    platform::receiveUrls([](const QString& url) { AppDelegate::shared().openUrl(url); });

    ASSERT_TRUE(platform::handOver("wxsample://pay/?code=-2&why=取消"));
    app.until([&] { return !screen->results.isEmpty(); });
    EXPECT_TRUE(AppDelegate::shared().openUrl("velmar://safepay/?code=0"));
    EXPECT_FALSE(AppDelegate::shared().openUrl("wxsample://pay/?code=rubbish"));
    EXPECT_FALSE(AppDelegate::shared().openUrl("velmar://?act=cart"));
    EXPECT_EQ(screen->results, QList{-2});
}

TEST(OpenedUrl, OfTwoThatStartTogetherTheSecondWaitsAndHandsItsAddressOver) {
    ASSERT_EQ(platform::startAlone({}), platform::Start::Alone);
    auto second = std::async(std::launch::async, platform::startAlone, "velmar://?act=cart");
    ASSERT_EQ(second.wait_for(50ms), std::future_status::timeout);

    QString received;
    platform::receiveUrls([&](const QString& url) { received = url; });
    ASSERT_EQ(second.get(), platform::Start::HandedOver);
    waitFor([&] { return !received.isEmpty(); });
    EXPECT_EQ(received, "velmar://?act=cart");
}

TEST(OpenedUrl, BringsBackTheResultOfAPayment) {
    App app;
    const auto screen = holdPayScreen();
    QList<int> alipay;
    app.service().answer("/partner/pay", R"({"code": 0})");
    Partners::shared().alipay->pay({{"order", "1"}}, [&](int code) { alipay << code; });
    Partners::shared().wechat->pay({{"prepay_id", "2"}}, {});
    app.settle();

    app.service().trouble("/partner/pay", {.refuse = true});
    Partners::shared().wechat->pay({{"prepay_id", "3"}}, {});
    app.settle();
    AppDelegate::shared().openUrl("velmar://safepay/?code=0");
    EXPECT_EQ(alipay, QList{0});
    EXPECT_EQ(screen->results, (QList{0, -1}));
}

} // namespace
