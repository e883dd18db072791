/*
 * Drives the page of one goods through the signed-in app, from loading and showing it to putting
 * it into the cart, ordering it or starting its lessons. A test sets what the service answers,
 * opens the page, taps what stands on the screen, and checks the texts, toasts, screens and
 * requests that follow. Set answers stay in force for later openings until they are replaced or
 * recover() is called, so the order of those calls matters. Request counts add up over a test, so
 * a total tells whether the page has loaded again.
 */
#include <gmock/gmock.h>

#include "CourseTest.h"
#include "api/client/UserDataCenter.h"
#include "api/lessons/LXPlayStateCommand.h"
#include "api/lessons/LXPlayerStatic.h"
#include "app/routes/AccountRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Notifications.h"
#include "player/LXCCPlayerView.h"

namespace {

constexpr auto goods = "/shop/goods/get";

struct Detail : CourseTest {
    App& open(const QString& id) { return app.open(routes::CourseDetail{id}); }
    App& openWith(const QString& res) {
        answer(goods, res);
        return open("1");
    }
    // The item is a raw piece of JSON put after a comma, so it must hold at least one pair and end
    // without a comma.
    App& openBought(int type, const QString& item) {
        return openWith(QString(R"({"header": {"isbuy": 1}, "service": {"info": {"type": %1, "tabs":
            [{"list": [{"id": "501", "name": "条目", "nums": "8", %2}]}]}}})")
                            .arg(type)
                            .arg(item));
    }
};

TEST_F(Detail, IntroducesAGoodsWithItsTeachersAndItsPage) {
    open("108");
    EXPECT_TRUE(app.shows("￥1680") && app.shows("市场价：￥2180"));
    app.tap("方致远").pass(1s);
    EXPECT_NE(shown("数学系副教授"), "");
    back();
    wheel(-3000).tap("政英数公共课联报");
    EXPECT_EQ(last("/shop/activity/get", {"id"}), "611");

    back();
    back();
    openWith(R"({"header": {}, "body": {"intro": {"h5url": {"url": "velmar://?act=cart"}}}})");
    EXPECT_EQ(app.tap("查看图文详情").screen()->title(), "购物车");
    // The event spells 文 as U+2F42, the radical that looks the same. The comparison goes by
    // character, so the escape can't be replaced by the button's text.
    EXPECT_TRUE(reported("good_topicno", "intro", "查看图\u2F42详情"));
}

TEST_F(Detail, NoHeadingStandsOverNothing) {
    openWith(R"({"header": {}, "body": {"attribute": {"title": "课程特色", "list": []},
                 "teachers": {"title": "授课老师"}, "intro": {"title": "课程介绍"}}})");
    EXPECT_TRUE(app.shows("课程介绍"));
    EXPECT_FALSE(app.shows("课程特色") || app.shows("授课老师"));
}

TEST_F(Detail, AnEndlessPictureLeavesWhatComesBelowItInReach) {
    // Scaled to the page's width, this picture would be millions of points tall. The wheel turns
    // just 20,000, so the page has to limit the height for the button to come into view.
    openWith(R"({"header": {}, "body": {"intro": {"w": 1, "h": 5000000}}})");
    EXPECT_TRUE(wheel(-20000).shows("查看图文详情"));
}

TEST_F(Detail, ShowsTheServicesToEverybodyAndOpensThemToBuyers) {
    constexpr auto service = "/shop/goods/getserver";
    refuse(service);
    EXPECT_TRUE(open("108").tap("课程服务").shows("服务繁忙"));
    app.service().recover();
    app.tap("点击加载重试").tap("课程简介").tap("课程服务");
    // One request was refused and one came from the retry; going to 课程简介 and back adds none.
    EXPECT_EQ(sent(service), 2) << "what has come is kept";
    EXPECT_EQ(app.tap("名师答疑").toast(), "购买后可查看");
    EXPECT_TRUE(wheel(-900).tap("高等数学 线性代数 概率统计 强化").shows("主讲人: 罗文博"));

    // The notification makes the open page load again, and this answer now says that the goods is
    // bought.
    answer(goods, R"({"header": {"isbuy": 1}})");
    platform::notify(coursesChangedNotify);
    EXPECT_FALSE(app.pass(1s).shows("课程服务")) << "she has bought it";
    app.service().recover();
    back();
    EXPECT_FALSE(open("101").shows("立即报名") || app.shows("课程服务"));
    EXPECT_EQ(app.tap("名师答疑").screen()->title(), "我的答疑");
}

