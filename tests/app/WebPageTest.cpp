/*
 * Opens web pages of the local service in the real web engine and checks how they and the
 * application work together: headers and cookies, links back into the application, new windows,
 * dialogs, file choice and reloads after a new sign-in. The fixture opens a page through a link,
 * waits for the request at the service, and taps until the page reacts, because the engine works
 * in its own real time. Stored cookies, the server configuration and the recorded requests are the
 * shared state through which a test sees the outcome.
 */
#include <gtest/gtest.h>

#include <QDir>

#include "api/client/LXSettings.h"
#include "api/client/ServerConfig.h"
#include "api/client/UserDataCenter.h"
#include "app/Links.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/CookieStore.h"
#include "support/App.h"
#include "support/WaitFor.h"

namespace {

/// Web pages of the service, opened by links.
class WebPage : public testing::Test {
protected:
    void follow(const QString& link) {
        openLink(link, AppDelegate::shared().visibleScreen());
        app.pass(1s);
    }
    // The port is that of the running service, while the host can be chosen. One service can thus
    // play several domains.
    QString url(const QString& path, const QString& host = "127.0.0.1") {
        return "http://" + host + ":" + app.service().address().section(':', 1) + path;
    }
    static void letTheEngineTell() { runFor(300ms); } // of a cookie that is set or removed
    void waitForTitle(const QString& title) {
        app.until([&] { return app.screen()->title() == title; });
    }
    /// What the service was asked for when the page was opened.
    local::Request open(const QString& page) {
        // Older requests are forgotten first, so the one returned belongs to this opening. It is
        // found by the path alone; a query in the address plays no part.
        app.service().forgetRequests();
        follow(page);
        const auto path = QUrl(page).path();
        app.until([&] { return !app.service().requests(path).isEmpty(); });
        return app.service().requests(path).first();
    }
    /// The engine drops touches that come before it has drawn the page.
    void tapUntil(const std::function<bool()>& happened) {
        // A default time point lies far in the past, so the first tap comes without delay. Later
        // ones follow after more than two real seconds, and the condition is asked before each of
        // them.
        auto tapped = std::chrono::steady_clock::time_point();
        app.until([&] {
            if (happened()) return true;
            if (std::chrono::steady_clock::now() - tapped > 2s) {
                app.pass(500ms); // longer than a double click takes
                hands::tap({187, 400});
                tapped = std::chrono::steady_clock::now();
            }
            return false;
        });
        app.pass(1s);
    }
    /// Opens a page that is nothing but this text.
    void openHtml(const QByteArray& html) {
        // The path is the same for each such page, so a new text also replaces what a reload of an
        // older page would get.
        app.service().answer("/page", local::Answer{.body = html});
        open(url("/page"));
    }
    /// On a page in front, from which she comes back to this one.
    void signInElsewhere() {
        // The log is cleared after the new sign-in and before the way back, so what it holds
        // afterwards was requested because of the return.
        app.open(routes::Cart{});
        UserDataCenter::beginSigningIn();
        app.service().forgetRequests();
        tapBack();
    }
    void tapBack() { app.pass(500ms).tap(QPointF(18, 42)); } // never a half of a double click

