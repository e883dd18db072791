/*
 * Follows an order from its page through Alipay, WeChat or the store to the result, and checks
 * that money is taken once even when answers are lost or late, the app restarts or another page
 * acts. The pay page loads the order, registers the payment, hands over to the partner and then
 * asks the service for the state, whose word decides. A store purchase also leaves a receipt,
 * which is kept until the service accepts it. The ledger remembers across restarts which orders
 * may be paid. Tests replace a partner or disturb one request, then count what was sent.
 */
#include <sys/resource.h>

#include <QFileInfo>
#include <csignal>

#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "api/shop/LXOrderAddCommand.h"
#include "api/shop/LXOrderCancelCommand.h"
#include "app/Links.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/partners/LocalStore.h"
#include "platform/partners/Partners.h"
#include "platform/view/screens/Dialogs.h"
#include "shop/LXStoreObserver.h"
#include "shop/Ledger.h"
#include "shop/ShopTest.h"
#include "support/NoFreeFiles.h"
#include "support/WaitFor.h"

namespace {

/// The small settings can't grow any more.
class FullDisk {
public:
    FullDisk() {
        // A write beyond the limit raises this signal, which by default ends the process. Ignored,
        // it lets the write fail with an error, as on a full disk.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before_);
        const QFileInfo settings(platform::documentsFolder() + "/Defaults.plist");
        // The present size becomes the limit: a file may be rewritten up to that length but can't
        // grow past it. The hard limit stays as it was, so the destructor can raise the soft one
        // again. The limit holds for the whole process, not just for the settings.
        const rlimit full{rlim_t(settings.size()), before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

private:
    rlimit before_{};
};

// Adds the steps that the payment tests share. The count in announced tells how often the courses
// were said to have changed; a payment has to cause exactly one such notice, whichever page learns
// of it.
class Paying : public ShopTest {
protected:
    Paying() {
        platform::observe(&watcher_, coursesChangedNotify, [this] { ++announced; });
    }
    // Order 7013 holds the courses 105 and 106, at 1479 yuan together, and is still unpaid.
    App& openPayScreen() { return app.open(routes::OrderDetail{"7013"}).tap("去付款"); }
    App& openStore() {
        // Has to be set before the page opens, since it decides whether the store is offered in
        // place of Alipay and WeChat.
        LXStartupCommand::defaultCommand().output->iospay = true;
        return openPayScreen();
    }
    /// The store's answer is lost, and only later does it tell of the purchase.
    App& buyUnheard() {
        // The service sells and then the answer is cut off. The empty list of unfinished purchases
        // hides the sale until recover(), so the app can't learn of it while it asks.
        app.service().trouble("/partner/store/buy", {.cutAt = 2});
        app.service().answer("/partner/store/unfinished", R"({"purchases": []})");
        openStore().tap("确认支付");
        app.service().recover();
        return app;
    }
    // Opens the address with which WeChat returns to the app. The result is put behind "code=" as
    // it is.
    App& comeBackFromWeChat(const QString& result) {
        AppDelegate::shared().openUrl(platform::setting("wechatId") + "://pay/?code=" + result);
        return app.pass(1s);
    }
    // Changes an order in the service's own data, so the app doesn't notice until it asks again.
    void setOrder(const QString& id, const QString& field, const QJsonValue& value) {
        auto& user = app.service().users().first();
        auto orders = user["orders"].toArray();
        // Each entry is a reference into the array although it is declared by value, so assigning
        // to it below writes the changed order back. The array itself is a copy and has to be
        // stored in the user again.
        for (auto entry : orders) {
            auto order = entry.toObject();
            if (order["id"] == id) order[field] = value;
            entry = order;
        }
        user["orders"] = orders;
    }
    // The key ends in the student's uid, so this looks for the receipt of student 1001 whoever is
    // signed in at the moment.
    static bool hasReceipt() {
        return platform::UserDefaults::value("key_applepay_1001").isValid();
    }
    // Acts as if the app came to the front, which is when purchases that are still open are taken
    // up again.
    void activate() {
        platform::Lifecycle::shared().didBecomeActive();
        app.settle();
    }

    int announced = 0;

private:
    platform::Living watcher_;
};

TEST_F(Paying, WithAlipayOnceHoweverOftenTheButtonIsTapped) {
    openPayScreen();
    EXPECT_TRUE(tapTwice("确认支付").pass(1s).shows("支付成功"));
    EXPECT_EQ(sent("/partner/pay"), 1);
    EXPECT_EQ(announced, 1);
    EXPECT_TRUE(app.tap("查看订单").shows("支付宝"));
}

TEST_F(Paying, WithWeChatAfterACancelledTryAndWhateverComesLater) {
    // The code -2 is a cancelled payment, after which the page may invite her to pay again.
    app.service().answer("/partner/pay", R"({"code": -2})");
    EXPECT_TRUE(openPayScreen().tap("微信").tap("确认支付").shows("支付未完成，请重新支付"));
    app.service().recover();
    EXPECT_TRUE(app.tap("确认支付").pass(1s).shows("支付成功"));
    // Addresses that arrive after the success, a failure among them, neither change the page nor
    // announce the courses again.
    for (const auto* code : {"0", "-1"}) EXPECT_TRUE(comeBackFromWeChat(code).shows("支付成功"));
    EXPECT_EQ(announced, 1);
    EXPECT_EQ(app.tap("开始学习").screen(), AppDelegate::shared().studyMainVC.get());
}

/// Where the student stays as long as the test likes.
struct SlowPartner : platform::Payment {
    void start(const QString&, const QString&) override {}
    // Takes the payment over and keeps the callback, so nothing is answered until the test calls
    // tell. A further payment replaces tell; a test that needs the earlier callback has to copy it
    // first.
    bool pay(const QVariantMap&, Result done) override {
        tell = std::move(done);
        return true;
    }
    bool handleUrl(const QString&, const Result&) override { return false; }
    Result tell;
};

TEST_F(Paying, NobodyIsToldToPayAgainWithoutThePartnersWord) {
    auto* partner = new SlowPartner;
    // Partners owns the object from here on, and the plain pointer serves just to answer through
    // it.
    platform::Partners::shared().alipay.reset(partner);
    EXPECT_TRUE(openPayScreen().tap("确认支付").pass(10s).shows("暂未查到支付结果"));
    const auto* back = app.find("返回支付");
    // The warning has a button at this same spot. The second tap of a quick pair lands on it and
    // must not dismiss a warning that nobody has read; the tap after that is meant and does.
    const auto onBoth = back->convertTo(nullptr, QPointF(90, 30)); // the warning has such a button
    hands::tap(onBoth);
    EXPECT_TRUE(app.tap(onBoth).shows("订单可能已付款"));
    EXPECT_TRUE(app.tap("返回支付").shows("确认支付")) << "she knows";
    EXPECT_FALSE(app.shows("支付未完成，请重新支付"));

    partner->tell(-2);
    EXPECT_TRUE(app.settle().shows("支付未完成，请重新支付"));
    // Keeps the callback of the first payment. Its late refusal must not end the second one, which
    // is still under way.
    const auto earlier = partner->tell;
    app.tap("确认支付").service().forgetRequests();
    earlier(-2);
    EXPECT_TRUE(app.settle().shows("正在支付…"));
    // Keeps the question about the state on its way while the partner reports success. The
    // service's "not paid" may come after that report and must not turn it into an invitation to
    // pay again.
    app.service().trouble("/shop/order/getstate", {.delay = 200});
    platform::Clock::advance(10s);
    waitFor([&] { return sent("/shop/order/getstate") > 0; });
    app.service().recover();
    partner->tell(0);
    EXPECT_TRUE(app.settle().shows("暂未查到支付结果")) << "whichever answer comes last";
}

TEST_F(Paying, AnAddressEndsNoPaymentThatItDoesNotName) {
    app.service().trouble("/partner/pay", {.delay = 500});
    openPayScreen().tap("微信");
    touch("确认支付");
    waitFor([&] { return sent("/partner/pay") > 0; });
    app.service().answer("/shop/order/getstate", R"({"state": 0})");
    // None of these names the payment under way: the first and third name none, the second another
    // one. Each merely makes the page ask the service, and its "not paid" leaves the matter open.
    for (const auto* result : {"-2", "-2&payment=1", "0"}) {
        AppDelegate::shared().openUrl(platform::setting("wechatId") + "://pay/?code=" + result);
        waitFor([&] { return sent("/shop/order/getstate") > 0 && !app.busy(); });
        EXPECT_TRUE(app.shows("暂未查到支付结果")) << result;
        app.service().forgetRequests();
    }
}

TEST_F(Paying, WhatAPartnerCallsPaidIsNotOfferedAgainWhereverItIsOpened) {
    for (const auto& [way, order] : {std::pair{"支付宝", "7013"}, {"微信", "7012"}}) {
        // The fixed answer replaces the payment itself, so the partner says paid while the order
        // stays unpaid at the service.
        app.service().answer("/partner/pay", R"({"code": 0})"); // the service hears of it later
        app.service().forgetRequests();
        app.open(routes::OrderDetail{order}).tap("去付款").tap(way).tap("确认支付");
        EXPECT_TRUE(app.pass(1s).shows("暂未查到支付结果")) << way;
        app.screen()->popView();
        EXPECT_TRUE(app.pass(1s).shows("支付确认中"));
        EXPECT_TRUE(app.tap("取消订单").shows("订单可能已付款，是否确认取消？"));
        app.tap("取消");
        EXPECT_TRUE(app.tap("去付款").shows("暂未查到支付结果"));
        // The doubt has to come from what was stored, since the restart drops the open screens.
        app.restart().open(routes::OrderDetail{order}).tap("去付款");
        EXPECT_TRUE(app.shows("暂未查到支付结果"));

        EXPECT_TRUE(app.tap("重新查询").shows("暂未查到支付结果"));
        EXPECT_TRUE(app.tap("返回支付").tap("稍后再查").shows("暂未查到支付结果"));
        app.service().answer("/shop/order/getstate", R"({"state": 1})");
        EXPECT_TRUE(app.tap("重新查询").shows("支付成功"));
        // Through the new queries, the warning, the reopened page and the restart, the partner was
        // asked to pay just once.
        EXPECT_EQ(sent("/partner/pay"), 1);
        app.service().recover();
    }
}

TEST_F(Paying, AnAnswerThatComesAfterTheSignInHasEndedWaitsForTheStudent) {
    auto* partner = new SlowPartner;
    platform::Partners::shared().alipay.reset(partner);
    openPayScreen().tap("确认支付");
    UserDataCenter::endSession();
    // Brings up the sign-in, from which she goes on to the registration.
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(1s).tap("注册");
    // The answer must not take the registration away from her. It is shown after she has signed
    // in.
    partner->tell(0);
    EXPECT_EQ(app.pass(1s).screen()->title(), "注册");
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).type("密码", "123456").tap("登录").pass(1s).shows("暂未查到支付结果"));
}

TEST_F(Paying, WhoseSignInHasEndedSignsInAndIsNotToldToPayAgain) {
    platform::Partners::shared().alipay.reset(new SlowPartner);
    openPayScreen().tap("确认支付").open(routes::Coupons{});
    // The question about the state now finds the session ended, which brings up the sign-in. That
    // says nothing about the payment, so the page stays in doubt afterwards.
    app.service().answer("/shop/order/getstate", R"({"state": -100000})");
    EXPECT_TRUE(app.pass(10s).pass(1s).shows("忘记密码？"));
    app.service().recover();
    app.type("密码", "123456").tap("登录").pass(1s).screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("暂未查到支付结果"));
}