TEST_F(Detail, AnItemSaysItsStateAndOpensWhatItsKindNeeds) {
    // A state is read together with its type: 1 is not yet online for type 3, live for type 2 and
    // not begun for type 1. A null screen marks a case in which the tap gives a toast and stays on
    // the page.
    const struct {
        int type;
        QString item, text, screen, toast;
    } cases[] = {
        {3, R"("state": 2, "rate": 37.4)", "已学:37%", "LXVideoStudyViewController", {}},
        {3, R"("state": 1)", "课时: 8", {}, "该课程暂时未上线,敬请期待"},
        {2, R"("state": 0)", "即将开始", "LXVideoLiveDetaiViewController", {}},
        {2,
         R"("state": 1, "cname": "极限")",
         "正在直播:极限",
         "LXVideoLiveDetaiViewController",
         {}},
        {1, R"("state": 1)", "题目数: 8", {}, "未开始"},
        {1, R"("state": 3)", "已结束", "LXPracticeViewController", {}},
    };
    // Taken before the loop, because the screen on top changes when a tap opens something.
    auto* stack = app.screen()->navigation();
    for (const auto& example : cases) {
        SCOPED_TRACE(example.text.toStdString());
        EXPECT_TRUE(openBought(example.type, example.item).shows(example.text));
        app.tap("条目");
        if (example.screen.isNull()) {
            EXPECT_EQ(app.toast(), example.toast);
            EXPECT_EQ(app.screen()->title(), "商品详情");
        } else {
            EXPECT_EQ(app.screenName(), example.screen);
        }
        stack->popToRoot(false);
    }
}

TEST_F(Detail, ShowsTheProgressAnewAfterALesson) {
    open("101").tap("马克思主义基本原理");
    hands::drag({5, 500}, {80, 500}); // given up
    // Counting starts afresh here, so the load that opened the page is left out.
    app.pass(1s).service().forgetRequests();
    LXPlayerStatic::add("1001", "301", {"30101", "", 1, 60, "1"}, "1");
    app.screen()->popView();
    EXPECT_EQ(app.settle().service().requests(goods).size(), 0) << "the service doesn't know yet";
    // The reload hangs on the upload and not on the return: progress has to reach the service
    // before the goods is asked for again.
    LXPlayStateCommand::uploadPlayStatus();
    app.pass(1s);
    EXPECT_EQ(sent("/course/video/playvideo"), 1);
    EXPECT_EQ(sent(goods), 1);
}

TEST_F(Detail, LoadsAgainAfterTheSignInThatItsRequestLedTo) {
    // This state leads to the sign-in screen. The page below has nothing to show yet and must ask
    // again by itself once she is signed in.
    app.service().answer(goods, R"({"state": -100000})");
    ASSERT_TRUE(screens::is<routes::SignIn>(open("108").screen()));
    app.service().recover();
    app.type("密码", "123456").tap("登录");
    EXPECT_TRUE(app.pass(1s).pass(1s).shows("￥1680"));
}

TEST_F(Detail, ATrialLessonPlaysAndIsReportedWithTheNextOne) {
    open("108").tap("课程服务");
    wheel(-300).tap(" 试听列表").tap("函数的概念与性质");
    auto* player = dynamic_cast<LXCCPlayerView*>(app.screen()->fullScreenView());
    ASSERT_TRUE(player);
    app.until([&] { return player->movie().currentPlaybackTime() > 0; }).pass(3s);
    player->stopPlay();
    player->halfScreen();
    app.pass(1s);
    EXPECT_THAT(last("/course/video/playvideo", {"data"}),
                testing::HasSubstr(R"("nextid":"31002")"));
}

TEST_F(Detail, AnOfferCountsItsTicksToTheEnd) {
    openWith(QString(R"({"header": {}, "activitys": {"goodsactivity": [{"endtime": %1}]}})")
                 .arg(inSeconds(10)));
    // An end 10 seconds ahead reads 09 once the page is open; 8 seconds later 01 is left, and the
    // next one closes the offer.
    EXPECT_EQ(shown("活动倒计时"), "活动倒计时:00天00时00分09秒");
    EXPECT_TRUE(app.pass(8s).shows("活动倒计时:00天00时00分01秒"));
    EXPECT_TRUE(app.pass(1s).shows("报名已结束"));
}

TEST_F(Detail, PutsAGoodsIntoTheCartAndKeepsTheBadgeRight) {
    app.service().answer("/shop/cart/add", R"({"state": 1, "errmsg": "添加成功"})");
    EXPECT_TRUE(open("110").shows("3"));
    EXPECT_EQ(app.tap("加入购物车").tap("加入购物车").toast(), "添加成功");
    // Adding the same goods twice raises the badge by one, from 3 to 4. The notification below
    // carries two entries and takes it down to 2.
    EXPECT_TRUE(app.shows("4"));
    platform::notify(routes::cartDeleteNotify, {{}, {}});
    EXPECT_TRUE(app.shows("2"));
}

TEST_F(Detail, AsksBeforeItReplacesASimilarGoodsInTheCart) {
    // The delay lets the cart open before the answer comes, so the question arises while its page
    // is covered.
    app.service().trouble("/shop/cart/add", {.delay = 300});
    const auto* add = open("109").find("加入购物车");
    hands::tap(add->convertTo(nullptr, add->bounds()).center());
    EXPECT_FALSE(app.open(routes::Cart{}).shows("确定替换")) << "the question is its page's";
    EXPECT_TRUE(back().shows("数学一全程班"));
    refuse("/shop/cart/replace");
    // A refused replacement must leave the question open, or the second tap on it below would find
    // nothing.
    EXPECT_EQ(app.tap("确定替换").toast(), "服务繁忙");
    app.service().recover();
    EXPECT_FALSE(app.tap("确定替换").pass(1s).shows("确定替换"));
    EXPECT_TRUE(app.tap("购物车").pass(1s).shows("数学强化直播班"));
}

