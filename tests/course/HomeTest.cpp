/*
 * Tests the first tab, which turns between the page of what was bought and the page of
 * recommendations, and the discovery page beside them. Notifications, drags and wheel turns make
 * it load or change pages, and the tests check which page is left showing and what was requested.
 * A failed or late answer must neither move her to another page nor wipe out what is already
 * shown.
 */
#include "CourseTest.h"
#include "platform/core/Notifications.h"

namespace {

constexpr auto purchased = "/shop/goods/purchased";
constexpr auto recommended = "/shop/goods/listindex";
constexpr auto subjectsChanged = "UserDataCenterChangeSubjectNotify";
// An advert is a picture without text to find, so it is tapped by its place.
const QPointF advert(187, 140);

struct Home : CourseTest {
    App& notify(const QString& name) {
        platform::notify(name);
        return app.pass(1s).pass(1s);
    }
    App& reload() { return notify("UserDataCenterUpdateSuccessNotify"); }
};

TEST_F(Home, LeadsIntoWhatWasBoughtAndCountsItsAdverts) {
    EXPECT_EQ(app.tap("马克思主义基本原理").screenName(), "LXVideoStudyViewController");
    back().tap("考研政治全程班");
    EXPECT_EQ(last("/shop/goods/get", {"id"}), "101");
    EXPECT_FALSE(app.shows("发现"));

    back();
    // A type that the other tests don't use still has to get its row.
    answer(purchased, R"({"list": [{"name": "课", "results": [{"type": 9, "title": "新类型"}]}],
                          "ads": [{"id": "7", "url": "velmar://?act=cart"}]})");
    EXPECT_TRUE(reload().shows("新类型"));
    EXPECT_EQ(app.tap(advert).screen()->title(), "购物车");
    EXPECT_EQ(last("/x.gif", {"ct", "tid", "uid", "id"}), "ad 21 1001 7");
    EXPECT_TRUE(reported("ad", "home", "1"));

    back();
    answer(purchased, R"({"list": [{}], "ads": [{}]})");
    EXPECT_TRUE(reload().tap(advert).toast().isNull()) << "an advert without a link leads nowhere";
    // The missing id is sent as nothing, so the joined fields end in a blank.
    EXPECT_EQ(last("/x.gif", {"ct", "id"}), "ad ");
}

TEST_F(Home, SwitchesPagesPastTheEndsByWheelAndByFinger) {
    // The small turn 200 ms later still counts as part of this one, so it doesn't change pages.
    // The same turn after a rest does.
    ui::Window::shared().turnWheel({187, 400}, {0, -3000});
    app.pass(200ms);
    EXPECT_TRUE(wheel(-60).shows("--上拉查看推荐列表--")) << "one long turn stops at the end";
    // 30 points are too few to change pages; the 150 used below are enough.
    drag(-30);
    EXPECT_EQ(sent(recommended), 0);

    EXPECT_TRUE(wheel(-60).shows("一起报更省心"));
    EXPECT_TRUE(wheel(60).shows("数学一模考与历年真题"));
    EXPECT_TRUE(drag(-150).shows("一起报更省心"));
    EXPECT_TRUE(drag(150).shows("数学一模考与历年真题"));
    EXPECT_EQ(sent(recommended), 2);
    EXPECT_EQ(sent(purchased), 2);
}

TEST_F(Home, LeadsToWhatWasBoughtWhileThatIsAskedFor) {
    notify(subjectsChanged);
    app.service().trouble(purchased, {.delay = 300});
    hands::drag({187, 350}, {187, 500});
    // Moving just the clock finishes the slide while the answer is still outstanding.
    platform::Clock::advance(1s);
    EXPECT_TRUE(app.shows("考研政治全程班"));
    EXPECT_TRUE(notify(subjectsChanged).shows("一起报更省心")) << "the answer comes later";
}

