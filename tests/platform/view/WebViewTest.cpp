/*
 * Runs a WebView against a small HTTP server and checks how it treats links, headers, cookies,
 * keys and the windows that pages open. The server notes what it is asked for in requests and
 * answers from pages or, by default, with a page whose title begins with its path; the view
 * reports through callbacks into finished, progress and asked. A typical test stores markup, calls
 * open(), taps with touchUntil() and reads the title, the requests and canGoBack(). The engine
 * works in its own time, so steps wait for a condition, and what must not happen gets a short
 * while to show itself.
 */
#include "platform/view/web/WebView.h"

#include <gtest/gtest.h>

#include <QQuickWindow>
#include <QTcpServer>

#include "local-service/http/Http.h"
#include "platform/net/CookieStore.h"
#include "platform/view/base/Window.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/scroll/ScrollView.h"
#include "support/Hands.h"
#include "support/WaitFor.h"

using namespace std::chrono_literals;

namespace ui {
namespace {

using platform::CookieStore;

/// A page of a web site with links, and what the site was asked for.
struct WebViewTest : testing::Test {
    WebViewTest() {
        site.listen(QHostAddress::LocalHost);
        window.show({375, 667});
        // A field without a value is not to be sent; the first test looks for its absence.
        web->headers = [](const QUrl&) { return platform::Fields{{"X-App", "21"}, {"X-No", {}}}; };
        web->onFinish = [this] { ++finished; };
        web->onProgress = [this](double fraction) { progress << fraction; };
        // Notes each address the view asks about, cut to what follows scheme and host, so
        // student:course is noted as course.
        web->shouldLoad = [this](const QUrl& url) {
            asked << url.toString(QUrl::RemoveAuthority | QUrl::RemoveScheme);
            return !url.path().contains("forbidden");
        };
    }
    ~WebViewTest() override {
        web->removeFromSuperview();
        QCoreApplication::processEvents();
    }

    // The query steers the answer: link gives the target and a title such as /page to /next,
    // status the code. The cookie follows the path, so /first sets visit=first.
    static local::Answer page(const local::Request& request) {
        // Answered before the cookie is made, or the picture in each page would overwrite visit.
        if (request.path == "/picture" || request.path == "/favicon.ico") return {.status = 404};
        const QString title = request.path + (request.has("link") ? " to " + request["link"] : "");
        // The link leads on once: taps that a slow engine saves up would cancel the next load.
        return {.status = request.has("status") ? request["status"].toInt() : 200,
                .body = "<title>" + title.toUtf8() + "</title><img src=/picture>" +
                        "<body style='margin:0'><a href='" + request["link"].toUtf8() +
                        "' onclick='this.onclick = () => false' "
                        "style='display:block;height:300px;background:red'>link</a>",
                .headers = {{"Set-Cookie", "visit=" + request.path.mid(1).toUtf8()}}};
    }
    QUrl url(const QString& path) const {
        return QString("http://127.0.0.1:%1%2").arg(site.serverPort()).arg(path);
    }
    // Counts finishes and does not look at the title, so it also returns after a page that failed
    // to load.
    void open(const QString& path) {
        const int before = finished;
        web->load(url(path));
        waitFor([&] { return finished > before; });
    }
    /// The engine drops what comes before it has drawn the page.
    void touchUntil(const std::function<bool()>& happened) {
        // The condition is asked before each tap and again while waiting, so no tap follows once
        // it holds, and one with side effects may run many times. After 50 taps this returns
        // without a failure; the caller has to check.
        for (int tries = 0; tries < 50 && !happened(); ++tries) {
            window.touchBegan({100, 100});
            window.touchEnded({100, 100});
            happensWithin(450ms, happened); // longer than a double click takes
        }
    }
    // Gives the first request for a path. If there is none, an empty one is added and returned, so
    // an empty path means not asked yet. The reference points into requests and is good only until
    // the list changes.
    const local::Request& request(const QString& path) {
        for (const auto& each : requests)
            if (each.path == path) return each;
        return requests.emplace_back();
    }