TEST_F(Paying, AnAnswerBelongsToTheOrderThatWasHandedOver) {
    auto* partner = new SlowPartner;
    platform::Partners::shared().alipay.reset(partner);
    openPayScreen().tap("确认支付");
    app.open(routes::OrderDetail{"7012"}).tap("去付款");
    // This is the answer for 7013 while 7012 is in front. The front page must stay ready to pay,
    // and two screens below, the page of 7013 shows the doubt.
    partner->tell(0);
    EXPECT_TRUE(app.settle().shows("确认支付"));
    for (int screens = 0; screens < 2; ++screens) app.screen()->popView(), app.pass(1s);
    EXPECT_TRUE(app.shows("暂未查到支付结果"));
}

TEST_F(Paying, AnOrderThatIsCancelledMeanwhileStaysClosed) {
    platform::Partners::shared().alipay.reset(new SlowPartner);
    openPayScreen().tap("确认支付");
    // The payment of 7013 is still open on the page below. Its later question about the state must
    // not open the cancelled order again.
    app.open(routes::OrderDetail{"7013"}).tap("取消订单").tap("确定");
    EXPECT_TRUE(app.pass(10s).shows("已关闭"));
}

TEST_F(Paying, WhenThePartnersAnswerIsLost) {
    // The partner has taken the money, but neither its answer nor the state can be had. The page
    // says that it doesn't know, and a later query finds the payment.
    app.service().trouble("/partner/pay", {.cutAt = 2});
    app.service().trouble("/shop/order/getstate", {.refuse = true});
    EXPECT_TRUE(openPayScreen().tap("确认支付").shows("暂未查到支付结果"));
    app.service().recover();
    EXPECT_TRUE(app.tap("重新查询").shows("支付成功"));
}

