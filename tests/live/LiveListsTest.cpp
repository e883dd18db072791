/*
 * Drives the signed-in app against a scripted local service and checks what the course page, the
 * live list and the list of papers show and open. A test sets the answer for a path, opens a route
 * and taps by visible text. The course page asks again on a tap and when it is seen again, so the
 * moment at which an answer is changed decides what a tap meets.
 */
#include <gmock/gmock.h>

#include "app/routes/LiveRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "support/App.h"

namespace {

using testing::Contains;
using testing::IsSupersetOf;

/// A course whose chapters each have one class, in these states.
QByteArray courseOf(const std::vector<int>& states) {
    QJsonArray chapters;
    for (const int state : states) {
        // The end falls at 01:00 on the day after the start, so a text made from the wrong one of
        // the two shows another date. Both names count from the size before the append: the third
        // state gives 课3 in 章3.
        const QJsonObject lesson{
            {"name", QString("课%1").arg(chapters.size() + 1)},
            {"state", state},
            {"starttime", QDateTime({2018, 10, 9}, {19, 5}).toSecsSinceEpoch()},
            {"endtime", QDateTime({2018, 10, 10}, {1, 0}).toSecsSinceEpoch()},
            {"timers", 95}};
        chapters.append(QJsonObject{{"name", QString("章%1").arg(chapters.size() + 1)},
                                    {"sub", QJsonArray{lesson}}});
    }
    return QJsonDocument(local::success({}, {{"list", chapters}})).toJson();
}

// State 1 goes before state 0 wherever it stands: {0, 3, 1} announces 课3 although 课1 is still to
// come. Without a 1 the first 0 is taken, so {3, 0, 0} gives 课2, and {2, 3} has neither.
TEST(LiveCourse, AnnouncesTheClassOnAirOrElseTheNextOne) {
    const struct {
        std::vector<int> states;
        QString badge;
        QString announced;
    } cases[] = {
        {{0, 3, 1}, "正在\n直播", "课3"}, {{3, 0, 0}, "直播\n预告", "课2"}, {{2, 3}, {}, {}}};
    App app({.signedIn = true});
    for (const auto& [states, badge, announced] : cases) {
        app.service().answer("/course/live/get", courseOf(states));
        app.open(routes::LiveCourse{"401"});
        EXPECT_EQ(app.shows("共3课时"), !badge.isNull());
        if (badge.isNull()) continue;
        EXPECT_TRUE(app.shows(badge));
        EXPECT_EQ(app.texts().count(announced), 2);
    }
}

TEST(LiveCourse, SaysWhatEachClassOffers) {
    App app({.signedIn = true});
    app.service().answer("/course/live/get", courseOf({0, 2, 3, 3, 3, 3, 3, 3, 3, 3}));
    app.open(routes::LiveCourse{"401", "77"});

    EXPECT_EQ(app.service().requests("/course/live/get").last()["gid"], "77");
    // The day on which the replay is expected, the 10th, comes from the end time, while the live
    // line shows the start.
    EXPECT_THAT(app.texts(),
                IsSupersetOf<QString>({"01", "[直播]10月09日 19:05", "[回放]预计10月10日更新",
                                       "[回放]直播无回放", "看回放", "[回放]时长95分钟"}));
    EXPECT_EQ(app.tap("直播\n预告").toast(), "未开始");
    EXPECT_EQ(app.tap("[回放]直播无回放").toast(), "已结束");

    ui::Window::shared().turnWheel({180, 300}, {0, -3000});
    EXPECT_THAT(app.pass(1s).texts(), IsSupersetOf<QString>({"10", "章10"}));
}

TEST(LiveCourse, LetsHerInAsSoonAsTheClassIsOnAirHoweverLongTheListWasThere) {
    const QString path = "/course/live/get";
    App app({.signedIn = true});
    auto& service = app.service();
    const auto asked = [&] { return service.requests(path).size(); };
    service.answer(path, courseOf({3, 0}));
    auto* list = app.open(routes::LiveCourse{"401"}).screen();
    EXPECT_EQ(app.tap("未开始").toast(), "未开始");
    // Opening the page asked once and the tap once more, since a tap looks up the state afresh.
    EXPECT_EQ(asked(), 2);

    // This answer arrives but cannot be read, so the page must not claim that the class is yet to
    // start.
    service.answer(path, "<html>");
    EXPECT_NE(app.tap("未开始").toast(), "未开始");
    EXPECT_FALSE(app.busy());
    EXPECT_EQ(app.pass(60s).screen(), list);
    EXPECT_EQ(asked(), 3) << "once for the tap";

    service.answer(path, courseOf({3, 1}));
    app.tap("未开始");
    EXPECT_EQ(app.screenName(), "LXVideoLiveChatViewController");

    if (app.shows("确定")) app.tap("确定");
    app.screen()->popView();
    app.pass(1s);
    // Set after the page has had a second to reload, so the row reads 看直播 and the tap is what
    // meets the unreadable answer. The state known last then decides.
    service.answer(path, "<html>");
    app.tap("看直播");
    EXPECT_EQ(app.screenName(), "LXVideoLiveChatViewController") << "it is on air, as far as known";
    if (app.shows("确定")) app.tap("确定");
    service.answer(path, courseOf({3, 1}));
    app.screen()->popView();
    app.pass(1s);
    // The row was loaded with state 1 and the tap finds 3, so the replay opens instead of the
    // room.
    service.answer(path, courseOf({3, 3}));
    app.tap("看直播");
    EXPECT_EQ(app.screenName(), "LXVideoReplayChatViewController") << "the class is over";

    app.screen()->popView();
    EXPECT_FALSE(app.pass(1s).shows("看直播")) << "seen again, it is new";
    service.answer(path, courseOf({3, 2}));
    hands::drag({180, 200}, {180, 500});
    EXPECT_TRUE(app.pass(2s).shows("已结束"));
    service.answer(path, courseOf({3, 3}));
    app.tap("已结束");
    EXPECT_EQ(app.screenName(), "LXVideoReplayChatViewController");
}

TEST(LiveCourse, ShowsAFailureAsSuchAndTriesAgain) {
    App app({.signedIn = true});
    app.service().trouble("/course/live/get", {.refuse = true});
    app.open(routes::LiveCourse{"401"});

    app.service().recover();
    EXPECT_THAT(app.tap(Tips::of(Tips::NetworkFailure).title).texts(), Contains("共20课时"));
}

TEST(LiveList, LoadsAgainFromItsTipsAndOpensALessonInAnyState) {
    App app({.signedIn = true});
    app.service().answer("/course/live/list", R"({"state": 1, "res": []})");
    app.open(routes::LiveList{"1", "2", true, "401,402", "2"});
    EXPECT_EQ(app.screen()->title(), "直播指导");

    // Recovering also drops the answer set above, so the tap on the tips loads the service's own
    // lessons.
    app.service().recover();
    app.tap("这里什么都没有").tap("高等数学直播班");

    EXPECT_EQ(app.screen()->title(), "直播列表");
    EXPECT_EQ(app.service().requests("/course/live/get").last()["id"], "401");
}

TEST(LiveList, OpensAPaperByItsState) {
    App app({.signedIn = true});
    std::vector<std::pair<QString, bool>> opened;
    // A bare controller takes the place of the practice page, and the route of each opened paper
    // is kept in order.
    screens::factory<routes::Practice>() = [&](const routes::Practice& route) {
        opened.emplace_back(route.examationID, route.isAnalysis);
        return std::make_shared<LXViewController>();
    };
    const auto papers = [&](int first) {
        app.service().answer("/zode/sheet/evaluation",
                             QString(R"({"state": 1, "res": [{"id": "7", "name": "甲", "state": %1},
            {"id": "8", "name": "乙", "state": 2}, {"id": "9", "name": "丙", "state": 3}]})")
                                 .arg(first)
                                 .toUtf8());
    };
    papers(1);
    app.open(routes::LiveList{"2", "1"});
    EXPECT_EQ(app.screen()->title(), "阶段测评");

    // The list on screen still holds state 1, so the first tap on 甲 is refused; by the second it
    // has taken the new answer.
    papers(2); // it opens while she waits
    EXPECT_EQ(app.tap("甲").toast(), "未开始");
    for (const auto name : {"甲", "乙"}) {
        app.tap(name).screen()->popView();
        app.pass(1s);
    }
    app.tap("丙");

    // Paper 7 stands here once, so the refused tap opened nothing. State 2 opens without the
    // analysis, state 3 with it.
    EXPECT_EQ(opened, decltype(opened)({{"7", false}, {"8", false}, {"9", true}}));
}

} // namespace