    App app{{.signedIn = true}};
};

TEST_F(WebPage, SeesTheSameClientAsTheServiceDoes) {
    const auto session = UserDataCenter::session();
    auto request = open(url("/misc/siteinfo/agreement"));
    EXPECT_EQ(request.headers["qp-appvers"], "5");
    EXPECT_EQ(request.headers["qp-year"], UserDataCenter::defaultCenter().year);
    EXPECT_FALSE(request.headers.contains("qp-ukey"));
    EXPECT_TRUE(request.headers["user-agent"].contains("; Corvina VozUre/1.0 (Corvina-IOS/"));
    EXPECT_EQ(request.headers["cookie"], "YFE_pfyp=" + session);
    waitForTitle("用户协议");

    // Another domain of the service, and one that only looks like it.
    auto config = LXGetConfig();
    // The empty entry between the commas must not count as a domain, since an empty ending would
    // fit any host.
    config["domain"] = "127.0.0.1,,study.localhost";
    platform::writePropertyList(serverConfigPath(), config);
    EXPECT_EQ(open(url("/user/look", "www.study.localhost")).cookie("YFE_pfyp"), session);
    // This host ends in the same letters but is no subdomain, and the name in its query must not
    // help it either.
    EXPECT_EQ(open(url("/user/look?study.localhost", "mystudy.localhost")).cookie("YFE_pfyp"), "");

    // The service may renew the session with any answer, also while the page is open.
    auto& store = platform::CookieStore::shared();
    // One copy is renewed, for the first host. The check below reads it for the other domain, so
    // the new value must reach the whole service.
    auto renewed = store.cookiesForUrl(QUrl(url("/"))).first();
    renewed.setValue("renewed");
    store.set(renewed);
    EXPECT_EQ(store.value(QUrl(url("/", "www.study.localhost")), "YFE_pfyp"), "renewed");

    UserDataCenter::endSession();
    request = open(url("/find/stories", "www.study.localhost"));
    // Without a session the cookie and the year disappear, but the application's version is still
    // sent.
    EXPECT_FALSE(request.headers.contains("cookie"));
    EXPECT_FALSE(request.headers.contains("qp-year"));
    EXPECT_EQ(request.headers["qp-appvers"], "5");
}

TEST_F(WebPage, SendsFormsAndGoesBackPageByPage) {
    // The button covers the whole page, so the fixed point that tapUntil touches hits it. Other
    // pages below use the same trick.
    openHtml(
        "<title>留言</title><form method=post action=/service/message>"
        "<input type=hidden name=text value='何时开课？'>"
        "<button style='position:fixed;inset:0'>");
    waitForTitle("留言");
    tapUntil([&] { return app.screen()->title() == "已收到您的留言"; });
    const auto sent = app.service().requests("/service/message").first();
    EXPECT_EQ(sent["text"], "何时开课？");
    // The client's headers go with a posted form too, not just with the first load.
    EXPECT_EQ(sent.headers["qp-appvers"], "5");

    // The first step back stays in the web page and returns to the form; the second leaves the
    // screen.
    tapBack();
    waitForTitle("留言");
    tapBack();
    EXPECT_EQ(app.screenName(), "LXStudyMainViewController");
}

TEST_F(WebPage, LeadsBackIntoTheApplicationAndStays) {
    openHtml(
        "<title>活动</title><a style='position:fixed;inset:0' href='velmar://?act=cart&msg=课'>");
    tapUntil([&] { return app.screenName() == "LXShoppingCartViewController"; });
    tapBack();
    EXPECT_EQ(app.screen()->title(), "活动");
    // Coming back from the cart must not load the page again, or its state would be lost.
    EXPECT_EQ(app.service().requests("/page").size(), 1);

    app.open(routes::Cart{});
    // With another sign-in the shown page is out of date, so this time the way back does load it:
    // 2 requests.
    UserDataCenter::beginSigningIn(); // which the page knows nothing of
    tapBack();
    app.until([&] { return app.service().requests("/page").size() == 2; });
}

TEST_F(WebPage, WhatAFrameOpensGoesTheSameWayAndNeverToTheDesktop) {
    // The frame and not the page itself changes its location, which the engine reports separately.
    // The link must reach the application all the same.
    openHtml(
        "<iframe hidden></iframe><a style='position:fixed;inset:0' "
        "onclick=\"frames[0].location = 'velmar://?act=cart'\">");
    tapUntil([&] { return app.screenName() == "LXShoppingCartViewController"; });
}

TEST_F(WebPage, LeadsOnWithoutATapOnlyOnceAndOnlyWhileItIsInFront) {
    // Asks for the link again and again, and tells the service each time.
    const auto insist = [&](const QString& link) {
        // The attempt is repeated every 20 milliseconds. The request for /beat that follows proves
        // that the script is running, so a missing screen means a refusal and not a page that
        // stands still.
        openHtml(
            "<iframe hidden></iframe><script>setInterval(() => {"
            "frames[0].location = '" +
            link.toUtf8() + "'; fetch('/beat')}, 20)</script>");
    };
    const auto waitForBeats = [&] {
        // More than ten new beats stand for as many further attempts, and the second after them
        // gives a screen the time to appear.
        app.service().forgetRequests();
        app.until([&] { return app.service().requests("/beat").size() > 10; }).pass(1s);
    };
    const auto depth = [&] { return app.screen()->navigation()->screens().size(); };

    // The page that it opens is the same one, which the student didn't open.
    insist("velmar://?act=h5&url=" + QUrl::toPercentEncoding(url("/page")));
    // The first screen, the page and the copy it opened make 3. The copy tries the same and must
    // not get a fourth.
    app.until([&] { return depth() == 3; });
    waitForBeats();
    EXPECT_EQ(depth(), 3u);
    tapBack();
    // The first page is in front again, but it has led on once already, so the depth stays at 2
    // until a tap allows it anew.
    waitForBeats();
    EXPECT_EQ(depth(), 2u);
    tapUntil([&] { return depth() > 2; });
    tapBack();

    app.screen()->navigation()->popToRoot(false);
    insist("velmar://?act=cart");
    // The coupon list covers the page, whose script keeps running behind it. None of its attempts
    // may put a screen on top.
    follow("velmar://?act=coupon");
    const auto covered = depth();
    waitForBeats();
    EXPECT_EQ(depth(), covered);
}

TEST_F(WebPage, ASlowPaymentCheckLeadsBackEachTime) {
    // Holds the way to answer a request that the service keeps open, and is empty while none
    // waits.
    local::Reply reply;
    app.service().answer("/check", local::Answer{.later = [&](const auto& way) { reply = way; }});
    openHtml(
        "<title>支付</title><iframe hidden></iframe><script>onclick = async () => {"
        "await fetch('/check'); frames[0].location = 'velmar://?act=cart' }</script>");
    for (int times = 0; times < 3; ++times) {
        tapUntil([&] { return reply != nullptr; });
        // The tap is long past when the answer comes, and the link that follows must still count
        // as wanted by the student.
        app.pass(20s);
        // The variable is emptied before the answer is sent, so the next round waits for its own
        // request instead of using this one twice.
        std::exchange(reply, nullptr)({});
        app.until([&] { return app.screenName() == "LXShoppingCartViewController"; }).pass(1s);
        tapBack();
        EXPECT_EQ(app.screen()->title(), "支付");
    }
}

TEST_F(WebPage, AScriptCannotReadTheCopyOfAHiddenCookie) {
    auto& store = platform::CookieStore::shared();
    auto cookie = store.all().first();
    // HttpOnly keeps a cookie from scripts. The mark has to be carried over to the copy that the
    // engine gets for another host of the service.
    cookie.setHttpOnly(true);
    store.set(cookie);
    auto config = LXGetConfig();
    config["domain"] = "study.localhost";
    platform::writePropertyList(serverConfigPath(), config);
    app.service().answer(
        "/page", local::Answer{.body = "<script>document.title = `[${document.cookie}]`</script>"});
    // The service does receive the cookie, so the empty result below cannot come from a cookie
    // that was never there.
    EXPECT_EQ(open(url("/page", "www.study.localhost")).cookie("YFE_pfyp"), cookie.value());
    // The brackets tell an empty cookie string from a title that the script has not set yet.
    app.until([&] { return app.screen()->title().startsWith('['); });
    EXPECT_EQ(app.screen()->title(), "[]");
}

TEST_F(WebPage, TheSignInIsNotSentInTheClearWhereTheServiceIsEncrypted) {
    // Names that end in "localhost" won't do: the engine trusts them also without encryption.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--host-resolver-rules=\"MAP *.test 127.0.0.1\"");
    // This gives plain.test an unencrypted site of the service, and safe.test has none. That is
    // why the unencrypted page below gets the session for the first domain and not for the second.
    platform::setSetting("mobileSite", "http://m.plain.test");
    auto& store = platform::CookieStore::shared();
    for (const QString domain : {"plain.test", "safe.test"}) {
        auto config = LXGetConfig();
        config["apiUrl"] = "https://api." + domain;
        config["domain"] = domain;
        platform::writePropertyList(serverConfigPath(), config);
        const QUrl service(config["apiUrl"].toString());
        // The cookie comes once without a domain of its own and once with one, and both kinds have
        // to end up the same.
        for (const QString& ownDomain : {QString(), "." + domain}) {
            QNetworkCookie cookie("YFE_pfyp", "secret");
            cookie.setDomain(ownDomain);
            store.setCookiesFromUrl({cookie}, service);
            // Even on the very host that set it, the store does not give the cookie out for an
            // unencrypted address.
            EXPECT_EQ(store.value(QUrl("http://" + service.host()), "YFE_pfyp"), QString());

            const auto request = open(url("/user/look", "www." + domain));
            EXPECT_EQ(request.cookie("YFE_pfyp"), domain == "plain.test" ? "secret" : "");
            EXPECT_EQ(store.value(QUrl("https://www." + domain), "YFE_pfyp"), "secret");
            EXPECT_EQ(UserDataCenter::session(), "secret");
            // The next round sets the same value, so a leftover of this one would hide a failure.
            // The engine also needs a moment to drop its copy.
            UserDataCenter::endSession();
            letTheEngineTell();
        }
    }
}

TEST_F(WebPage, AnUnencryptedOneSignsNobodyInAtAnEncryptedService) {
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--host-resolver-rules=\"MAP *.test 127.0.0.1\"");
    UserDataCenter::endSession();
    auto config = LXGetConfig();
    config["apiUrl"] = "https://api.safe.test";
    config["domain"] = "safe.test";
    platform::writePropertyList(serverConfigPath(), config);
    const auto page = url("/page", "www.safe.test");
    // One cookie is meant for the whole domain, the other for a longer path. The second would win
    // for addresses below /user if it counted there.
    app.service().answer("/page",
                         local::Answer{.headers = {{"Set-Cookie", "YFE_pfyp=his; domain=safe.test"},
                                                   {"Set-Cookie", "YFE_pfyp=his; path=/user"}}});
    auto& store = platform::CookieStore::shared();
    open(page);
    // The store does take the cookie for the page that set it, so the check of the sign-in below
    // tests the distinction and not a cookie that got lost.
    app.until([&] { return store.value(QUrl(page), "YFE_pfyp") == "his"; });
    open(page);
    EXPECT_FALSE(UserDataCenter::defaultCenter().isLogined());