TEST_F(Paying, OnlyTheServiceCanSayThatAnOrderIsPaid) {
    // A success for which no payment was begun says nothing at all.
    EXPECT_TRUE(comeBackFromWeChat("0").toast().isNull());
    app.service().answer("/partner/pay", R"({"code": 0})");
    EXPECT_TRUE(openPayScreen().tap("确认支付").pass(1s).shows("暂未查到支付结果"));
    EXPECT_EQ(announced, 0);
    app.service().recover();
    // The first tap brings up the warning and the second confirms it. The partner's earlier word
    // hasn't paid the order at the service, so here paying again is right.
    app.tap("返回支付").tap("返回支付"); // in spite of the warning
    EXPECT_TRUE(app.tap("确认支付").pass(1s).shows("支付成功"));
    EXPECT_EQ(announced, 1);
}

TEST_F(Paying, EveryPageHearsOfAPaymentThatAnyOfThemLearns) {
    app.service().answer("/partner/pay", R"({"code": 0})");
    EXPECT_TRUE(openPayScreen().tap("确认支付").pass(1s).shows("暂未查到支付结果"));
    setOrder("7013", "state", 1);
    // The list of orders is the first to learn of the payment and announces it. The pay page below
    // has to follow without a second announcement.
    EXPECT_TRUE(app.open(routes::Orders{}).shows("已付款"));
    EXPECT_EQ(announced, 1);
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("支付成功"));
}

TEST_F(Paying, APaymentThatIsConfirmedAfterSheHasLeftIsShownWhereSheIs) {
    app.service().answer("/partner/pay", R"({"code": 0})");
    openPayScreen().tap("确认支付").pass(1s).restart();
    app.open(routes::OrderDetail{"7013"}).tap("去付款");
    setOrder("7013", "state", 1);
    // Leaves the pay page while its query is on the way, so the order's own page has to show the
    // result.
    app.tapAndLeave("重新查询", "/shop/order/getstate").settle();
    EXPECT_TRUE(app.shows("已付款"));
    EXPECT_EQ(announced, 1);
}

