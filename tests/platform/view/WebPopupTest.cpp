/*
 * Tests the list that a select field of a web page opens as a window above that of the
 * application. The fixture serves one page from body; open() fills it, loads it and taps the field
 * until the list is there, and the tests then send wheel, mouse or finger events. What was picked
 * comes back through the page's title, which onchange sets to the chosen value, so a title of page
 * means that nothing has been picked.
 */
#include <gtest/gtest.h>

#include <QTcpServer>

#include "local-service/http/Http.h"
#include "platform/view/web/WebView.h"
#include "support/Finger.h"

using namespace std::chrono_literals;

namespace ui {
namespace {

// An option without a value attribute has its text as value, so picking the last one sets the
// title to 30.
const QByteArray choices = [] {
    QByteArray options;
    for (int i = 1; i <= 30; ++i) options += "<option>" + QByteArray::number(i);
    return options;
}();

/// A page with one field, which opens a list. Its title says what was chosen.
struct WebPopupTest : testing::Test {
    WebPopupTest() {
        site.listen(QHostAddress::LocalHost);
        window.show({320, 568});
    }
    ~WebPopupTest() override {
        web->removeFromSuperview();
        QCoreApplication::processEvents();
        // Without a running event loop processEvents leaves DeferredDelete events alone, so
        // objects marked with deleteLater go here.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    // A hidden list counts as none. Callers ask again before each use, since an event they send
    // may close it.
    QQuickWindow* popup() const {
        const auto all = window.quickWindow()->findChildren<QQuickWindow*>();
        return all.isEmpty() || !all.first()->isVisible() ? nullptr : all.first();
    }
    /// The engine drops what comes before it has drawn the page.
    void open(const QByteArray& field, const QPointF& at) {
        body =
            "<title>page</title><meta charset=utf-8><body style='margin:0'"
            " onchange='document.title = event.target.value'>" +
            field;
        web->load(QString("http://127.0.0.1:%1/").arg(site.serverPort()));
        // The title may still be the last choice, such as 30, so this keeps the taps off the
        // former page.
        waitFor([this] { return web->title() == "page"; });
        for (int tries = 0; tries < 50 && !popup(); ++tries) {
            window.touchBegan(at);
            window.touchEnded(at);
            happensWithin(500ms, [this] { return popup(); });
        }
        ASSERT_TRUE(popup()) << field.toStdString();
        runFor(500ms); // no double click, and it is drawn
    }
    void click(const QPointF& at) {
        for (auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            if (!popup()) return;
            const auto held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
            QMouseEvent event(type, at, at, popup()->mapToGlobal(at), Qt::LeftButton, held,
                              Qt::NoModifier);
            // While a test holds the clock, these events bear one time, however long the run
            // takes.
            event.setTimestamp(now());
            QCoreApplication::sendEvent(popup(), &event);
        }
    }
    void turnWheelToTheEnd() {
        for (int i = 0; i < 20 && popup(); ++i) {
            const QPointF at(10, 100);
            QWheelEvent event(at, popup()->mapToGlobal(at), {}, {0, -120}, Qt::NoButton,
                              Qt::NoModifier, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(popup(), &event);
            runFor(50ms);
        }
        runFor(500ms);
        ASSERT_TRUE(popup());
    }
    static quint64 now() {
        return quint64(
            std::chrono::floor<std::chrono::milliseconds>(platform::Clock::now().time_since_epoch())
                .count());
    }

    QByteArray body;
    local::HttpServer site{[this](const local::Request&) { return local::Answer{.body = body}; }};
    Window& window = Window::shared();
    WebView* web = window.rootView()->add<WebView>(QRectF(0, 64, 320, 504));
};

TEST_F(WebPopupTest, AllChoicesOfAListCanBeReached) {
    const QByteArray list = choices + "</select>";
    // The points are in the window, whose top 64 rows lie above the page: a field at 240 begins at
    // 304 and is tapped at 315. The frame spans x 120 to 320 and y 468 to 568, so (150, 488) falls
    // 30 and 20 inside it. It writes to its parent's title, as its own is not the one the view
    // reports.
    for (const auto& [field, at] : std::vector<std::pair<QByteArray, QPointF>>{
             {"<select style='position:fixed;bottom:0;right:0;font-size:20px'>" + list, {300, 560}},
             {"<select style='position:fixed;top:240px;font-size:20px'>" + list, {10, 315}},
             {"<select style='font-size:40px'>" + list, {20, 80}}, // longer than the window
             {"<iframe style='position:fixed;bottom:0;right:0;border:0;height:100px;width:200px'"
              " srcdoc=\"<body onchange='parent.document.title = event.target.value'>"
              "<select style='font-size:20px'>" +
                  list + "\"></iframe>",
              {150, 488}},
         }) {
        open(field, at);
        const QRect place = popup()->geometry();
        EXPECT_TRUE(QRect({}, window.quickWindow()->size()).contains(place)) << field.toStdString();
        turnWheelToTheEnd();
        // Thirty entries of at least 20 pixels are taller than the window of 568, so the last one
        // is at the lower edge only after scrolling.
        click({10, place.height() - 10.0});
        EXPECT_TRUE(happensWithin(5s, [&] { return web->title() == "30"; }))
            << web->title().toStdString() << " of " << field.toStdString();
    }
}

TEST_F(WebPopupTest, AFingerScrollsAListAndPicks) {
    open("<select style='position:fixed;bottom:0;font-size:20px'>" + choices, {10, 560});
    const auto touch = [](finger::State state, double y) {
        finger::touch(state, {{10, y}});
        runFor(20ms);
    };
    touch(finger::State::Pressed, 500);
    for (double y = 480; y > 80; y -= 20) touch(finger::State::Updated, y);
    runFor(500ms); // until it has scrolled, a finger picks
    touch(finger::State::Released, 80);
    runFor(500ms);
    ASSERT_TRUE(popup());
    // Lifting the finger after a scroll must not pick the entry beneath it.
    EXPECT_EQ(web->title(), "page");
    const double last = popup()->geometry().bottom() - 10;
    touch(finger::State::Pressed, last);
    touch(finger::State::Released, last);
    EXPECT_TRUE(happensWithin(5s, [&] { return web->title() == "30"; }))
        << web->title().toStdString();
}

TEST_F(WebPopupTest, ADoubleClickOnAFieldPicksNothing) {
    open("<select style='position:fixed;top:240px;font-size:20px'>" + choices, {10, 315});
    window.touchBegan({300, 500}); // closes it
    window.touchEnded({300, 500});
    waitFor([&] { return !popup(); });
    // Lets the taps so far age, so that the next one does not count as a second click.
    runFor(1s);
    platform::Clock::hold(QDateTime::currentDateTime());
    window.touchBegan({10, 315});
    window.touchEnded({10, 315});
    waitFor([&] { return popup(); });
    // The same spot on the screen, in the list's own coordinates and at the held time: the second
    // half of a double click.
    click(popup()->mapFromGlobal(window.quickWindow()->mapToGlobal(QPointF(10, 315))));
    EXPECT_FALSE(happensWithin(1s, [&] { return web->title() != "page" || !popup(); }));
    platform::Clock::release();
}

TEST_F(WebPopupTest, AClickBesideAListClosesIt) {
    open("<select style='font-size:20px'>" + choices, {10, 75});
    window.touchBegan({300, 30}); // the bar
    // The press alone closes the list, before the finger is lifted.
    EXPECT_FALSE(popup());
    window.touchEnded({300, 30});
}

} // namespace
} // namespace ui