    // Nor does it take her for somebody else once she has signed in.
    letTheEngineTell();
    // The real sign-in comes from the encrypted address and has to prevail over what the page left
    // in the store and in the engine.
    store.setCookiesFromUrl({QNetworkCookie("YFE_pfyp", "hers")}, QUrl("https://api.safe.test"));
    EXPECT_EQ(open(url("/user/look", "www.safe.test")).cookie("YFE_pfyp"), "");
    letTheEngineTell();
    EXPECT_EQ(UserDataCenter::session(), "hers");
    // Asked for below /user, where the other cookie had the more specific path.
    EXPECT_EQ(store.value(QUrl("https://www.safe.test/user"), "YFE_pfyp"), "hers");
}

TEST_F(WebPage, ARenewedSignInStaysSecure) {
    auto& store = platform::CookieStore::shared();
    auto cookie = store.all().first();
    // The answer below renews the value without the Secure attribute. The stored cookie has to
    // keep the mark, or the new session could travel unencrypted.
    cookie.setSecure(true);
    store.set(cookie);
    app.service().answer(
        "/page", local::Answer{.headers = {{"Set-Cookie", "YFE_pfyp=renewed; Max-Age=86400"}}});
    open(url("/page"));
    app.until([&] { return store.all().first().value() == "renewed"; });
    EXPECT_TRUE(store.all().first().isSecure());
}