TEST_F(Paying, AnAmountThatHasChangedIsShownFirst) {
    for (const bool isStore : {false, true}) {
        const QString price = isStore ? "3999.00" : "2999.00";
        if (isStore) openStore();
        else openPayScreen();
        // The price changes after the page has shown the old one. The first confirmation just
        // brings up the new price; the next one pays, and the store is then asked for the product
        // at 3999.
        setOrder("7013", "price", price);
        EXPECT_TRUE(app.tap("确认支付").shows("¥" + price));
        EXPECT_EQ(sent("/partner/pay") + sent("/partner/store/buy"), 0);
    }
    EXPECT_TRUE(app.tap("确认支付").shows("支付成功"));
    EXPECT_EQ(app.service().requests("/partner/store/buy").last()["product"], "3999.00");
}

TEST_F(Paying, ANewAmountWaitsUntilSheHasStoppedTapping) {
    const QString notice = "订单金额有变动，请确认后再支付";
    for (const auto& [way, price] :
         {std::pair{"支付宝", "9999.00"}, {"微信", "8888.00"}, {"苹果", "7777.00"}}) {
        SCOPED_TRACE(way);
        LXStartupCommand::defaultCommand().output->iospay = way == QString("苹果");
        // The way before has paid the order, so it is set back to unpaid for the next one.
        setOrder("7013", "state", 2);
        openPayScreen().tap(way).service().forgetRequests();
        setOrder("7013", "price", price);
        const auto confirm = touch("确认支付");
        app.settle();
        for (int taps = 0; taps < 4; ++taps) {
            // Four more taps, 450 ms apart, take 1.8 seconds altogether and still pay nothing:
            // each tap starts the waiting anew. A pause of 650 ms is enough, so the limit lies
            // between the two.
            platform::Clock::advance(450ms);
            hands::tap(confirm);
            EXPECT_EQ(app.settle().toast(), notice);
        }
        EXPECT_EQ(sent("/partner/pay") + sent("/partner/store/buy"), 0);
        touch("确认支付");
        app.pass(650ms);
        touch("确认支付");
        EXPECT_TRUE(app.pass(1s).shows("支付成功"));
    }
}

TEST_F(Paying, WhatThePageBeforeHasShownNeedsNoTimeToBeRead) {
    app.open(routes::OrderDetail{"7013"}).tap("取消订单").tap("取消");
    // The order's page has already shown this amount, so a confirmation after 400 ms counts. In
    // the second half the amount differs from the one shown there, and the notice appears at once.
    touch("去付款");
    app.pass(400ms);
    touch("确认支付");
    EXPECT_TRUE(app.pass(1s).shows("支付成功"));

    app.open(routes::OrderDetail{"7012"});
    setOrder("7012", "price", "9999.00");
    touch("去付款");
    EXPECT_EQ(app.pass(400ms).toast(), "订单金额有变动，请确认后再支付");
}

TEST_F(Paying, InTheStoreWithoutBuyingAgainWhenAnAnswerIsLost) {
    // The store has sold, but the service can't be given the receipt. It has to be kept, since it
    // is the proof of the purchase, and goes only after the service has accepted it.
    app.service().trouble("/shop/pay/applecheck", {.refuse = true});
    EXPECT_FALSE(openStore().shows("支付宝"));
    EXPECT_TRUE(app.tap("确认支付").shows("暂未查到支付结果"));
    EXPECT_TRUE(hasReceipt());
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("支付确认中"));

    app.service().recover();
    EXPECT_TRUE(app.tap("去付款").tap("重新查询").shows("支付成功"));
    EXPECT_EQ(sent("/partner/store/buy"), 1);
    EXPECT_FALSE(hasReceipt());
}

TEST_F(Paying, OnceWhicheverAnswerIsLostAlsoOverARestart) {
    // The requests of a payment with each way, in which one after the other is made to fail. The
    // three ways have 4, 4 and 7 paths, and four histories each make 60 runs.
    const QStringList partner{"/shop/order/get", "/shop/pay/add", "/partner/pay",
                              "/shop/order/getstate"};
    const QStringList store{"/shop/order/get",         "/partner/store/unfinished",
                            "/partner/store/products", "/partner/store/buy",
                            "/partner/store/finish",   "/shop/pay/applecheck",
                            "/shop/order/getstate"};
    // The orders as they were before any payment; each run starts from this copy.
    const auto orders = app.service().users().first()["orders"].toArray();
    const auto taken = [&] { return sent("/partner/pay") + sent("/partner/store/buy"); };
    const auto open = [&](const QString& way) {
        LXStartupCommand::defaultCommand().output->iospay = way == "苹果";
        app.open(routes::OrderDetail{"7013"});
        if (app.shows("去付款")) app.tap("去付款");
        if (app.shows(way)) app.tap(way);
    };
    // Does what a student would do: confirms if that is offered, otherwise asks again. Where
    // neither button is shown it does nothing.
    const auto tapWhatComesFirst = [&] {
        for (const auto* button : {"确认支付", "重新查询"}) {
            if (app.shows(button)) return (void)app.tap(button).pass(1s);
        }
    };
    const auto play = [&](const QString& way, const QString& path, bool isHandled, bool restarts) {
        app.service().users().first()["orders"] = orders;
        app.service().forgetRequests();
        open(way);
        // A handled request is carried out and its answer cut off; an unhandled one is refused
        // before it has any effect. The app can't tell the two apart, yet the first may have taken
        // money.
        app.service().trouble(path, {.cutAt = isHandled ? 2 : -1, .refuse = !isHandled});
        for (int taps = 0; taps < 2; ++taps) tapWhatComesFirst();
        if (restarts) app.restart();
        app.service().recover();
        if (restarts) open(way);
        // She pays again only if nobody has taken her money.
        if (taken() == 0 && app.shows("返回支付")) app.tap("返回支付").tap("返回支付");
        for (int taps = 0; taps < 2; ++taps) tapWhatComesFirst();
        // After a restart the order may already be known as paid. It then offers no payment, and
        // its own page says so in place of the result.
        EXPECT_TRUE(app.shows(restarts && app.shows("订单详情") ? "已付款" : "支付成功"));
        EXPECT_EQ(taken(), 1);
        activate(); // the store still has to be told that its purchase is safe
    };
    for (const auto& [way, paths] :
         {std::pair{"支付宝", partner}, {"微信", partner}, {"苹果", store}}) {
        for (const auto& path : paths) {
            // The two bits of history are independent: bit 0 has the request handled, bit 1
            // restarts the app. So 2 is a refused request with a restart, and 3 a handled one with
            // a restart.
            for (const int history : {0, 1, 2, 3}) {
                SCOPED_TRACE(QString("%1 %2 %3").arg(way, path).arg(history).toStdString());
                play(way, path, history & 1, history & 2);
            }
        }
    }
}

