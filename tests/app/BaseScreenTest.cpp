/*
 * Drives a bare LXViewController, pushed over the signed-in application, with taps, drags and
 * passing time, and checks what is seen of it: its tips, its loading animation, its entries in the
 * page log and the ways back from it. The tests start an App of their own and let push() wait out
 * the slide, so that later calls and gestures meet a screen that has come to rest.
 */
#include <gtest/gtest.h>

#include "platform/partners/Partners.h"
#include "support/App.h"

namespace {

// Keeps the order of calls in one list: "+" marks a page that begins, "-" one that ends, and an
// event stands there bare.
class RecordingAnalytics : public platform::Analytics {
public:
    void start(const QString&, const QString&) override {}
    void event(const QString& name, const QVariantMap&) override { seen << name; }
    void pageBegins(const QString& name) override { seen << "+" + name; }
    void pageEnds(const QString& name) override { seen << "-" + name; }
    QStringList seen;
};

std::shared_ptr<LXViewController> push(App& app, const QString& title) {
    auto screen = std::make_shared<LXViewController>();
    screen->setTitle(title);
    app.screen()->pushView(screen);
    app.pass(1s);
    return screen;
}

TEST(BaseScreen, TipsReplaceEachOtherAndRunTheirActionForEachTap) {
    App app({.signedIn = true});
    const auto screen = push(app, "订单");
    int retries = 0;
    screen->showTipsViewWithType(Tips::Empty, screen->view());
    screen->showTipsViewWithType(Tips::NetworkFailure, screen->view(), [&] { ++retries; });
    EXPECT_FALSE(app.shows("这里什么都没有"));
    app.tap("网络链接失败，页面跑丢啦").tap("点击加载重试");
    EXPECT_EQ(retries, 2);

    screen->showTipsWithText({}, "", {}, screen->view());
    EXPECT_TRUE(app.shows("这里什么都没有"));
    app.tap("这里什么都没有");
    EXPECT_EQ(retries, 2);
    screen->removeTipsView();
    EXPECT_FALSE(app.settle().shows("这里什么都没有"));
}

TEST(BaseScreen, TipsOfAnyLengthCanBeReadToTheirEnd) {
    App app({.signedIn = true});
    const auto screen = push(app, "订单");
    screen->showTipsWithText(QString(2000, u'请'), "点击加载重试", {}, screen->view());
    EXPECT_FALSE(app.settle().shows("点击加载重试"));
    // One drag covers 500 of height, so the end of 2000 characters is reached in steps, with a
    // second after each for the scrolling to settle.
    for (int drags = 0; drags < 4; ++drags) hands::drag({187, 600}, {187, 100}), app.pass(1s);
    EXPECT_TRUE(app.shows("点击加载重试"));
}

TEST(BaseScreen, TipsAndTheLoadingAnimationMayGoWithTheViewThatHoldsThem) {
    App app({.signedIn = true});
    const auto screen = push(app, "订单");
    auto* list = screen->view()->add<ui::View>(screen->view()->bounds());
    screen->showTipsViewWithType(Tips::Empty, list);
    screen->showLoadingAnimationInView(list);
    // The screen lives on without the list; what the tips and the animation still had under way
    // comes due in the second that follows.
    list->removeFromSuperview();
    app.pass(1s);

    screen->showLoadingAnimationInView(screen->view());
    screen->showLoadingAnimationInView(screen->view());
    screen->showTipsViewWithType(Tips::Error, screen->view());
    EXPECT_EQ(screen->view()->subviews().size(), 1) << "one takes the other's place";
}

TEST(BaseScreen, PagesAreLoggedByTheirNameWhileTheyAreSeen) {
    App app({.signedIn = true});
    auto analytics = std::make_unique<RecordingAnalytics>();
    // Taken before the move: Partners owns the recorder afterwards, and the log is read through
    // this reference.
    auto& log = analytics->seen;
    platform::Partners::shared().analytics = std::move(analytics);
    const auto screen = push(app, "订单");
    // Set once the page has begun, so it began under its title, 订单, and ends under this name.
    screen->logPageName = "订单详情";
    screen->popView();
    app.pass(1s);
    EXPECT_EQ(hands::joined(log), "-课程, +订单, -订单详情, +课程, tab");
}

TEST(BaseScreen, ASwipeFromTheEdgeGoesBackUnlessTheScreenForbidsIt) {
    App app({.signedIn = true});
    const auto screen = push(app, "订单");
    const auto swipe = [&] {
        hands::drag({2, 300}, {330, 300});
        app.pass(1s);
    };
    screen->setCanDragBack(false);
    swipe();
    EXPECT_EQ(app.screen(), screen.get());
    screen->setCanDragBack(true);
    swipe();
    EXPECT_EQ(app.screen()->title(), "课程");
}

TEST(BaseScreen, OpensNothingOnceSheHasLeftIt) {
    App app({.signedIn = true});
    const auto screen = push(app, "订单");
    screen->popView();
    screen->pushView(std::make_shared<LXViewController>()); // an answer came while it slid away
    EXPECT_EQ(app.pass(1s).screen()->title(), "课程");
}

} // namespace
