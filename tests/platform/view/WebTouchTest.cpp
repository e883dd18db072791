/*
 * Tests touches on a web page: holding a word, tapping a field and a link, and dragging the whole
 * view. The server's first page stacks three targets, and the tests recognise the outcome mostly
 * by the title, which turns from page to typing when the field gets the focus and to next when the
 * link is followed.
 */
#include <gtest/gtest.h>

#include <QTcpServer>

#include "local-service/http/Http.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/web/WebView.h"
#include "support/Finger.h"

using namespace std::chrono_literals;

namespace ui {
namespace {

/// A page on a touch screen. Its title says what has become of the touches.
struct WebTouchTest : testing::Test {
    WebTouchTest() {
        site.listen(QHostAddress::LocalHost);
        Window::shared().show({375, 667});
        web->load(QString("http://127.0.0.1:%1/").arg(site.serverPort()));
    }
    ~WebTouchTest() override {
        web->removeFromSuperview();
        QCoreApplication::processEvents();
        // Otherwise Qt keeps the pictures of the handles, and the leak sanitiser finds them.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        Window::shared().quickWindow()->releaseResources();
        Window::shared().renderNow();
    }

    static void touch(const QPointF& at, std::chrono::milliseconds held) {
        finger::touch(finger::State::Pressed, {at});
        runFor(held);
        finger::touch(finger::State::Released, {at});
        runFor(300ms);
    }
    /// The engine drops what comes before it has drawn the page.
    void tapUntil(const QString& title, const QPointF& at) {
        for (int tries = 0; tries < 50 && web->title() != title; ++tries) touch(at, 20ms);
        ASSERT_EQ(web->title(), title);
    }

    // From the top: a word down to 50, a field of about 100 and then a link of 300, so taps at y
    // 25, 100 and 250 hit one each.
    local::HttpServer site{[](const local::Request& request) {
        if (request.path == "/next") return local::Answer{.body = "<title>next</title>"};
        return local::Answer{.body = R"(<title>page</title><body style="margin:0;font-size:50px">
            <div style="height:50px">words</div>
            <input value=text style="display:block;height:100px" onfocus="document.title = 'typing'">
            <a style="display:block;height:300px" href=/next>next</a>)"};
    }};
    WebView* web = Window::shared().rootView()->add<WebView>(QRectF(0, 0, 375, 667));
};

TEST_F(WebTouchTest, CopiesWordsAndTypesIntoAFieldThatHoldsSome) {
    for (int tries = 0; tries < 20 && QGuiApplication::clipboard()->text() != "words"; ++tries) {
        // Each round holds the word to select it and bring up the menu, then taps where the menu
        // offers to copy.
        touch({40, 25}, 1s);
        touch({77, 20}, 20ms); // the menu
    }
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "words");
    tapUntil("typing", {40, 100});
}

TEST_F(WebTouchTest, AWordHeldInAFieldLeavesNothingInTheCorner) {
    tapUntil("typing", {40, 100});
    const auto corner = [] {
        return Window::shared().quickWindow()->grabWindow().copy(0, 0, 30, 40);
    };
    // The 30 by 40 corner ends above the field, which begins at 50, so a blinking caret there
    // cannot make the two differ.
    const QImage before = corner();
    touch({12, 100}, 1s);
    EXPECT_EQ(corner(), before);
}

TEST_F(WebTouchTest, ASwipeThatMovesThePageClicksNothing) {
    tapUntil("typing", {40, 100});
    // The view follows the finger, so at the end the finger is still over the same spot of the
    // link, and only the movement tells the swipe from a tap.
    web->addGesture<PanGesture>([this](PanGesture& pan) { web->setX(pan.translation().x()); },
                                PanGesture::Direction::Horizontal);
    finger::touch(finger::State::Pressed, {{40, 250}});
    for (int x = 40; x < 240; x += 10) {
        finger::touch(finger::State::Updated, {QPointF(x, 250)});
        runFor(10ms);
    }
    finger::touch(finger::State::Released, {{240, 250}});
    EXPECT_FALSE(happensWithin(1s, [this] { return web->title() != "typing"; }));

    web->setX(0);
    tapUntil("next", {40, 250});
}

} // namespace
} // namespace ui