TEST_F(Paying, NobodyIsToldToPayForWhatTheServiceHasAccepted) {
    // The service has accepted the receipt, and that settles the payment even though its state
    // can't be asked for. The order's page then shows it as paid without having loaded it again.
    app.service().trouble("/shop/order/getstate", {.refuse = true});
    EXPECT_TRUE(openStore().tap("确认支付").shows("支付成功"));
    app.service().recover();
    app.service().trouble("/shop/order/get", {.refuse = true});
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("已付款"));
}

/// Where the student takes her time with the store's own questions.
struct SlowStore : platform::LocalStore {
    // Just notes the request, so the store sells nothing until the test calls sell().
    void addPayment(const QString& productId, const QString& reference) override {
        asked.append({productId, reference});
    }
    // Sells the oldest request through the real local store. There has to be one, because taking
    // the first from an empty list isn't allowed.
    void sell() {
        const auto [productId, reference] = asked.takeFirst();
        LocalStore::addPayment(productId, reference);
    }
    QList<std::pair<QString, QString>> asked;
};

TEST_F(Paying, InTheStoreOnceAlsoAfterLeavingTheScreen) {
    auto* store = new SlowStore;
    platform::Partners::shared().store.reset(store);
    EXPECT_TRUE(openStore().tap("确认支付").shows("正在支付…"));
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).tap("去付款").shows("暂未查到支付结果"));
    // Asking again must not place a second request while the first one waits for her in the store,
    // as the single entry below proves.
    EXPECT_TRUE(app.tap("重新查询").shows("暂未查到支付结果"));
    EXPECT_EQ(store->asked.size(), 1);
    store->sell();
    EXPECT_TRUE(app.settle().shows("支付成功"));
}

TEST_F(Paying, InTheStoreOnceAlsoWhenItSellsLate) {
    auto* store = new SlowStore;
    platform::Partners::shared().store.reset(store);
    openStore().tap("确认支付");
    const auto sell = [&](const local::Trouble& trouble) {
        app.service().trouble("/partner/store/buy", trouble);
        store->sell();
        app.settle();
    };
    // Puts the same request in twice, so the store can fail in two ways: the first sale is refused
    // and has no effect, the second is made but its answer is lost.
    store->asked.append(store->asked.first());
    sell({.refuse = true}); // it takes its time
    EXPECT_TRUE(app.tap("重新查询").shows("暂未查到支付结果"));
    sell({.cutAt = 2});
    // Paying again has to find the purchase that was already made. The empty list of requests
    // proves that the store wasn't asked for another.
    app.tap("返回支付").tap("返回支付").tap("确认支付");
    EXPECT_TRUE(app.shows("支付成功"));
    EXPECT_TRUE(store->asked.isEmpty()) << "nothing else is bought";
}

TEST_F(Paying, ARefusalEndsOnlyThePaymentThatItIsFor) {
    auto* partner = new SlowPartner;
    auto* store = new SlowStore;
    platform::Partners::shared().alipay.reset(partner);
    platform::Partners::shared().store.reset(store);
    for (const bool isStore : {false, true}) {
        // In the second round the order is already in doubt from the first, so the page opens with
        // the way back to paying and nothing has to be confirmed before.
        if (isStore) openStore();
        else openPayScreen().tap("确认支付").pass(10s);
        app.tap("返回支付").tap("返回支付").tap("确认支付");
        if (isStore) {
            refuse("/partner/store/buy");
            store->sell();
        } else {
            // This answers the second payment, since it has replaced the callback of the first.
            // The first one is still open, so the page must not say that nothing was paid.
            partner->tell(-2);
        }
        EXPECT_TRUE(app.settle().shows("暂未查到支付结果"));
    }
}

