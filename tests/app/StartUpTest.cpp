/*
 * Plays starts of the application from the launch animation to the first usable screen. The tests
 * cover the introduction, the advertisement on the splash, sign-in and ended sessions, damaged
 * files and a service with a newer interface. Time is passed in steps, so many checks depend on
 * the moment at which they are made; the answers come from the local service, whose recorded
 * requests show what was counted. restart() and launch() repeat the start with what earlier steps
 * have stored.
 */
#include <gtest/gtest.h>

#include <QDir>

#include "api/account/LXUserDataCommand.h"
#include "platform/core/Addresses.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/Reachability.h"
#include "platform/partners/Partners.h"
#include "support/App.h"

namespace {

const QString signInButton = "登录";
const QString nameField = "用户名(Fennix账号可直接登陆)";
const QByteArray sessionEnded = R"({"state": -100000, "errmsg": "请重新登录"})";

TEST(StartUp, TheFirstStartLeadsThroughTheIntroductionToSignIn) {
    App app({.introduced = false, .launched = false});
    app.pass(3s);
    EXPECT_TRUE(app.texts().isEmpty()) << "the launch animation is cut short";
    app.pass(10s);
    EXPECT_TRUE(platform::UserDefaults::boolValue("firstLaunch"));
    EXPECT_FALSE(app.shows(signInButton));

    const QPointF lastButton(187, 560);
    app.tap(lastButton);
    EXPECT_FALSE(app.shows(signInButton)) << "only the last page has the button";
    // Three flicks to the left lead from the first page to the fourth, where the same tap that did
    // nothing before finds the button.
    for (int page = 1; page < 4; ++page) {
        hands::flick({300, 300}, {60, 300});
        app.pass(2s);
    }
    app.tap(lastButton);
    EXPECT_TRUE(app.shows(signInButton));

    app.restart();
    EXPECT_TRUE(app.shows(signInButton)) << "the introduction is shown once";
}

TEST(StartUp, ASignedInStudentIsBackOnTheFourTabsAfterARestart) {
    App app({.signedIn = true});
    EXPECT_TRUE(app.texts().join(", ").endsWith("课程, 选课中心, 课程, 练习, 发现, 我的"));
    app.restart().tap("我的");
    EXPECT_TRUE(hands::joined(app.texts()).ends_with("课程, 练习, 发现, 我的"));
    EXPECT_TRUE(app.shows("小雨"));
}

TEST(StartUp, AStudentWithoutAnExamTargetIsAskedForIt) {
    App app;
    app.type(nameField, "新同学").type("密码", "123456").tap(signInButton);
    // A new account has no exam target yet, so the form for the profile comes before the tabs.
    EXPECT_EQ(app.screen()->title(), "完善资料");
}

/// How long the splash covers the application, from the end of the launch animation.
double splashSeconds(App& app) {
    // Gets the launch animation out of the way, then looks every half second for the first tab.
    // The result is therefore a multiple of 0.5, which is why the callers allow that much, and 20
    // means that the splash never went away.
    app.launch().pass(3100ms);
    double seconds = 0;
    for (; !app.shows("课程") && seconds < 20; seconds += 0.5) app.pass(500ms);
    return seconds;
}

TEST(StartUp, TheAdvertisementStaysForItsTimeAndNeverLongerThanEightSeconds) {
    // The placeholder takes the display time: 5 is used as it is, an empty one falls back to 3
    // seconds, and 60 is cut to 8. A blank picture address, an error or an unreadable answer means
    // no advertisement at all.
    const QByteArray withTimes =
        R"({"state": 1, "res": {"ad": {"id": "3", "pic": "http://127.0.0.1:1/a.png", "times": "%1"}}})";
    const struct {
        QByteArray startup;
        double seconds;
    } cases[] = {
        {QByteArray(withTimes).replace("%1", "5"), 5},
        {QByteArray(withTimes).replace("%1", ""), 3},
        {QByteArray(withTimes).replace("%1", "60"), 8},
        {R"({"state": 1, "res": {"ad": {"id": "3", "pic": " "}}})", 0},
        {R"({"state": 0, "errmsg": "维护中"})", 0},
        {"<html>rubbish", 0},
    };
    App app({.signedIn = true});
    for (const auto& example : cases) {
        app.service().answer("/misc/startup/get", example.startup);
        EXPECT_NEAR(splashSeconds(app), example.seconds, 0.5) << example.startup.data();
    }
    // A refused connection must not hold up the start any longer than a bad answer does.
    app.service().trouble("/misc/startup/get", {.refuse = true});
    EXPECT_NEAR(splashSeconds(app), 0, 0.5);
}

TEST(StartUp, ATappedAdvertisementIsCountedAndOpened) {
    App app({.signedIn = true, .launched = false});
    app.pass(3200ms).pass(2s).tap(QPointF(187, 400));
    EXPECT_EQ(app.screen()->title(), "商品详情");
    const auto hits = app.service().requests("/x.gif");
    ASSERT_FALSE(hits.isEmpty());
    // Three fields are joined for one comparison: the kind "ad", the id 31 and the user 1001.
    EXPECT_EQ(hits.last()["ct"] + hits.last()["id"] + hits.last()["uid"], "ad311001");
}

TEST(StartUp, OfflineTheLastAdvertisementIsShownWithoutARequest) {
    App app({.signedIn = true});
    platform::Reachability::shared().set(platform::Reach::None);
    app.service().forgetRequests();
    // The advertisement comes from what the earlier start has stored, so it is shown although no
    // request is made.
    EXPECT_NEAR(splashSeconds(app), 4, 0.5);
    EXPECT_TRUE(app.service().requests("/misc/startup/get").isEmpty());

    // With the stored copy gone there is nothing to show offline, and the splash ends at once.
    QDir(platform::documentsFolder() + "/LXSplashManager").removeRecursively();
    EXPECT_NEAR(splashSeconds(app), 0, 0.5);
}

TEST(StartUp, ASkippedAdvertisementIsOverAtOnceAndForGood) {
    App app({.signedIn = true, .launched = false});
    app.pass(3200ms).tap(QPointF(335, 45));
    // The first tab's event is sent at the same time, and may arrive first.
    const auto isSkip = [](const local::Request& event) { return event["start"] == "skip"; };
    // The events are filtered before they are counted, so their order of arrival does not matter.
    EXPECT_EQ(std::ranges::count_if(app.service().requests("/partner/analytics/event"), isSkip), 1);
    // The ten seconds go beyond the time the splash would have had. Its end must not happen a
    // second time and take the student away from the chosen tab.
    app.tap("我的").pass(10s);
    EXPECT_EQ(app.screen()->title(), "我的");
}

TEST(StartUp, AMessageThatOpenedTheApplicationSkipsTheAdvertisement) {
    App app({.signedIn = true});
    app.service().forgetRequests();
    // The message is passed to the start itself, as if a tap on it had launched the application.
    app.restart(
        {{"aps", QVariantMap{{"type", "4"}, {"id", "velmar://?act=cart"}, {"taskid", "17"}}}});
    EXPECT_EQ(app.screen()->title(), "购物车");
    EXPECT_TRUE(app.service().requests("/misc/startup/get").isEmpty());
    EXPECT_EQ(app.service().requests("/x.gif").last()["id"], "17");
}

TEST(StartUp, ActivationAndLeavingAreCounted) {
    App app;
    auto& lifecycle = platform::Lifecycle::shared();
    // A badge that is set beforehand makes it visible that activation clears it.
    platform::Partners::shared().push->badge = 1;
    lifecycle.didBecomeActive();
    app.pass(90s);
    lifecycle.didEnterBackground();
    app.settle();
    EXPECT_EQ(platform::Partners::shared().push->badge, 0);
    const auto hits = app.service().requests("/x.gif");
    ASSERT_EQ(hits.size(), 2);
    EXPECT_EQ(hits[0]["ct"] + "/" + hits[0]["uid"], "start/");
    // The 90 seconds between activation and leaving are reported as the time. Nobody is signed in,
    // which the first hit shows as an empty uid and the second as 0.
    EXPECT_EQ(hits[1]["ct"] + "/" + hits[1]["uid"] + "/" + hits[1]["time"], "stop/0/90");
}

TEST(StartUp, AnEndedSessionLeadsToSignInOnceHoweverManyRequestsRun) {
    App app({.signedIn = true});
    app.service().answer("/user/info/my", sessionEnded);
    // Three requests meet the ended session together. None of their callbacks may run, since the
    // application deals with it centrally.
    for (int request = 0; request < 3; ++request)
        LXUserDataCommand().getMyInfo([](auto*, bool) { FAIL() << "the caller is told"; });
    app.pass(1s);
    EXPECT_TRUE(app.shows(signInButton));
    // The service must answer normally again, or the new session would count as ended at once.
    app.service().recover();
    // The sign-in screen still has the name filled in, so the field is found by its content and
    // not by its placeholder.
    app.type("小雨", "").type("密码", "123456").tap(signInButton);
    EXPECT_TRUE(app.shows("我的"));
}

TEST(StartUp, ASessionThatEndedMeanwhileLeadsToSignInAfterTheLaunch) {
    App app({.signedIn = true});
    app.service().answer("/user/info/my", sessionEnded);
    // The ended session is noticed during the launch, but the sign-in has to wait until the launch
    // is over.
    EXPECT_FALSE(app.launch().pass(2s).shows(signInButton));
    EXPECT_TRUE(app.pass(2s).pass(8s).shows(signInButton));
}

TEST(StartUp, AnEndedSessionLeadsToSignInFromAPresentedScreenToo) {
    App app;
    app.type(nameField, "新同学").type("密码", "123456").tap(signInButton);
    // The profile form is in front now, presented after the sign-in. The sign-in has to come up
    // from there, and the form must return afterwards.
    app.service().answer("/user/info/my", sessionEnded);
    LXUserDataCommand().getMyInfo([](auto*, bool) {});
    app.pass(1s).type("密码", "123456").tap(signInButton);
    EXPECT_EQ(app.screen()->title(), "完善资料");
}

TEST(StartUp, DamagedFilesCostASignInAndNothingElse) {
    App app({.signedIn = true});
    for (const QString name : {"Cookies", "USERINFO.plist", "Config.plist"}) {
        // The list breaks off in the middle of a tag and ends with a byte that is not valid UTF-8,
        // so neither a parser nor a text decoder can finish it.
        platform::replaceFile(platform::documentsFolder() + "/" + name, "<plist><dict><key>\xff");
        app.restart();
        if (name == "Config.plist") {
            EXPECT_TRUE(app.shows("我的")) << "the backup list repairs it in time";
            continue;
        }
        // Whether the name is still known depends on which file was damaged; it is typed when the
        // field shows its placeholder.
        if (app.shows(nameField)) app.type(nameField, "小雨");
        EXPECT_TRUE(app.type("密码", "123456").tap(signInButton).shows("我的")) << qPrintable(name);
    }
}

TEST(StartUp, AServiceThatSpeaksANewerInterfaceSendsTheStudentToTheStore) {
    App app({.signedIn = true});
    QString opened;
    // Replaces the system's opener, so no browser starts. The comma expression stores the address
    // and reports success.
    platform::setOpener([&](const QString& url) { return (opened = url), true; });
    app.service().answer("/user/info/my", R"({"state": 1, "version": "6"})");
    EXPECT_TRUE(app.restart().shows("应用版本过低，请升级"));
    app.tap("确认");
    EXPECT_EQ(opened, platform::setting("storePage"));
}

} // namespace