    QList<local::Request> requests;
    QMap<QString, QByteArray> pages; // by path, in place of the usual one
    // Declared after requests and pages, so it is destroyed before what its handler uses.
    local::HttpServer site{[this](const local::Request& request) {
        requests << request;
        if (pages.contains(request.path)) return local::Answer{.body = pages[request.path]};
        return page(request);
    }};
    Window& window = Window::shared();
    WebView* web = window.rootView()->add<WebView>(QRectF(0, 0, 375, 667));
    QStringList asked;
    QList<double> progress;
    int finished = 0;
};

TEST_F(WebViewTest, OpensPagesWithTheHeadersAndCookiesOfTheApplication) {
    WebView::setUserAgentSuffix("; Student/1.0");
    QNetworkCookie session("session", "abc");
    session.setDomain("127.0.0.1");
    CookieStore::shared().set(session);

    open("/first");
    EXPECT_EQ(web->title(), "/first");
    EXPECT_EQ(request("/first").headers["x-app"], "21");
    EXPECT_FALSE(request("/first").headers.contains("x-no"));
    EXPECT_TRUE(request("/first").headers["user-agent"].endsWith("; Student/1.0"));
    EXPECT_EQ(request("/first").cookie("session"), "abc");
    // The fields go with the page only, not with what the page itself fetches.
    EXPECT_FALSE(request("/picture").headers.contains("x-app"));
    waitFor([&] { return CookieStore::shared().value(url("/"), "visit") == "first"; });

    CookieStore::shared().remove(url("/"), "session");
    open("/second");
    EXPECT_FALSE(request("/second").headers["cookie"].contains("session"));
    EXPECT_EQ(request("/second").cookie("visit"), "first");
    waitFor([&] { return CookieStore::shared().value(url("/"), "visit") == "second"; });
    EXPECT_EQ(CookieStore::shared().all().size(), 1);

    // The engine tells late of both, and neither comes back.
    for (const QByteArray value : {"third", "fourth"}) {
        auto cookie = CookieStore::shared().all().first();
        cookie.setValue(value);
        CookieStore::shared().set(cookie);
    }
    // Connected after both values were set, so whatever is noted in the next 300 ms is an echo
    // from the engine. Joined as text, it shows up in the failure message.
    QStringList later;
    CookieStore::shared().added.connect(web, [&](const auto& cookie) { later << cookie.value(); });
    CookieStore::shared().removed.connect(web, [&](const auto&) { later << "removed"; });
    runFor(300ms);
    EXPECT_EQ(later.join(", ").toStdString(), "");
    EXPECT_EQ(CookieStore::shared().value(url("/"), "visit"), "fourth");
}

TEST_F(WebViewTest, AsksBeforeItFollowsALink) {
    const auto follow = [&](const QString& link) {
        web->load(url("/page?link=" + link));
        waitFor([&] { return web->title() == "/page to " + link; });
        // Drops what loading the page itself has noted, so the result names only where the tap
        // leads.
        asked.clear();
        touchUntil([&] { return !asked.isEmpty(); });
        return asked.join(", ").toStdString();
    };
    EXPECT_FALSE(web->canGoBack());
    EXPECT_EQ(follow("/next"), "/next");
    waitFor([&] { return web->title() == "/next"; });
    EXPECT_TRUE(web->canGoBack());
    web->goBack();
    waitFor([&] { return web->title() == "/page to /next"; });

    EXPECT_EQ(follow("/forbidden"), "/forbidden");
    // shouldLoad lets this address pass, but the page must stay where it is all the same.
    EXPECT_EQ(follow("student:course"), "course"); // for the application itself
    EXPECT_EQ(web->title(), "/page to student:course");

    const auto before = web->url();
    web->load(QUrl("file:///etc/passwd"));
    EXPECT_EQ(web->url(), before);
}

TEST_F(WebViewTest, KeysMoveWhatIsSeenAndThePageAgainOnceItIsBack) {
    pages["/page"] = "<title>page</title><script>onkeydown = () => fetch('/key')</script>";
    // Each call clears the requests and presses the key anew, so an earlier fetch cannot answer
    // for a later press.
    const auto getsKeys = [&] {
        requests.clear();
        hands::press(Qt::Key_PageDown);
        return happensWithin(300ms, [&] { return !request("/key").path.isEmpty(); });
    };
    open("/page");
    touchUntil(getsKeys);

    // The list takes the place of the page; with the page hidden, the key has to scroll the list.
    auto* list = window.rootView()->add<ScrollView>(web->frame());
    list->setContentSize({375, 2000});
    web->setHidden(true);
    hands::press(Qt::Key_PageDown);
    EXPECT_TRUE(happensWithin(1s, [&] { return list->offset().y() > 0; }));

    list->removeFromSuperview();
    web->setHidden(false);
    // No tap here: showing the page again has to bring the keys back.
    EXPECT_TRUE(happensWithin(5s, getsKeys));
}

TEST_F(WebViewTest, AWindowThatComesLateLeavesTheKeysWhereTheyHaveGone) {
    pages["/page"] = "<a target=_blank href=/next style='position:fixed;inset:0'>";
    open("/page");
    progress.clear();
    // A progress of 0 marks the start of a load; the list was cleared after the page had finished,
    // so this is the one in the new window.
    touchUntil([&] { return progress.contains(0); });
    // Given up while the new window is still loading, so showing it must not take the keys back.
    web->giveUpKeys();
    waitFor([&] { return web->title() == "/next"; });
    EXPECT_TRUE(std::ranges::none_of(web->childItems(), &QQuickItem::hasActiveFocus));
}

TEST_F(WebViewTest, AFrameOpensNothingInPlaceOfThePageWithoutATouch) {
    const auto another = "http://localhost:" + QByteArray::number(site.serverPort());
    pages["/page"] =
        "<title>page</title><body style='margin:0'><iframe style='height:300px' src='" + another +
        "/frame'></iframe>";
    const QByteArray link = "<a id=a style='display:block;height:200px' href=/ad target=";
    for (const QByteArray frame : {
             "<script>window.open('/ad')</script>",
             "<script>top.location = '/ad'</script>",
             "<form id=a action=/ad target=_blank></form><script>a.submit()</script>",
         }) {
        pages["/frame"] = frame;
        open("/page");
        happensWithin(500ms, [&] { return web->title() != "page"; });
        EXPECT_EQ(web->title(), "page") << frame.toStdString();
    }
    for (const QByteArray target : {"_blank", "_blank rel=opener", "_top"}) {
        pages["/frame"] = link + target + ">ad</a><script>a.click()</script>";
        open("/page");
        happensWithin(500ms, [&] { return web->title() != "page"; });
        EXPECT_EQ(web->title(), "page") << target.toStdString();

        // A real touch on the very same link is allowed to lead away.
        touchUntil([&] { return web->title() != "page"; });
        waitFor([&] { return web->title() == "/ad"; });
    }
}

TEST_F(WebViewTest, AWindowOfAPartnerLiesOverThePageAndLeadsBackToIt) {
    // Closes the tag begun before it and stretches that element over the page, so a tap at (100,
    // 100) hits it.
    const QByteArray whole = " style='position:fixed;inset:0'>";
    const QByteArray field = "<input name=a value=1>";
    // A JavaScript string for document.write: a page that sends its form by itself as soon as it
    // is written into the new window.
    const QByteArray written = "`<form method=post action=/sent>" + field +
                               "</form><script>document.forms[0].submit()</` + `script>`";
    // Each entry reaches /sent with a=1 by another road: form targets, scripts, named windows, a
    // frame or a blank window written into. Inputs named target and submit hide the form's own
    // properties of these names from scripts. The loops that open 100 windows must still cause one
    // request.
    for (const auto& partner : {
             "<form method=post action=/sent target=_blank>" + field + "<button" + whole,
             "<form method=post action=/sent target=_blank>" + field +
                 "<input name=status value=402><button" + whole, // refused, on a page that says so
             "<form method=post action=/sent target=pay>" + field +
                 "<input name=target><input name=submit><button" + whole,
             "<form method=post action=/sent>" + field + "<button formtarget=_blank" + whole,
             "<form method=post action=/sent target=_blank>" + field +
                 "</form><a onclick='document.forms[0].submit()'" + whole,
             "<form method=post action=/sent target=pay>" + field +
                 "</form><a onclick=\"window.open('', 'pay'); document.forms[0].submit()\"" + whole,
             "<form method=post action=/sent target=pay>" + field +
                 "</form><a onclick=\"window.open('/wait', 'pay'); document.forms[0].submit()\"" +
                 whole,
             "<iframe width=300 height=300 srcdoc='<form method=post action=/sent target=_blank>" +
                 field + "<button style=position:fixed;inset:0>'></iframe>",
             "<a onclick=\"const pay = window.open(); pay.document.write('请稍候');"
             "setTimeout(() => pay.location = '/sent?a=1', 300)\"" +
                 whole,
             "<a onclick=\"window.open('about:blank').document.write(" + written + ")\"" + whole,
             "<a target=_blank href='/sent?a=1'" + whole,
             "<a target=_blank rel=opener href='/sent?a=1'" + whole,
             "<a onclick=\"for (let i = 0; i < 100; ++i) window.open('/sent?a=1')\"" + whole,
             "<a id=link target=_blank href='/sent?a=1'></a>"
             "<a onclick='for (let i = 0; i < 100; ++i) link.click()'" +
                 whole,
         }) {
        requests.clear();
        pages["/page"] = "<title>page</title>" + partner;
        open("/page");
        progress.clear();
        touchUntil([&] { return progress.contains(0); }); // or she would tap again, and pay twice
        waitFor([&] { return web->title() == "/sent"; });
        EXPECT_EQ(request("/sent")["a"], "1") << partner.toStdString();
        EXPECT_EQ(request("/sent").headers["x-app"], "21") << partner.toStdString();
        EXPECT_EQ(std::ranges::count(requests, "/sent", &local::Request::path), 1);
        // What lies beneath is kept, but only the visible window may be heard.
        for (const auto* window : web->childItems())
            EXPECT_EQ(window->property("audioMuted"), !window->isVisible());
        EXPECT_TRUE(web->canGoBack());
        web->goBack();
        // No waiting is needed, since the page was never unloaded; the count of one request for
        // /page confirms it.
        EXPECT_EQ(web->title(), "page") << partner.toStdString();
        EXPECT_FALSE(web->canGoBack());
        EXPECT_EQ(std::ranges::count(requests, "/page", &local::Request::path), 1);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // and its name is free
    }
}

// Each script opens a window that comes to no page of its own: closed again, written over, left to
// the application, refused by shouldLoad or an empty script link. refuse() then fetches an
// address, which tells the test that the handler has run.
TEST_F(WebViewTest, WhatComesToNothingLeavesThePageAsItWas) {
    int number = 0;
    for (const auto* script : {
             "const pay = open(''); pay.document.write('正在跳转…');"
             "setTimeout(() => { pay.close(); refuse() }, 300)",
             "open('/next').document.write('请稍候<img src=/picture>'); refuse()",
             "open('student:course'); refuse()",
             "open('/forbidden'); refuse()",
             "link.click(); refuse()",
         }) {
        // Numbered, because requests is not cleared between rounds and an old entry would end the
        // wait at once.
        const auto refused = "/refused" + QByteArray::number(++number);
        pages["/page"] =
            "<title>page</title><a id=link target=_blank href='javascript:;'></a>"
            "<script>const refuse = () => fetch('" +
            refused + "'); onclick = () => {" + script + "}</script>";
        open("/page");
        touchUntil([&] { return !request(refused).path.isEmpty(); });
        waitFor([&] { return progress.last() == 1; });
        EXPECT_EQ(web->title(), "page") << script;
        EXPECT_FALSE(web->canGoBack()) << script;
    }
}

TEST_F(WebViewTest, AFormForAFrameWithinAFrameGoesThere) {
    // The frame named part sits inside another frame; if its name were not found there, the form
    // would open a new window.
    pages["/page"] =
        "<title>page</title><iframe hidden srcdoc='<iframe name=part></iframe>'></iframe>"
        "<form action=/sent target=part><button style='position:fixed;inset:0'>";
    open("/page");
    touchUntil([&] { return !request("/sent").path.isEmpty(); });
    happensWithin(300ms, [&] { return web->title() != "page"; });
    EXPECT_EQ(web->title(), "page");
    EXPECT_FALSE(web->canGoBack());
}

TEST_F(WebViewTest, TheWayBackThroughManyWindowsEndsWhereSheBegan) {
    // Each page leads to its own title plus one more sign, page+ to /page++, and its link works
    // once, so taps too many open no second window.
    const auto link = [](const QByteArray& title) {
        return "<title>" + title +
               "</title><a target=_blank onclick='this.onclick = () => false' " + "href='/" +
               title + "+' style='position:fixed;inset:0'>";
    };
    QByteArray title = "page";
    pages["/page"] = link(title);
    open("/page");
    for (int i = 0; i < 12; ++i) {
        title += "+";
        pages["/" + title] = link(title);
        touchUntil([&] { return web->title() == title; });
    }
    // Twelve windows after the first page make 13, but at most 10 items are kept, so some have to
    // go. The first page must still be reached, as the way back shows.
    EXPECT_LE(web->childItems().size(), 10);
    while (web->canGoBack()) web->goBack();
    EXPECT_EQ(web->title(), "page");
}

TEST_F(WebViewTest, ADoubleClickSendsAFormOnceAndPressesNothingOnTheNextPage) {
    const QByteArray whole = " style='position:fixed;inset:0'>";
    // The whole answer is a link to /paid, so a stray click on it would show in the title.
    pages["/pay"] = "<title>pay</title><a href=/paid" + whole;
    site.setTrouble("/pay", {.delay = 500});
    const auto hasPaid = [&] { return web->title() == "/paid"; };
    const auto click = [&] {
        window.touchBegan({100, 100});
        window.touchEnded({100, 100});
        EXPECT_FALSE(happensWithin(200ms, hasPaid));
    };
    for (const QByteArray target : {"_blank", "_self"}) {
        pages["/page"] = "<title>page</title><form method=post action=/pay target=" + target +
                         "><button" + whole;
        open("/page");
        requests.clear();
        // With the clock held all clicks fall into one moment and count as one multiple click,
        // though the test really takes longer.
        platform::Clock::hold(QDateTime::currentDateTime());
        platform::Clock::advance(1s); // since the last touch
        touchUntil([&] { return !request("/pay").path.isEmpty(); });
        while (web->title() != "pay") click();
        // Now the clicks meet the pay page, and none may follow its link.
        for (int i = 0; i < 5; ++i) click();
        EXPECT_EQ(std::ranges::count(requests, "/pay", &local::Request::path), 1);
        platform::Clock::release();
        touchUntil(hasPaid);
        EXPECT_TRUE(hasPaid()) << target.toStdString();
    }
}

TEST_F(WebViewTest, ADoubleClickSendsAFormOnceAlsoWhereAFrameShowsTheAnswer) {
    pages["/page"] =
        "<title>page</title><iframe name=bank></iframe><form method=post action=/pay target=bank>"
        "<button style='position:fixed;inset:0'>";
    open("/page");
    platform::Clock::hold(QDateTime::currentDateTime());
    platform::Clock::advance(1s); // since the last touch
    const auto sent = [&] { return std::ranges::count(requests, "/pay", &local::Request::path); };
    touchUntil([&] { return sent() > 0; });
    // The first round falls into the same moment as the tap that sent the form, so the count stays
    // 1. Then the clock moves on by a second, the next touch is a click of its own, and the count
    // becomes 2.
    for (const int times : {1, 2}) {
        window.touchBegan({100, 100});
        window.touchEnded({100, 100});
        happensWithin(500ms, [&] { return sent() > times; });
        EXPECT_EQ(sent(), times);
        platform::Clock::advance(1s);
    }
    platform::Clock::release();
}

TEST_F(WebViewTest, AFirstPageThatFailedIsLoadedAgain) {
    const auto loadAgain = [this] { web->loadAgain([](const QUrl&) { return false; }); };
    site.setTrouble("/page", {.refuse = true});
    open("/page");
    site.clearTroubles();
    loadAgain();
    waitFor([&] { return web->title() == "/page"; });
    runFor(300ms);
    loadAgain();
    runFor(300ms);
    // The refused attempt never reached the handler that fills requests, the first loadAgain did,
    // and the second leaves the loaded page alone: one request in all.
    EXPECT_EQ(std::ranges::count(requests, "/page", &local::Request::path), 1);
}

TEST_F(WebViewTest, TheWayBackCanBeTakenInHaste) {
    for (const auto* path : {"/first", "/second", "/third"}) open(path);
    window.touchBegan({100, 500}); // which leads nowhere
    window.touchEnded({100, 500});
    auto* back = window.rootView()->add<Button>(QRectF(0, 0, 40, 40));
    back->onTap = [this] { web->goBack(); };
    // Both taps on the button fall into one moment, and still each has to lead back by one page,
    // unlike a double click within a page.
    platform::Clock::hold(QDateTime::currentDateTime());
    for (const auto* path : {"/second", "/first"}) {
        window.touchBegan({20, 20});
        window.touchEnded({20, 20});
        waitFor([&] { return web->title() == path; });
    }
    platform::Clock::release();
    back->removeFromSuperview();
}

TEST_F(WebViewTest, AWindowAnswersItsOpenerAndCloses) {
    pages["/page"] =
        "<title>page</title><script>onmessage = event => document.title = event.data</script>"
        "<a target=_blank rel=opener style='position:fixed;inset:0' href='http://localhost:" +
        QByteArray::number(site.serverPort()) + "/sign-in'>"; // another site
    pages["/sign-in"] =
        "<title>sign-in</title><script>onclick = () => {"
        "opener.postMessage('signed in', '*'); close() }</script>";
    open("/page");
    // True when the visible window has the keys and none of the hidden ones does.
    const auto takesKeys = [&] {
        return std::ranges::all_of(web->childItems(), [](const auto* window) {
            return window->hasActiveFocus() == window->isVisible();
        });
    };
    touchUntil([&] { return web->title() == "sign-in"; });
    EXPECT_TRUE(takesKeys());
    touchUntil([&] { return web->title() == "signed in"; });
    EXPECT_FALSE(web->canGoBack());
    EXPECT_TRUE(takesKeys());
}

TEST_F(WebViewTest, AWindowOutlivesThePageThatOpenedItAndClosed) {
    const QByteArray whole = "style='position:fixed;inset:0'>";
    pages["/page"] = "<title>page</title><a onclick=\"window.open('/between')\"" + whole;
    pages["/between"] =
        "<title>between</title><a onclick=\"window.open('/last'); window.close();"
        "setTimeout(alert, 100)\"" +
        whole; // nobody would answer
    pages["/last"] =
        "<title>last</title><script>onclick = () => document.title = 'tapped'</script>";
    open("/page");
    touchUntil([&] { return web->title() == "between"; });
    touchUntil([&] { return web->title() == "last"; });
    // Longer than the 100 ms after which the closed page would show its alert.
    runFor(300ms);
    for (int x = 10; x < 100; ++x) { // the mouse passes over it
        QMouseEvent move(QEvent::MouseMove, QPointF(x, 100), QPointF(x, 100), Qt::NoButton,
                         Qt::NoButton, Qt::NoModifier);
        QCoreApplication::sendEvent(window.quickWindow(), &move);
        QCoreApplication::processEvents();
    }
    touchUntil([&] { return web->title() == "tapped"; });
    // The window in between has closed, so one step leads from the last to the first page.
    web->goBack();
    EXPECT_EQ(web->title(), "page");
}

} // namespace
} // namespace ui