TEST_F(Paying, ACourseThatMayBePaidIsNotOrderedAgainUntilItsOrderIsCancelled) {
    platform::Partners::shared().alipay.reset(new SlowPartner);
    const auto fillForm = [this](const QStringList& ids) {
        QList<LXShopCartData> goods;
        for (const auto& id : ids) goods.emplace_back().good_id = id;
        app.open(routes::OrderForm{.goodsArray = goods}).type("请输入真实姓名", "林");
    };
    // This form was filled in before the payment began. Its submit has to look at the orders
    // afresh and leads to the one in doubt.
    fillForm({"106"}); // before the payment
    openPayScreen().tap("确认支付");
    for (int screens = 0; screens < 2; ++screens) app.screen()->popView(), app.pass(1s);
    EXPECT_TRUE(app.tap("提交订单").pass(1s).shows("支付确认中"));
    // One shared course is enough: the lists are the same two courses, a part of them, and a mix
    // with one that is free to order.
    for (const auto& ids : {QStringList{"106", "105"}, {"105"}, {"105", "110"}}) {
        fillForm(ids);
        EXPECT_EQ(app.tap("提交订单").toast(), "所选课程可能已付款，请勿重复下单");
        EXPECT_TRUE(app.pass(1s).shows("支付确认中"));
    }
    EXPECT_EQ(sent("/shop/order/add"), 0);

    // Gives another order a course of 7013. Its payment has to stop before it is registered, so
    // the count of 1 belongs to 7013 alone.
    setOrder("7012", "goods", QJsonArray{"106"});
    app.open(routes::OrderDetail{"7012"}).tap("去付款").tap("确认支付");
    EXPECT_EQ(app.toast(), "课程可能已付款，请先确认其他订单");
    EXPECT_EQ(sent("/shop/pay/add"), 1);
    for (int screens = 0; screens < 2; ++screens) app.screen()->popView(), app.pass(1s);
    // Cancelling the order in doubt frees its courses again.
    app.tap("取消订单").tap("确定");
    fillForm({"106", "105"});
    EXPECT_TRUE(app.tap("提交订单").pass(1s).shows("确认支付"));
}

TEST_F(Paying, ACourseThatMayBePaidIsFoundBehindManyNewerOrders) {
    platform::Partners::shared().alipay.reset(new SlowPartner);
    openPayScreen().tap("确认支付");
    auto& user = app.service().users().first();
    auto orders = user["orders"].toArray();
    auto newer = orders[0].toObject();
    newer["goods"] = QJsonArray{"110"};
    // Twenty newer orders go in front, so the one in doubt is no longer near the top of the list
    // and the search has to go on past its beginning.
    for (int id = 8000; id < 8020; ++id) {
        newer["id"] = QString::number(id);
        newer["ordersn"] = "N" + newer["id"].toString();
        orders.prepend(newer);
    }
    user["orders"] = orders;

    LXShopCartData goods;
    goods.good_id = "106";
    app.open(routes::OrderForm{.goodsArray = {goods}}).type("请输入真实姓名", "林");
    EXPECT_EQ(app.tap("提交订单").toast(), "所选课程可能已付款，请勿重复下单");
    setOrder("8019", "goods", QJsonArray{"106"});
    app.open(routes::OrderDetail{"8019"}).tap("去付款").tap("确认支付");
    EXPECT_EQ(app.toast(), "课程可能已付款，请先确认其他订单");

    // The order isn't listed any more, and the list begins anew behind 13 others, or never ends.
    goods.good_id = "111";
    for (const int others : {13, INT_MAX}) {
        // The row is kept from call to call, so each request gets the next ten entries whatever
        // page it asks for. With 13 others the numbers repeat: the second page ends with 0 to 6,
        // and the third holds nothing new. With INT_MAX they don't repeat.
        app.service().handle("/shop/order/list", [&, row = 0](auto&) mutable {
            QJsonArray page;
            while (page.size() < 10) {
                newer["id"] = newer["ordersn"] = QString::number(row++ % others);
                page << newer;
            }
            return local::success({}, {{"list", page}});
        });
        app.service().forgetRequests();
        app.open(routes::OrderForm{.goodsArray = {goods}}).type("请输入真实姓名", "林");
        EXPECT_TRUE(app.tap("提交订单").shows("确认支付"));
        // The search has to give up on both lists: soon when entries come back, and at a bound
        // when new ones keep coming.
        EXPECT_LT(sent("/shop/order/list"), others == 13 ? 5 : 105);
    }
}

TEST_F(Paying, ALateAnswerBeginsNoSecondPaymentOfAnOrder) {
    openPayScreen().service().trouble("/shop/pay/add", {.delay = 200});
    touch("确认支付");
    waitFor([&] { return sent("/shop/pay/add") > 0; });
    const auto number = app.service().users().first()["orders"][0]["ordersn"].toString();
    // Begins a payment of the same order while this page still waits for its own to be registered.
    // The late answer has to look at the ledger again and must not go on to the partner.
    ledger::beginPayment(ledger::nameOf(number)); // on another page
    EXPECT_TRUE(app.settle().shows("暂未查到支付结果"));
    EXPECT_EQ(sent("/partner/pay"), 0);
}