TEST_F(Detail, TellsWhatBecameOfTheCartAlsoWhenSheHasLeft) {
    constexpr auto add = "/shop/cart/add";
    open("109").tapAndLeave("加入购物车", add);
    // With the page gone there is nobody to ask about the replacement, so the toast says that
    // nothing was added.
    EXPECT_EQ(app.settle().toast(), "未加入购物车，已有相似商品");
    refuse(add);
    open("110").tapAndLeave("加入购物车", add);
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    app.service().recover();
    open("110").tapAndLeave("加入购物车", add);
    EXPECT_EQ(app.settle().toast(), "已加入购物车");
}

TEST_F(Detail, EnrolsOnlyInWhatIsOnSale) {
    for (const auto& [id, text] :
         {std::pair{"121", "报名截止"}, {"122", "已下架"}, {"123", "不可购买"}}) {
        EXPECT_EQ(open(id).tap(text).screen()->title(), "商品详情");
        EXPECT_FALSE(app.shows("加入购物车"));
    }
    open("110").tap("立即报名");
    EXPECT_TRUE(screens::is<routes::OrderForm>(app.screen()) && app.shows("看得见的线性代数"));
}

TEST_F(Detail, AJointOnlyGoodsIsOrderedThroughItsOffer) {
    EXPECT_FALSE(open("120").shows("加入购物车"));
    const auto* offer = app.tap(QPointF(320, 640)).find("尊享督学套餐");
    hands::tap(offer->convertTo(nullptr, QPointF(5, 5)));
    // Held by reference, so that the later check sees the list after the popup has slid away.
    const auto& popups = ui::Window::shared().overlay()->subviews();
    EXPECT_TRUE(popups.size() == 1 && !popups[0]->isHidden()) << "it slides off the offer";
    app.pass(1s);
    EXPECT_TRUE(popups.empty());
    app.tap("立即报名").type("请输入真实姓名", "林").tap("提交订单");
    // The order has to carry the id of the offer, not just the goods.
    EXPECT_EQ(last("/shop/order/add", {"aids"}), "613");
}

TEST_F(Detail, AJointOfferThatEndedOrNeverCameCannotBeOrdered) {
    app.open(routes::JointOffer{"614"});
    EXPECT_EQ(shown("活动倒计时"), "活动倒计时：0天0时0分0秒");
    EXPECT_EQ(app.tap("报名截止").screen()->title(), "联报详情");

    // Here the request itself fails, whereas refuse() sends an answer with state 0.
    app.service().trouble("/shop/activity/get", {.refuse = true});
    EXPECT_FALSE(app.open(routes::JointOffer{"611"}).shows("立即报名"));
    app.service().recover();
    EXPECT_TRUE(app.tap("点击加载重试").shows("￥2980.00") && app.shows("立即报名"));
    EXPECT_TRUE(app.shows("市场价：￥2180.00")) << "as on the page of the goods";
}

TEST_F(Detail, AsksForASubjectOfItsGroupUntilOneIsChosen) {
    routes::ChangeSubject picker;
    // Stands in for the real picker: it keeps the route, so that the test can call onBack with
    // whatever choice it needs.
    screens::factory<routes::ChangeSubject>() = [&](const auto& route) {
        picker = route;
        return std::make_shared<LXViewController>();
    };
    open("115");
    // The loads are running totals: the empty choice and "1,301" add none, "1,303" and "402" add
    // one each.
    for (const auto& [ids, loads] : {std::pair{"", 1}, {"1,301", 1}, {"1,303", 2}, {"402", 3}}) {
        app.tap("选科目");
        back();
        picker.onBack(ids, "");
        EXPECT_TRUE(app.pass(1s).shows("选择科目"));
        EXPECT_EQ(sent(goods), loads) << ids;
    }
    EXPECT_EQ(app.tap("取消").screen()->title(), "课程");
}

TEST_F(Detail, AFailedLoadTakesNoPageAwayAndLeavesNoneEmpty) {
    open("101");
    refuse(goods);
    platform::notify(coursesChangedNotify);
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    EXPECT_TRUE(app.shows("马克思主义基本原理"));

    // The cart covers this page at once, so its load is refused out of sight. Coming back has to
    // load it again instead of showing it empty.
    app.screen()->pushView(screens::make(routes::CourseDetail{"108"}));
    app.screen()->pushView(screens::make(routes::Cart{}));
    app.pass(1s).service().recover();
    EXPECT_TRUE(back().shows("￥1680"));
}

TEST_F(Detail, ClosesWhenTheGoodsCannotBeHad) {
    refuse(goods);
    EXPECT_EQ(app.tap("考研政治全程班").toast(), "服务繁忙");
    EXPECT_EQ(app.screen()->title(), "课程");
    app.service().recover();
    app.service().trouble(goods, {.cutAt = 100});
    EXPECT_EQ(open("101").screen()->title(), "课程");
}

} // namespace