TEST_F(WebPage, APageThatLeadsBackToItselfCanBeClosed) {
    // Each step back adds a new entry to the history, so going back never gets out of this page.
    // The button that closes the screen is the way left.
    openHtml(
        "<title>活动</title><script>const stay = () => history.pushState(0, '');"
        "onpopstate = stay; onclick = stay</script>");
    const auto depth = app.screen()->navigation()->screens().size();
    waitForTitle("活动");
    const auto isClosed = [&] { return app.screen()->navigation()->screens().size() < depth; };
    tapUntil([&] {
        // Tapped on each round, since the button may come late. The taps of tapUntil meanwhile
        // make the page fill its history.
        app.tap(QPointF(60, 42)); // the button that closes, once it is there
        return isClosed();
    });
    EXPECT_TRUE(isClosed());
}

TEST_F(WebPage, ANewWindowShowsOnlyWebPages) {
    // pop() takes from the end: the first tap tries the data address, the second the script, and
    // the third falls back to the calendar. stopPropagation keeps the click that the script makes
    // from running the handler again.
    openHtml(
        "<script>const links = ['javascript:;', 'data:text/html,<title>冒充</title>'];"
        "onclick = () => { link.href = links.pop() ?? '/find/calendar'; link.click() }</script>"
        "<a id=link target=_blank onclick='event.stopPropagation()'></a>");
    tapUntil([&] { return !app.screen()->title().isEmpty(); });
    // The title stayed empty until a web page came. Had the data address opened, its own title
    // would stand here.
    EXPECT_EQ(app.screen()->title(), "备考日历");
}