TEST_F(Paying, AQuestionThatStandsOpenKnowsWhatOtherPagesHaveDone) {
    auto* partner = new SlowPartner;
    platform::Partners::shared().alipay.reset(partner);
    // Leaves the question about cancelling open under the pages that follow. It was asked while
    // the order was unpaid, so it has to vanish once a payment has begun and be asked anew with
    // the warning.
    app.open(routes::OrderDetail{"7013"}).tap("取消订单");
    openPayScreen().tap("确认支付").pass(10s);
    const auto back = [this] {
        for (int screens = 0; screens < 2; ++screens) app.screen()->popView(), app.pass(1s);
    };
    back();
    EXPECT_FALSE(app.shows("确定")) << "it has begun to be paid";
    EXPECT_TRUE(app.tap("取消订单").shows("订单可能已付款，是否确认取消？"));

    app.open(routes::OrderDetail{"7013"}).tap("去付款");
    setOrder("7013", "state", 1);
    EXPECT_TRUE(app.tap("重新查询").shows("支付成功"));
    back();
    EXPECT_FALSE(app.shows("确定")) << "it can't be cancelled any more";
}

TEST_F(Paying, EveryPurchaseInTheStorePaysTheOrderThatItWasMadeFor) {
    auto* store = new SlowStore;
    platform::Partners::shared().store.reset(store);
    // Both orders now cost the same, so the price can't tell which of them a purchase belongs to.
    setOrder("7012", "price", "1479.00");
    openStore().tap("确认支付");
    app.restart();
    LXStartupCommand::defaultCommand().output->iospay = true;
    app.open(routes::OrderDetail{"7012"}).tap("去付款").tap("确认支付");
    ASSERT_EQ(store->asked.size(), 2);
    // The oldest request is sold first, and that is the one for 7013. The page of 7012 has to keep
    // waiting for its own.
    store->sell();
    EXPECT_TRUE(app.settle().shows("正在支付…")) << "the other one is paid";
    store->sell();
    EXPECT_TRUE(app.settle().shows("支付成功"));
    EXPECT_TRUE(app.open(routes::OrderDetail{"7013"}).shows("已付款"));
}

TEST_F(Paying, InTheStoreOnlyWhenAskedTo) {
    app.service().trouble("/partner/store/buy", {.refuse = true});
    EXPECT_TRUE(openStore().tap("确认支付").shows("暂未查到支付结果"));
    app.service().recover();
    // The refused purchase isn't among the counted requests, so the 0 below shows that asking
    // again bought nothing. Buying takes her own confirmation.
    EXPECT_TRUE(app.tap("重新查询").shows("暂未查到支付结果"));
    EXPECT_EQ(sent("/partner/store/buy"), 0);
    EXPECT_TRUE(app.tap("返回支付").tap("返回支付").tap("确认支付").shows("支付成功"));
}

TEST_F(Paying, InTheStoreOnceAlsoWithAFullDisk) {
    EXPECT_TRUE(buyUnheard().shows("暂未查到支付结果"));
    app.service().trouble("/shop/pay/applecheck", {.refuse = true});
    {
        const FullDisk full;
        // Asking again finds the purchase, but its receipt can neither be stored nor handed in. It
        // must not be finished in the store now, or the proof would be lost.
        app.tap("重新查询").tap("重新查询");
        EXPECT_TRUE(app.shows("暂未查到支付结果"));
        EXPECT_FALSE(hasReceipt());
        // Another order of the same price asks the store meanwhile. It must neither take the
        // unheard purchase nor buy on a full disk, as the single purchase at the end shows.
        LXStoreObserver::buy("another", "1479.00");
        app.settle();
    }
    app.service().recover();
    EXPECT_TRUE(app.tap("重新查询").shows("支付成功"));
    EXPECT_EQ(sent("/partner/store/buy"), 1);
}

TEST_F(Paying, NobodyTakesMoneyThatARestartWouldForget) {
    for (const auto* way : {"支付宝", "微信", "苹果"}) {
        app.service().forgetRequests();
        LXStartupCommand::defaultCommand().output->iospay = way == QString("苹果");
        openPayScreen().tap(way);
        {
            const FullDisk full;
            // The ledger has to note the payment before the partner is asked. If it can't be
            // written, nothing is sent, and the page goes on offering the payment.
            EXPECT_EQ(app.tap("确认支付").toast(), "存储空间不足，暂时无法支付") << way;
            EXPECT_EQ(sent("/partner/pay") + sent("/partner/store/buy"), 0) << way;
        }
        EXPECT_TRUE(app.shows("确认支付")) << way;
    }
    EXPECT_TRUE(app.tap("确认支付").shows("支付成功"));
}

TEST_F(Paying, WhatMayBePaidIsKnownAgainOnceTheLedgerCanBeRead) {
    // Setting the home folder again makes the ledger read its file anew, as after a start of the
    // app.
    const auto start = [] { platform::setHomeFolder(qEnvironmentVariable("TEST_HOME")); };
    ledger::beginPayment(ledger::nameOf("1"));
    start();
    ui::toast("any"); // the sanitiser opens a pipe for a type's first object
    {
        const NoFreeFiles none;
        // The file can't be opened, so the ledger doesn't know what it holds and refuses the new
        // payment. Writing now would drop order 1, which the list at the end still has to contain.
        EXPECT_TRUE(ledger::beginPayment(ledger::nameOf("2")).isNull());
    }
    EXPECT_FALSE(ledger::beginPayment(ledger::nameOf("3")).isNull());
    start();
    EXPECT_EQ(ledger::openOrders(), (QStringList{ledger::nameOf("1"), ledger::nameOf("3")}));
}