TEST_F(Home, WithoutPurchasesRecommendsBelowAdvertsThatStayOn) {
    // An empty list means no purchases, unlike the list with one empty entry used above, which
    // keeps the page of purchases.
    answer(purchased, R"({"list": []})");
    reload().tap(advert);
    EXPECT_TRUE(reported("ad", "wake", "1"));
    back();
    refuse(purchased);
    hands::drag({187, 350}, {187, 500});
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    EXPECT_FALSE(app.busy());
    EXPECT_TRUE(app.pass(1s).shows("一起报更省心"));

    app.service().recover();
    EXPECT_TRUE(drag(150).shows("考研政治全程班"));
    const auto* heading = notify(subjectsChanged).find("一起报更省心");
    ASSERT_TRUE(heading);
    // The heading must begin below 224, which leaves the adverts their place above it.
    EXPECT_GT(heading->convertTo(nullptr, QPointF()).y(), 64 + 160);
    EXPECT_EQ(app.tap("政英数公共课联报").screen()->title(), "联报详情");
    EXPECT_TRUE(reported("good_give", "hits", "联报优惠"));
}

TEST_F(Home, NewSubjectsLeadToTheRecommendationsUntilSheBuysMore) {
    app.tap("我的");
    // The reload is asked for first, and its answer must not undo the change to the
    // recommendations that follows.
    platform::notify("UserDataCenterUpdateSuccessNotify");
    notify(subjectsChanged).tap("课程").pass(1s);
    EXPECT_TRUE(app.shows("一起报更省心"));

    // Empty entries count too, so this list is four long.
    answer(purchased, R"({"list": [{"name": "新课"}, {}, {}, {}]})");
    EXPECT_TRUE(notify("CoursesChangedNotify").shows("新课"));
}

TEST_F(Home, AnOfferCountsDownAndItsRowForgetsIt) {
    const QString section =
        R"({"list": [{"title": "推荐", "list": [{"name": "课", "price": "9", %1}]}]})";
    answer(recommended, section.arg(R"("isxs": 1, "atime": )" + inSeconds(64)));
    EXPECT_TRUE(notify(subjectsChanged).shows("活动价 ￥9"));
    // The end is 64 seconds ahead and notify() lets 2 pass, which leaves 62, or 01分02秒.
    EXPECT_EQ(shown("活动倒计时"), "活动倒计时:00天00时01分02秒");
    app.pass(65s);
    EXPECT_EQ(shown("活动倒计时"), "活动倒计时:0天0时0分");

    // The new row has no offer, so no countdown may be left over from the one before.
    answer(recommended, section.arg(R"("type": 1)"));
    EXPECT_TRUE(notify(subjectsChanged).shows("现价 ￥9"));
    EXPECT_EQ(shown("活动倒计时"), "");
}

TEST_F(Home, AFailureKeepsWhatIsShownOrOffersToTryAgain) {
    refuse(purchased);
    platform::notify("UserDataCenterUpdateSuccessNotify");
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    EXPECT_TRUE(app.shows("考研政治全程班"));

    // After a restart there is no earlier list to keep, so the failure offers a retry.
    EXPECT_TRUE(app.restart().shows("点击加载重试"));
    notify(subjectsChanged);
    EXPECT_FALSE(reload().shows("点击加载重试")) << "it would lie on the recommendations";

    app.restart().service().recover();
    EXPECT_TRUE(app.tap("点击加载重试").pass(1s).shows("考研政治全程班"));
}

TEST_F(Home, HidesTheCourseCentreWhileOnlyTheStoreMaySell) {
    EXPECT_TRUE(notify(subjectsChanged).shows("更多") && app.shows("选课中心"));
    answer("/misc/startup/get", R"({"iospay": 1})");
    // The setting comes with the answer at startup, so it takes a restart to apply.
    app.restart();
    EXPECT_TRUE(notify(subjectsChanged).shows("一起报更省心"));
    EXPECT_FALSE(app.shows("更多") || app.shows("选课中心"));
    EXPECT_FALSE(wheel(-9000).shows("更多课程，查看选课中心"));
}

TEST_F(Home, DiscoveryOpensItsLinksAndKeepsThemWhenARefreshFails) {
    app.tap("发现").pass(1s);
    refuse("/course/find/list");
    drag(200);
    EXPECT_EQ(sent("/course/find/list"), 2);
    EXPECT_EQ(app.tap("免费公开课").screen()->title(), "商品详情");
    EXPECT_TRUE(reported("find", "action", "免费公开课"));
}

} // namespace