TEST_F(WebPage, AsksItsQuestionsInAnAlertButNotForEver) {
    openHtml("<script>document.title = confirm('参加活动？') ? '参加' : '不参加'</script>");
    app.until([&] { return app.shows("参加活动？"); }).tap("确定");
    waitForTitle("参加");

    // The test agrees each time, so the loop can end only when the question is answered with no on
    // the student's behalf.
    openHtml("<script>while (confirm('再想想')); document.title = '算了'</script>");
    app.until([&] {
        if (app.shows("再想想")) app.tap("确定");
        return app.screen()->title() == "算了";
    });
}

TEST_F(WebPage, AWindowStaysUntilItsMessageIsRead) {
    // Otherwise the question stops the other page, too.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--site-per-process");
    app.service().answer("/pay", local::Answer{.body = "<script>alert('支付失败')</script>"});
    // The window's address names another host than its opener's. With the flag above they run
    // apart, so the opener's timer goes on while the message blocks the window.
    openHtml("<title>订单</title><script>onclick = () => { const pay = open('" +
             url("/pay", "localhost").toUtf8() +
             "'); setTimeout(() => { pay.close(); fetch('/closed') }, 1000) }</script>");
    tapUntil([&] { return app.shows("支付失败"); });
    app.until([&] { return !app.service().requests("/closed").isEmpty(); }).pass(1s);
    // The opener has closed the window already, but its message is unread, so the order must not
    // be in front yet.
    EXPECT_NE(app.screen()->title(), "订单");
    app.tap("确定");
    waitForTitle("订单");
}