TEST_F(Paying, APageWithoutItsOrderSaysWhyAndAsksAgain) {
    app.open(routes::OrderDetail{"7013"});
    refuse("/shop/order/get");
    EXPECT_TRUE(app.tap("去付款").shows("服务繁忙"));
    // An empty price must not pass as zero. The page says that the amount is wrong and offers to
    // load again until there is one to pay.
    setOrder("7013", "price", "");
    app.service().recover();
    EXPECT_TRUE(app.tap("点击加载重试").shows("订单金额有误，请稍后再试"));
    setOrder("7013", "price", "9");
    EXPECT_TRUE(app.tap("点击加载重试").shows("¥9.00"));
    EXPECT_FALSE(app.shows("点击加载重试"));
}

TEST_F(Paying, NobodyTakesMoneyForAnOrderThatWasClosedMeanwhile) {
    openStore();
    // Cancels the order without its page, so the open pay page still believes that it can be paid.
    // The confirmation has to look at the order before the store is asked.
    LXOrderCancelCommand().startCancelOrderWith(9, "7013", [](auto*, bool) {});
    EXPECT_TRUE(app.settle().tap("确认支付").shows("订单已关闭"));
    EXPECT_EQ(sent("/partner/store/buy"), 0);
}

TEST_F(Paying, APurchaseOfAnOrderThatWasClosedMeanwhileIsNotForgotten) {
    buyUnheard();
    LXOrderCancelCommand().startCancelOrderWith(9, "7013", [](auto*, bool) {});
    app.settle().open(routes::Orders{});
    activate();
    // The order is closed and can't take the payment any more, yet she has paid. The receipt has
    // to stay.
    EXPECT_TRUE(hasReceipt());
}

TEST_F(Paying, ClosesAnotherOrderOfTheSameCourse) {
    QString other;
    // Orders course 106 a second time; it is also part of 7013. Once 7013 is paid, the service
    // closes this one.
    LXOrderAddCommand().startAddOrderWith(
        {.gids = "106"}, [&](auto* output, bool) { other = output->res["id"].toString(); });
    openPayScreen().tap("确认支付").pass(1s);
    EXPECT_TRUE(app.open(routes::OrderDetail{other}).shows("已关闭"));
}

TEST_F(Paying, AnEndedSessionLeavesTheReceiptToBeSentWhenTheStudentIsBack) {
    // The purchase is made, but the session has ended when the receipt is handed in. It is sent
    // after the next sign-in without another purchase.
    app.service().answer("/shop/pay/applecheck", R"({"state": -100000})");
    openStore().tap("确认支付").pass(1s);
    EXPECT_TRUE(hasReceipt());
    app.service().recover();
    EXPECT_TRUE(app.type("密码", "123456").tap("登录").pass(1s).shows("支付成功"));
    EXPECT_FALSE(hasReceipt());
}

TEST_F(Paying, APurchaseThatIsHeardOfLaterLeavesAGuestWhereHeIs) {
    buyUnheard();
    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    // A guest opens a page by a link. The purchase that turns up now must not put a sign-in in
    // front of it, and the receipt isn't sent without a session.
    openLink("velmar://?act=good_topic&id=106", app.pass(1s).screen());
    const auto* page = app.pass(1s).pass(1s).screen();
    activate();
    EXPECT_EQ(app.pass(1s).pass(1s).screen(), page);
    EXPECT_EQ(sent("/shop/pay/applecheck"), 0);
    EXPECT_TRUE(hasReceipt());
}

TEST_F(Paying, NothingIsPaidAfterTheSignInHasEnded) {
    app.service().trouble("/shop/pay/add", {.delay = 200});
    openPayScreen();
    touch("确认支付");
    waitFor([&] { return sent("/shop/pay/add") > 0; });
    // Ends the session while the payment is being registered. The answer that follows must not
    // start the partner.
    UserDataCenter::endSession();
    EXPECT_TRUE(app.settle().shows("确认支付"));
    EXPECT_EQ(sent("/partner/pay"), 0);
}

TEST_F(Paying, AnotherStudentsOrderOfTheSamePriceDoesNotTakeAnUnheardPurchase) {
    buyUnheard();
    app.service().trouble("/partner/store/unfinished", {.delay = 100});
    // Another student signs in and buys at the same price while the store's open purchases are
    // still being asked for. The old purchase has to end up as a receipt of student 1001.
    UserDataCenter::defaultCenter().uid = "1002";
    LXStoreObserver::buy("another", "1479.00");
    app.settle();
    EXPECT_TRUE(hasReceipt());
}

TEST_F(Paying, APurchaseThatWasNeverHeardOfSurvivesARestartAndAnotherUser) {
    buyUnheard();
    EXPECT_FALSE(hasReceipt());
    app.service().trouble("/partner/store/unfinished", {.refuse = true});
    app.restart().service().recover();

    UserDataCenter::defaultCenter().uid = "1002";
    // The store tells of the purchase while 1002 is signed in. It is stored for 1001, who made it,
    // and isn't sent in the other student's name.
    activate();
    EXPECT_TRUE(hasReceipt());
    EXPECT_EQ(sent("/shop/pay/applecheck"), 0);

    UserDataCenter::defaultCenter().uid = "1001";
    // With 1001 back, the receipt is sent, accepted and removed, and the order counts as paid.
    activate();
    EXPECT_FALSE(hasReceipt());
    EXPECT_TRUE(app.open(routes::OrderDetail{"7013"}).shows("已付款"));
}

} // namespace
