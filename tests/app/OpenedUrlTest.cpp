/*
 * Checks how payment results find their way back to whoever waits for them. The first test hands
 * URLs to the application delegate, one of them through platform::startAlone on another thread;
 * the second starts payments that the local service answers or refuses. PayScreen is the
 * registered receiver and keeps the codes in their order of arrival, so the final comparisons also
 * show what was not delivered.
 */
#include <gtest/gtest.h>

#include <future>

#include "platform/net/SingleInstance.h"
#include "platform/partners/Partners.h"
#include "support/App.h"

namespace {

using platform::Partners;

struct PayScreen : LXViewController, platform::PaymentReceiver {
    void onResp(int errorCode) override { results << errorCode; }
    QList<int> results;
};

// The caller keeps the returned pointer, so the recorded results stay readable whatever the
// delegate does with its own.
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

    // The call runs on its own thread while this one goes on in until() and can receive the URL.
    // The future is kept in a variable because the destructor of a discarded one would wait for
    // the call right here.
    const auto other =
        std::async(std::launch::async, platform::startAlone, "wxsample://pay/?code=-2&why=取消");
    app.until([&] { return !screen->results.isEmpty(); });
    EXPECT_TRUE(AppDelegate::shared().openUrl("velmar://safepay/?code=0"));
    EXPECT_FALSE(AppDelegate::shared().openUrl("wxsample://pay/?code=rubbish"));
    EXPECT_FALSE(AppDelegate::shared().openUrl("velmar://?act=cart"));
    // The first code 0 came before there was a receiver, the safepay result is not meant for this
    // screen, and the last two URLs were refused. That leaves -2.
    EXPECT_EQ(screen->results, QList{-2});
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
    // The payment has had its result already, so this URL must not call its callback a second
    // time.
    AppDelegate::shared().openUrl("velmar://safepay/?code=0");
    EXPECT_EQ(alipay, QList{0});
    EXPECT_EQ(screen->results, (QList{0, platform::Payment::unheard}));
}

} // namespace