TEST_F(WebPage, IsGivenAPictureOfTheAlbum) {
    QDir().mkpath(platform::picturesFolder());
    QImage picture(3000, 2000, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.save(platform::picturesFolder() + "/trip.jpg");
    openHtml(
        "<form method=post enctype=multipart/form-data action=/sent><input type=file name=file "
        "style='position:fixed;inset:0' onchange='this.form.submit()'>");
    // Cancelling comes first: the engine has to be told of it, or the page could not ask for a
    // file a second time.
    for (const QString choice : {"取消", "从相册选择"}) {
        tapUntil([&] { return app.shows("从相册选择"); });
        app.tap(choice).pass(1s);
    }
    // Taps the picture in the album. Choosing it fires the change event, which submits the form.
    app.tap(QPointF(40, 100)).until([&] { return !app.service().requests("/sent").isEmpty(); });
    const auto sent = app.service().requests("/sent").first().files["file"];
    // The picture is sent smaller and with its proportions kept: 3000 x 2000 becomes 750 x 500, a
    // quarter of each side.
    EXPECT_EQ(QImage::fromData(sent, "jpg").size(), QSize(750, 500));
}

TEST_F(WebPage, ANewWindowBelongsToThePage) {
    const auto page = [](const QByteArray& title) {
        return local::Answer{.body = "<title>" + title +
                                     "</title><a target=_blank href=/pay "
                                     "style='position:fixed;inset:0'>"};
    };
    app.service().answer("/pay", page("支付"));
    app.service().answer("/order", page("订单"));
    const auto depth = app.screen()->navigation()->screens().size();
    open(url("/order"));
    tapUntil([&] { return !app.service().requests("/pay").isEmpty(); });
    waitForTitle("支付");
    // The first load of a new window carries the client's headers as well.
    EXPECT_EQ(app.service().requests("/pay").first().headers["qp-appvers"], "5");

    signInElsewhere();
    // Both are loaded anew after the sign-in, also the page that is covered by the window.
    for (const auto* path : {"/pay", "/order"})
        app.until([&] { return !app.service().requests(path).isEmpty(); });

    tapBack();
    waitForTitle("订单");
    tapUntil([&] { return app.screen()->title() == "支付"; });
    app.tap(QPointF(60, 42)); // the button that closes
    // Closing takes the window and the page that opened it away together, back to the depth before
    // both.
    EXPECT_EQ(app.screen()->navigation()->screens().size(), depth);
}

TEST_F(WebPage, ANewSignInLeavesPagesOfOthersAsTheyAre) {
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--host-resolver-rules=\"MAP *.test 127.0.0.1\"");
    // Each page is one big button that posts to the next in a new window. A post must not be
    // repeated lightly, which makes an unwanted reload matter here.
    const auto page = [&](const QByteArray& title, const QString& next) {
        return local::Answer{.body = "<title>" + title +
                                     "</title><form method=post target=_blank action='" +
                                     next.toUtf8() + "'><button style='position:fixed;inset:0'>"};
    };
    local::Reply reply;
    // The chain alternates: order and receipt belong to the service, pay and late to another host.
    app.service().answer("/order", page("订单", url("/pay", "pay.test")));
    app.service().answer("/pay", page("支付", url("/receipt")));
    app.service().answer("/receipt", page("收据", url("/late", "pay.test")));
    app.service().answer("/late", local::Answer{.later = [&](const auto& way) { reply = way; }});
    open(url("/order"));
    for (const QString title : {"支付", "收据"})
        tapUntil([&] { return app.screen()->title() == title; });
    // The last window is still loading when the sign-in changes, because its answer is held back.
    tapUntil([&] { return reply != nullptr; });

    signInElsewhere();
    for (const auto* path : {"/order", "/receipt"})
        app.until([&] { return !app.service().requests(path).isEmpty(); });
    // The load that was under way has to go through; stopping or repeating it would lose the
    // result of the payment.
    reply({.body = "<title>已支付</title>"});
    waitForTitle("已支付");
    // The log was cleared at the sign-in, so empty means that neither foreign page was asked for
    // again.
    EXPECT_TRUE(app.service().requests("/pay").isEmpty());
    EXPECT_TRUE(app.service().requests("/late").isEmpty());
}

TEST_F(WebPage, AHeaderWithALineBreakIsLeftOut) {
    // Sent as it is, the value would end its header and begin another one. The other headers must
    // still go out.
    UserDataCenter::defaultCenter().year = "2019\r\nX-Other: 1";
    const auto request = open(url("/find/calendar"));
    EXPECT_FALSE(request.headers.contains("x-other"));
    EXPECT_EQ(request.headers["qp-appvers"], "5");
}

} // namespace
