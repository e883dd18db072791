/*
 * Drives the practice part of the app through its real screens: taps go in by label or by window
 * position, and a local service answers, refuses, delays or drops requests. A test checks three
 * places against each other: what the screen shows, which requests went out, and what the answer
 * file on disk holds. The fixture opens one sample paper under id 7; a derived fixture swaps in
 * three plain questions to test timing. The order of steps matters: troubles are set before the
 * tap that meets them, and forgotten requests restart the counts.
 */
#include <gtest/gtest.h>

#include <QQuickWindow>

#include "app/routes/PracticeRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Notifications.h"
#include "platform/net/Reachability.h"
#include "platform/view/base/Window.h"
#include "player/LXCCPlayerView.h"
#include "practice/LXCorrectionViewController.h"
#include "practice/SamplePaper.h"
#include "support/App.h"
#include "support/WaitFor.h"

namespace {

const QString submitPath = "/zode/action/submit";

// gtest builds a new fixture for each test, so each one starts with a signed-in app of its own.
// Within a test the service, the answer file and the recorded requests carry on, also across
// restart() and from one round of a loop to the next.
class Practising : public testing::Test {
protected:
    // With both flags off, the stored answer is cut out of the paper, so it opens as one that can
    // be done. With hasResult the answer stays in, which gives a paper that already has a result
    // and is done a second time.
    App& openSample(bool isAnalysis = false, bool hasResult = false) {
        auto paper = samplePaper();
        if (!isAnalysis && !hasResult) paper.replace(R"("answer": ["102"],)", "");
        app.service().answer("/zode/dosheet/get", paper);
        return app.open(routes::Practice{.examationID = "7", .isAnalysis = isAnalysis});
    }
    /// The items of the bar, from the right.
    App& tapBarItem(int index) { return app.tap(QPointF(350 - 40 * index, 42)); }
    /// The service accepts it, but hasn't answered yet.
    void submit() {
        // Returns while the request is still under way: the last step is press(), which doesn't
        // wait, and the answer is held back by 300 ms. What a test does next therefore happens
        // between sending and answer. The tap at (187, 645) opens the answer card, which holds the
        // button to hand in.
        app.service().answer(submitPath, R"({"state": 1})");
        app.service().trouble(submitPath, {.delay = 300});
        app.tap(QPointF(187, 645)).tap("交卷并查看结果");
        press("交卷");
    }
    /// Doesn't wait for what follows.
    void press(const QString& text) {
        // The text must be on the screen, as its view is used at once. The centre is converted to
        // window coordinates, because the tap is given to the window and not to the view.
        const auto* button = app.find(text);
        hands::tap(button->convertTo(nullptr, button->bounds()).center());
    }
    QString savedPath() const { return platform::documentsFolder() + "/ANSWER.plist"; }
    // Reads the file anew at each call, so it shows what would survive a kill at that moment. The
    // file must be readable; an entry that is missing comes back as an empty map.
    QVariantMap saved() const {
        return platform::readPropertyList(savedPath())->value("1001-7").toMap();
    }
    // Needs at least one recorded request to this path, so don't call it straight after
    // forgetRequests().
    local::Request last(const QString& path) { return app.service().requests(path).last(); }

    App app{{.signedIn = true}};
};

TEST_F(Practising, ADailyPaperLeadsToItsReportAndItsRowFollows) {
    app.tap("练习")
        .tap("数学一")
        .tap("每日一练")
        .tap(QPointF(150, 100))
        .tap("开始做题")
        .tap("A")
        .pass(5s);
    app.tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷").pass(1s);
    EXPECT_EQ(last(submitPath)["sid"], "3");
    ASSERT_EQ(app.screenName(), "LXPracticeReportViewController");
    EXPECT_TRUE(app.tap("2").shows("第2题"));

    // Going back twice passes the report and ends in the list. The list then asks with a psize of
    // 1, so it fetches a single row and not its whole content, and the same row now leads to the
    // report.
    app.screen()->navigation()->tapBack();
    app.pass(1s).screen()->navigation()->tapBack();
    EXPECT_EQ(app.pass(1s).screen()->title(), "每日一练");
    EXPECT_EQ(last("/zode/sheet/list")["psize"], "1");
    EXPECT_EQ(app.tap(QPointF(150, 100)).screenName(), "LXPracticeReportViewController");
}

TEST_F(Practising, APaperThatIsOnlyBegunDoesNotCountInTheRate) {
    const auto figures = app.tap("练习").tap("数学一").texts();
    app.tap("智能练习").tap("开始做题").screen()->navigation()->tapBack();
    // The figure stands directly before its label in the order of the texts, so the label must be
    // on the screen in both lists that are compared.
    const auto rateIn = [](const QStringList& texts) { return texts[texts.indexOf("正答率") - 1]; };
    EXPECT_EQ(rateIn(app.pass(1s).pass(1s).texts()), rateIn(figures));
}

TEST_F(Practising, PicksSurviveADamagedFileAKillAndAFailedSubmission) {
    // A property list that breaks off in the middle of a key can't be parsed. The paper must open
    // all the same, and the next pick must replace the broken file with a good one.
    platform::replaceFile(savedPath(), "<plist><dict><key>");
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s).tap("下一题").tap("B");
    // A pick is written as question, option, letter and a number: option 101 of question 11 gives
    // 11_101|A_1. Picks are joined by commas, and the same string is what the submission sends as
    // its answers.
    EXPECT_EQ(saved()["data"], "11_101|A_1,12_202|B_2");

    app.restart();
    openSample().tap("继续做题").tap("去交卷");
    // The connection is refused, so the service gives no answer at all. The picks must still be in
    // the file afterwards, as nobody has accepted them.
    app.service().trouble(submitPath, {.refuse = true});
    app.service().answer("/zode/report/get", R"({"state": 1})");
    EXPECT_EQ(app.tap("交卷并查看结果").toast(), "网络链接失败")
        << "one is for paper, none is open";
    EXPECT_TRUE(saved().contains("data"));

    app.service().recover();
    app.service().forgetRequests();
    app.service().answer(submitPath, R"({"state": 1})");
    const auto* button = app.pass(3s).find("交卷并查看结果");
    // The place is worked out before the first tap, because the button may be gone by the second
    // one. Both taps hit the same spot, and a double click must send one submission.
    const auto place = button->convertTo(nullptr, button->bounds()).center();
    hands::tap(place);
    app.tap(place);
    EXPECT_EQ(app.service().requests(submitPath).size(), 1);
    EXPECT_EQ(last(submitPath)["answers"], "11_101|A_1,12_202|B_2");
    // An accepted paper loses its picks but keeps its entry: the time is all that stays. The tests
    // below use this as the sign that a paper is done.
    EXPECT_EQ(saved().keys(), QStringList("time"));
    EXPECT_TRUE(app.pass(1s).shows("点击加载重试")) << "the service has no report of this paper";
}

TEST_F(Practising, PicksSurviveAFileThatCannotBeReadForAWhile) {
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    const auto picked = platform::readFile(savedPath());
    // A folder under the file's name makes reading fail although something is there. This differs
    // from a missing file, which would simply mean that there are no picks yet.
    const auto hide = [this] { return QFile::remove(savedPath()) && QDir().mkdir(savedPath()); };
    const auto giveBack = [&] {
        return QDir().rmdir(savedPath()) && platform::replaceFile(savedPath(), *picked);
    };
    // Both rounds start from the file as it was after the first pick, since giveBack() restores
    // the bytes read above. When the file is back before the start, she goes on at question 12.
    // When it comes back after the start, she stands on the first page and needs three steps to
    // get there, and the first pick must be merged with the new one.
    for (const bool isSoon : {true, false}) {
        SCOPED_TRACE(isSoon);
        app.restart();
        ASSERT_TRUE(hide());
        openSample();
        if (isSoon) {
            ASSERT_TRUE(giveBack());
            app.tap("开始做题");
        } else {
            app.tap("开始做题");
            ASSERT_TRUE(giveBack());
            app.tap("下一题").tap("下一题").tap("下一题");
        }
        app.tap("B").pass(1s);
        EXPECT_EQ(saved()["data"], "11_101|A_1,12_202|B_2");
    }
}

TEST_F(Practising, AnAcceptedPaperIsDoneAlsoWhenItWasCoveredOrLeftMeanwhile) {
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    submit();
    // The answer arrives while the cart lies on top. The report must not push itself over the
    // cart; it is there once she has gone back.
    EXPECT_TRUE(screens::is<routes::Cart>(app.open(routes::Cart{}).screen()));
    app.screen()->navigation()->tapBack();
    EXPECT_EQ(app.pass(1s).screenName(), "LXPracticeReportViewController");
    app.screen()->navigation()->popToRoot();

    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    submit();
    // Here the practice screen is gone when the answer comes, so clearing the picks can't depend
    // on the screen being alive.
    app.screen()->navigation()->popToRoot();
    platform::Clock::advance(1s); // it has gone before the answer comes
    app.settle();
    EXPECT_EQ(saved().keys(), QStringList("time"));

    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    submit();
    app.screen()->navigation()->popToRoot();
    platform::Clock::advance(1s);
    const QVariantMap newer{{"data", "11_101|A_1,12_202|B_2"}}; // it was opened again meanwhile
    // Stands for picks made after the paper was sent. The answer belongs to the shorter list with
    // question 11 alone, so it must leave this entry exactly as it is, without even adding a time.
    platform::writePropertyList(savedPath(), {{"1001-7", newer}});
    app.settle();
    EXPECT_EQ(saved(), newer);
}

TEST_F(Practising, APaperThatIsOpenTwiceGoesOnWhereItWasBegunLast) {
    // Three screens of the same paper lie on top of each other. The first is not begun, the second
    // picks A, and the third must find that pick in order to offer going on at question 12.
    openSample();
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    openSample().tap("继续做题").tap("B").pass(1s);
    EXPECT_EQ(saved()["data"], "11_101|A_1,12_202|B_2");
    app.screen()->navigation()->tapBack();
    // One step back from the top copy ends in the study screen, so the two older copies don't come
    // up again. They must not write their older state over the file on their way out either.
    EXPECT_EQ(app.pass(1s).settle().screen(), AppDelegate::shared().studyMainVC.get());
    EXPECT_EQ(saved()["data"], "11_101|A_1,12_202|B_2");
}

TEST_F(Practising, ATimedSheetWaitsInAPauseAndIsSubmittedOnceWhenItRunsOut) {
    openSample().tap("开始做题");
    // The pause covers the sheet and counts no answers yet. The ten minutes that follow are far
    // more than the paper allows, so a clock that ran on here would hand it in.
    EXPECT_TRUE(tapBarItem(1).shows("共3题, 已答0题"));
    app.pass(10min).tap("继续做题");
    EXPECT_EQ(app.service().requests("/zode/action/continue").size(), 1);
    EXPECT_TRUE(app.service().requests(submitPath).isEmpty());

    // The paper allows two minutes. They run out in the first pass, and the further minute shows
    // that a refused submission isn't repeated by the clock.
    app.pass(2min).pass(1min); // the service doesn't know this paper, and refuses
    ASSERT_EQ(app.service().requests(submitPath).size(), 1);
    // The time is sent in seconds: two minutes give 120, and neither the ten minutes of the pause
    // nor the minute after the end is in it.
    EXPECT_EQ(last(submitPath)["ptime"], "120");
    app.service().answer(submitPath, R"({"state": 1})");
    app.service().answer("/zode/report/get", R"({"state": 1})");
    EXPECT_EQ(app.tap("交卷并查看结果").toast(), "考试时间到，已自动交卷");

    app.pass(3s).service().forgetRequests();
    // The paper has a result and the earlier go used up its two minutes. At 115 seconds the sheet
    // must still be open; five more end it. As nothing was picked, nothing is sent and the old
    // result stays.
    openSample(false, true).tap("开始做题").pass(115s);
    EXPECT_EQ(app.screenName(), "LXPracticeViewController") << "a second go has its own time";
    EXPECT_EQ(app.pass(5s).toast(), "考试时间到，没有作答，成绩不变");
    EXPECT_EQ(app.screenName(), "LXPracticeReportViewController");
    EXPECT_TRUE(app.service().requests(submitPath).isEmpty());
}

TEST_F(Practising, TheClockStandsWhileTheWindowIsMinimised) {
    openSample().tap("开始做题").pass(20s);
    platform::Lifecycle::shared().didEnterBackground();
    app.pass(10min);
    platform::Lifecycle::shared().didBecomeActive();
    EXPECT_EQ(app.pass(1s).service().requests("/zode/action/continue").size(), 1);
    EXPECT_TRUE(app.service().requests(submitPath).isEmpty());
    // 1:38 means that 22 of the 120 seconds are used. The ten minutes in the background are not
    // among them; they would have ended the paper.
    EXPECT_TRUE(app.shows("00:01:38"));

    submit();
    // Replaces the acceptance that submit() has set, while the request is still waiting for its
    // answer.
    app.service().answer(submitPath, R"({"state": 0})");
    auto& window = ui::Window::shared();
    // From here on the state of the real window moves the lifecycle, where the first half of the
    // test called it by hand.
    window.leadLifecycle();
    window.quickWindow()->showMinimized();
    app.settle().pass(10min);
    EXPECT_EQ(app.service().requests(submitPath).size(), 1) << "refused, and not sent again";
    window.quickWindow()->showNormal();
    // Between the two readings, 1:38 and 1:30, eight seconds are gone, six of them in this pass.
    // The ten minimised minutes don't count.
    EXPECT_TRUE(app.pass(6s).shows("00:01:30"));
}

TEST_F(Practising, ASheetThatWasMadeForHerIsFoundAgainWhateverBreaksOff) {
    const routes::Practice exercise{.isCreatePractice = true,
                                    .collectionDic = {.stype = "2", .sid = "3"}};
    // Two ways to fail that must not be mixed up: cut() breaks the connection, so no answer comes,
    // while refuse() lets the service answer with state 0 and a message.
    const auto cut = [this](const char* path) { app.service().trouble(path, {.refuse = true}); };
    const auto refuse = [this](const QString& path) {
        app.service().answer(path, R"({"state": 0, "errmsg": "系统繁忙"})");
    };
    const auto leave = [this] { app.screen()->navigation()->popToRoot(); };
    const auto handIn = [this] { app.tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷"); };
    const struct {
        const char* name;
        std::function<void()> breakOff;
        const char* state;
    } cases[] = {
        {"killed", [] {}, "继续做题"},
        {"left offline",
         [&] {
             cut("/zode/action/pause");
             leave();
         },
         "继续做题"},
        {"refused when it was left",
         [&] {
             refuse("/zode/action/pause");
             leave();
         },
         "继续做题"},
        {"handed in offline",
         [&] {
             // The temporary byte array lives until the end of the whole statement, so the pointer
             // it hands to cut() stays valid during the call.
             cut(submitPath.toLatin1());
             handIn();
             leave();
         },
         "查看解析"},
        {"refused when it had waited for a line",
         [&] {
             cut(submitPath.toLatin1());
             handIn();
             app.service().recover();
             refuse(submitPath);
             leave();
         },
         "查看解析"},
    };
    for (const auto& example : cases) {
        SCOPED_TRACE(example.name);
        app.open(routes::PracticeRecords{"3"});
        // The cases share one app and their records pile up. Counting before and after shows that
        // a case added exactly one sheet: none is lost, and none is created twice.
        const auto before = app.texts().count("智能练习");
        leave();
        app.pass(1s).open(exercise).tap("开始做题").tap("A").pass(1s);
        example.breakOff();
        // The service works again before the restart, so whatever was left over can be sent when
        // the app starts.
        app.pass(1s).service().recover();
        app.restart().open(routes::PracticeRecords{"3"});
        EXPECT_EQ(app.texts().count("智能练习"), before + 1);
        // The state stands directly before the title in the order of the texts, and the last title
        // is that of the newest sheet. A sheet that was handed in must read as done, also when the
        // first attempts failed; one that was merely left can be continued.
        EXPECT_EQ(app.texts()[app.texts().lastIndexOf("智能练习") - 1], example.state);
        leave();
        app.pass(1s);
    }
}

TEST_F(Practising, WhatSheHandedInWithoutANetworkGoesOutLaterButNotOverNewerPicks) {
    app.service().trouble(submitPath, {.refuse = true});
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    app.tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷");
    // The handed-in paper holds question 11 alone, while the file now holds question 12 as well.
    // Sending the waiting one after the restart would finish the paper without the new pick, so a
    // pause is reported instead.
    openSample().tap("继续做题").tap("B").pass(1s);
    app.service().recover();
    app.service().forgetRequests();
    app.restart();
    EXPECT_TRUE(app.service().requests(submitPath).isEmpty());
    EXPECT_EQ(last("/zode/action/pause")["id"], "7");
    EXPECT_EQ(saved()["data"], "11_101|A_1,12_202|B_2");

    app.service().trouble(submitPath, {.refuse = true});
    openSample().tap("继续做题").tap("去交卷").tap("交卷并查看结果");
    app.pass(3s).screen()->navigation()->popToRoot();
    app.pass(1s).service().recover();
    app.service().answer(submitPath, R"({"state": 1})");
    // The paper itself comes without a result here, yet the report opens. What waited since she
    // left is sent first, with both picks.
    EXPECT_EQ(openSample().screenName(), "LXPracticeReportViewController");
    EXPECT_EQ(last(submitPath)["answers"], "11_101|A_1,12_202|B_2");
}

TEST_F(Practising, APaperThatWaitsStaysHandedInWhenSheOnlyLooksAtItAgain) {
    app.service().trouble(submitPath, {.refuse = true});
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    app.tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷").tap("返回题目");
    app.service().recover();
    app.service().answer(submitPath, R"({"state": 1})");
    app.service().forgetRequests();
    // Tells the app that there is a network again, which is what sets waiting papers going. This
    // one is open on the screen, so it has to stay.
    platform::Reachability::shared().set(platform::Reach::Cellular);
    tapBarItem(1).tap("继续做题");
    EXPECT_TRUE(app.service().requests(submitPath).isEmpty()) << "she may still change it";

    app.screen()->navigation()->tapBack();
    // Leaving the sheet releases the paper: it goes out as handed in, once, and no pause is
    // reported that would mark it as merely interrupted.
    EXPECT_EQ(app.pass(1s).toast(), "联网后将自动交卷");
    EXPECT_EQ(app.service().requests(submitPath).size(), 1);
    EXPECT_TRUE(app.service().requests("/zode/action/pause").isEmpty());
    EXPECT_EQ(saved().keys(), QStringList("time"));
}

TEST_F(Practising, APaperGoesOutOnceThoughSheHandsItInWhileItGoesByItself) {
    app.service().trouble(submitPath, {.refuse = true});
    openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
    app.tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷").pass(3s);
    app.service().recover();
    app.service().answer(submitPath, R"({"state": 1})");
    // The delay keeps the automatic submission under way while she presses the buttons. Without it
    // the answer could be there before her own attempt begins.
    app.service().trouble(submitPath, {.delay = 300});
    app.service().forgetRequests();
    platform::Reachability::shared().set(platform::Reach::Cellular);
    press("交卷并查看结果");
    press("交卷");
    const auto isSent = [this] { return !app.service().requests(submitPath).isEmpty(); };
    // Polls for the request without settling, because settling would also wait for the answer, and
    // the check for the busy state would come too late.
    ASSERT_TRUE(happensWithin(5s, isSent));
    EXPECT_TRUE(app.busy()) << "though it is known that nothing is newer";
    EXPECT_EQ(app.settle().pass(1s).screenName(), "LXPracticeReportViewController");
    EXPECT_EQ(app.service().requests(submitPath).size(), 1);
}

TEST_F(Practising, TheClockGoesOnWhenAPaperThatWaitedIsRefused) {
    app.service().trouble(submitPath, {.refuse = true});
    openSample().tap("开始做题").tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷");
    app.service().recover();
    app.service().answer(submitPath, R"({"state": 0})");
    platform::Reachability::shared().set(platform::Reach::Cellular);
    // The requests are forgotten after the refusal, so the one counted below can come from the
    // clock alone. It shows that the clock, which stood while the paper waited, runs again.
    app.settle().tap("返回题目").service().forgetRequests();
    app.pass(2min);
    EXPECT_EQ(app.service().requests(submitPath).size(), 1) << "the time is over";
}

TEST_F(Practising, APaperThatWaitedLeavesANewerResultOfAnotherDeviceAsItIs) {
    const QString recordsPath = "/zode/record/list";
    // The record of the other device wins when it is both done and later. With a paper handed in
    // at 1000, a done record of 1060 keeps it back, one of 940 lets it go, and one of 1060 that is
    // merely begun lets it go too.
    const struct {
        const char* elsewhere;
        int secondsLater;
        int state;
        int sent;
    } cases[] = {{"done later", 60, 1, 0}, {"done before", -60, 1, 1}, {"only begun", 60, 0, 1}};
    for (const auto& example : cases) {
        SCOPED_TRACE(example.elsewhere);
        openSample().tap("开始做题").tap("下一题").tap("A").pass(1s);
        app.service().trouble(submitPath, {.refuse = true});
        app.tap(QPointF(187, 645)).tap("交卷并查看结果").tap("交卷");
        const auto handedIn = qint64(platform::Clock::unixTime());

        app.service().recover();
        app.service().answer(submitPath, R"({"state": 1})");
        // The submission itself would be accepted now. What holds it back is that the records
        // can't be read, first because the connection is refused and then because the service
        // answers with an error.
        app.service().trouble(recordsPath, {.refuse = true});
        app.service().forgetRequests();
        app.restart();
        app.service().recover();
        app.service().answer(recordsPath, R"({"state": 0, "errmsg": "系统繁忙"})");
        app.restart();
        EXPECT_TRUE(app.service().requests(submitPath).isEmpty()) << "nobody knows what is newer";
        app.service().recover();
        app.service().answer(submitPath, R"({"state": 1})");
        app.service().answer(recordsPath, QString(R"({"state": 1, "res": {"list": [
                                 {"id": "7", "subtime": %1, "state": %2}]}})")
                                              .arg(handedIn + example.secondsLater)
                                              .arg(example.state)
                                              .toUtf8());
        app.restart();
        EXPECT_EQ(app.service().requests(submitPath).size(), example.sent);
        // Also the paper that was not sent has lost its picks, so it won't be tried again at a
        // later start.
        EXPECT_EQ(saved().keys(), QStringList("time"));
    }
}

TEST_F(Practising, TheClockLeavesWhatSheHandedInOnAnotherDeviceMeanwhile) {
    // One minute is used here and one after the return, which makes the two the paper allows. The
    // minute in the background between them isn't counted.
    openSample().tap("开始做题").pass(1min);
    const auto record =
        R"({"state": 1, "res": {"list": [{"id": "7", "subtime": %1, "state": 1}]}})";
    app.service().answer("/zode/record/list",
                         QString(record).arg(qint64(platform::Clock::unixTime())).toUtf8());
    platform::Lifecycle::shared().didEnterBackground();
    app.pass(1min);
    platform::Lifecycle::shared().didBecomeActive(); // a look is no answer
    app.pass(1min);
    EXPECT_EQ(app.screenName(), "LXPracticeReportViewController");
    EXPECT_TRUE(app.service().requests(submitPath).isEmpty());
}

TEST_F(Practising, ARowFollowsItsPaperAlsoWhenTheListHasChanged) {
    const auto answer = [this](const QByteArray& rows) {
        app.service().answer("/zode/sheet/list",
                             R"({"state": 1, "res": {"list": [)" + rows + "]}}");
    };
    answer(R"({"id": "7", "title": "昨天"})");
    app.service().answer(submitPath, R"({"state": 1})");
    app.open(routes::PaperList{.myExerciseListType = 1, .sid = "3"});
    app.service().answer("/zode/dosheet/get", samplePaper());
    app.tap("昨天").tap("开始做题").tap("下一题").tap("A").pass(1s);
    // Another paper has moved into the first place meanwhile. The row must be found by its id 7;
    // going by its position would put the result on the wrong paper.
    answer(R"({"id": "8", "title": "今天"}, {"id": "7", "title": "昨天", "state": 1,
                                            "rpercent": "40%"})");
    submit();
    app.settle().pass(1s).screen()->navigation()->tapBack();
    EXPECT_TRUE(app.pass(1s).pass(1s).shows("40%正确率"));
    EXPECT_TRUE(app.shows("今天"));
}

TEST_F(Practising, TheCardOpensOnlyWhenSheAsksForItAndHasSeenTheLastQuestion) {
    // Turns the last question into a choice with one option, so that picking on the last page can
    // be tried. A pick turns the page elsewhere, but here it must not open the card.
    const auto* choice = R"("typeid": 1, "answer": [{"id": "301", "qid": "13", "title": "A"}])";
    app.service().answer("/zode/dosheet/get", samplePaper().replace(R"("typeid": 4)", choice));
    app.open(routes::Practice{.examationID = "7"}).tap("开始做题");
    for (int i = 0; i < 5; ++i) press("下一题"); // faster than the pages turn
    EXPECT_TRUE(app.pass(1s).shows("第3题"));
    EXPECT_FALSE(app.shows("返回题目"));
    EXPECT_FALSE(app.tap("A").pass(1s).shows("返回题目"));
    // Taps the place and not the label, as an impatient finger does: once the card is open, the
    // second tap hits whatever the card has there.
    const QPointF next(310, 645);
    EXPECT_TRUE(app.tap(next).shows("返回题目"));
    EXPECT_FALSE(app.pass(1s).tap(next).shows("返回题目")) << "one tap too many hands in nothing";
}

/// Three single choices without a clock.
class Picking : public Practising {
protected:
    Picking() {
        QByteArray questions;
        // Fills the template with the number: for 2 it gives question 12 with the options 201 and
        // 202. Replacing in the whole string is fine, as the earlier questions have no N left; the
        // template must not use that letter for anything else.
        for (const auto* number : {"1", "2", "3"}) {
            questions += R"({"answerdata": [{"id": "1N", "num": N, "typeid": 1, "answer": [
                {"id": "N01", "qid": "1N", "title": "A"}, {"id": "N02", "qid": "1N", "title": "B"}]}]},)";
            questions.replace("N", number);
        }
        // Drops the comma after the last question, which JSON doesn't allow.
        questions.chop(1);
        app.service().answer(
            "/zode/dosheet/get",
            R"({"state": 1, "res": {"sheet": {"id": "7"}, "qlist": [)" + questions + "]}}");
        app.open(routes::Practice{.examationID = "7"}).tap("开始做题");
    }
    /// By the clock from the first pick, as `pick` is over.
    void at(platform::Clock::duration time) { platform::Clock::advance(begun_ + time - now()); }
    void pick(const QString& option) {
        press(option);
        begun_ = now();
    }
    // A std::string, because gtest prints it as text when a comparison fails.
    std::string picks() const { return saved()["data"].toString().toStdString(); }

private:
    static platform::Clock::time_point now() { return platform::Clock::now(); }
    platform::Clock::time_point begun_;
};

TEST_F(Picking, WhatIsMeantForAQuestionDoesNothingToTheNextOne) {
    const auto place = [this](const QString& text) {
        const auto* view = app.find(text);
        return view->convertTo(nullptr, view->bounds()).center();
    };
    // The places are taken on the first question. After the page has turned, the same spots belong
    // to the second question, which is exactly where a late finger would land.
    const auto option = place("B");
    const auto next = place("下一题");
    const QPointF star(350, 42);
    const struct {
        const char* name;
        std::function<void()> act;
    } cases[] = {
        {"a correction", [&] { hands::tap(option); }},
        {"a star", [&] { hands::tap(star); }},
        {"the next question", [&] { hands::tap(next); }},
        {"a swipe",
         [] {
             hands::flick({300, 400}, {100, 400});
         }},
        {"a key", [] { hands::press(Qt::Key_Right); }},
        {"a slow press",
         [&] {
             ui::Window::shared().touchBegan(option);
             platform::Clock::advance(600ms);
             ui::Window::shared().touchEnded(option);
         }},
    };
    for (const auto& example : cases) {
        // Three moments after a pick, while the page is about to turn, turning, or has just
        // turned. Input at any of them must neither change the first pick nor touch question 2,
        // and the page must move on by one question, not two.
        for (const auto time : {310ms, 550ms, 750ms}) {
            SCOPED_TRACE(example.name + std::to_string(time.count()));
            pick("A");
            at(time);
            example.act();
            EXPECT_TRUE(app.pass(1s).shows("第2题"));
            EXPECT_EQ(picks(), "11_101|A_1");
            // Goes back for the next round. Picking A once more on an answered question must turn
            // the page again.
            app.tap("上一题");
        }
    }
    EXPECT_TRUE(app.service().requests("/zode/coll/add").isEmpty());
}

TEST_F(Picking, LosesNothingOfAFastStudent) {
    pick("B");
    // At 280 ms a correction still counts, whereas the test above shows that it is dropped at 310
    // ms. B is picked first and A must be what stays.
    at(280ms);
    const auto* right = app.find("A");
    const auto place = right->convertTo(nullptr, right->bounds()).center();
    ui::Window::shared().touchBegan(place); // the page stays below her finger
    platform::Clock::advance(500ms);
    ui::Window::shared().touchEnded(place);
    // 850 ms after she lets go, the next question takes picks again; 750 ms after a pick was still
    // too early above.
    platform::Clock::advance(850ms);
    pick("B");
    platform::Clock::advance(850ms);
    pick("A");
    EXPECT_EQ(picks(), "11_101|A_1,12_202|B_1,13_301|A_1");

    press("上一题");
    // 300 ms after a step back an option press changes nothing, so the answers of questions 12 and
    // 11 stay as they were.
    platform::Clock::advance(300ms);
    pick("A");
    at(400ms);
    press("上一题");
    platform::Clock::advance(300ms);
    press("B");
    EXPECT_EQ(picks(), "11_101|A_1,12_202|B_1,13_301|A_1");
}

TEST_F(Practising, AStarWaitsAloneForTheService) {
    const QString add = "/zode/coll/add";
    const QString remove = "/zode/coll/del";
    const QPointF star(350, 42);
    app.service().trouble(add, {.delay = 300});
    openSample().tap("开始做题").tap("下一题");
    // The second tap comes while the first request is still open and must not send another. The
    // star doesn't block the screen meanwhile, so the option below it can be picked.
    hands::tap(star);
    hands::tap(star);
    EXPECT_FALSE(app.busy());
    press("B");
    EXPECT_EQ(app.settle().toast(), "收藏成功");
    EXPECT_TRUE(app.pass(1s).shows("少选不得分")) << "the page turns as after any choice";
    EXPECT_EQ(app.service().requests(add).size(), 1);

    app.service().answer(remove, R"({"state": 0, "errmsg": "系统繁忙"})");
    app.service().trouble(remove, {.delay = 300});
    app.tap("上一题").pass(1s);
    hands::tap(star);
    // Between question 11 and question 12 lies a page of its own, the one with the rule for this
    // kind of choice, so two steps are needed.
    for (int i = 0; i < 2; ++i) press("下一题");
    platform::Clock::advance(1s);
    hands::tap(star); // this question was a favourite before
    QStringList asked;
    for (const auto& request : app.settle().service().requests(remove)) asked << request["fid"];
    // Both removals are under way together, so the star waits for each question separately and the
    // order of arrival isn't fixed.
    asked.sort(); // they go out at the same time
    EXPECT_EQ(asked, QStringList({"11", "12"}));

    // The same failure is told in two ways. While the question is on the screen the service's own
    // message is enough; after a step to another page the toast has to name the question.
    EXPECT_EQ(app.pass(3s).tap(star).toast(), "系统繁忙");
    hands::tap(star);
    press("上一题");
    platform::Clock::advance(1s);
    EXPECT_EQ(app.settle().toast(), "第2题的收藏未能更新") << "she looks at something else";
}

TEST_F(Practising, ADoubleClickOnAStarSetsIt) {
    openSample().tap("开始做题").tap("下一题");
    for (int i = 0; i < 2; ++i) {
        hands::tap({350, 42});
        // Settling lets the first answer arrive before the second tap. Guarding against an open
        // request is therefore not enough: the second tap of a double click must be dropped by
        // time, while one a second later removes the star.
        app.settle(); // the service is quicker than her finger
    }
    EXPECT_EQ(app.toast(), "收藏成功");
    EXPECT_EQ(app.pass(1s).tap(QPointF(350, 42)).toast(), "已取消收藏");
}

TEST_F(Practising, LeavingSavesAndTellsTheServiceWithoutAsking) {
    openSample().tap("开始做题").pass(20s).screen()->navigation()->tapBack();
    EXPECT_EQ(app.pass(1s).settle().screen(), AppDelegate::shared().studyMainVC.get());
    EXPECT_EQ(saved()["time"], "21");
    EXPECT_EQ(last("/zode/action/pause")["id"], "7");
}

TEST_F(Practising, TheAnalysisShowsRightAndPickedOptionsAndTakesAnErrorReport) {
    EXPECT_TRUE(openSample(true).shows("正确答案：A    你的答案：B"));
    // The sample doesn't allow the video, so the tap ends in a message. The test after this one
    // adds the permission to the paper.
    EXPECT_EQ(app.tap("视频解析").toast(), "视频解析为VIP专享，开通会员即刻享有哦！");
    tapBarItem(0);
    EXPECT_EQ(last("/zode/coll/add")["fid"], "11");

    app.tap("纠错").type("请描述你发现的错误", "答案有误").tap("提交");
    EXPECT_EQ(app.toast(), "添加成功");
    const auto report = last("/course/debug/add");
    // The three fields are joined to be checked at once: question 11, type 6 and the text she
    // typed.
    EXPECT_EQ(report["fid"] + report["ftype"] + report["content"], "116答案有误");
    EXPECT_EQ(app.pass(3s).tap("查看更多").screenName(), "LXPracticeCommentViewController");
}

TEST_F(Practising, AnExplanationPlaysAtOnceInFullScreenAndIsGoneWhenThatIsLeft) {
    app.service().answer("/zode/dosheet/get",
                         samplePaper().replace(R"("sid":)", R"("allow": 1, "sid":)"));
    app.open(routes::Practice{.examationID = "7", .isAnalysis = true}).tap("视频解析");
    EXPECT_EQ(last("/partner/lesson/info")["video"], "Q1");
    // The pointer turns null when the player is destroyed, which lets the test wait for its end
    // without touching a dead object.
    const QPointer player = dynamic_cast<LXCCPlayerView*>(app.screen()->fullScreenView());
    ASSERT_TRUE(player);
    app.until([&] { return player->movie().currentPlaybackTime() > 0; }).pass(1s);

    // The way out is in the upper left corner of the player, so the point is converted from its
    // coordinates to those of the window.
    app.tap(player->convertTo(nullptr, QPointF(20, 20))).until([&] { return !player; });
    EXPECT_TRUE(app.shows("视频解析"));
    EXPECT_EQ(last("/x.gif")["ct"], "video");
}

TEST_F(Practising, AnErrorReportThatIsAcceptedClosesOnlyItsForm) {
    auto* analysis = openSample(true).screen();
    app.service().trouble("/course/debug/add", {.delay = 300});
    const auto send = [this] {
        app.tap("纠错").type("请描述你发现的错误", "答案有误");
        press("提交");
    };
    send();
    // Her own step back is already closing the form when the acceptance arrives. Closing once more
    // would take the analysis below it away.
    app.screen()->navigation()->tapBack(); // it still slides away when the answer comes
    EXPECT_EQ(app.settle().pass(1s).screen(), analysis);
    EXPECT_EQ(app.service().requests("/course/debug/add").size(), 1);

    send();
    // Now the cart lies over the form. The form has to be taken out from beneath it, so that one
    // step back from the cart leads to the analysis.
    EXPECT_TRUE(screens::is<routes::Cart>(app.open(routes::Cart{}).screen()));
    app.screen()->navigation()->tapBack();
    EXPECT_EQ(app.pass(1s).screen(), analysis);
}

TEST_F(Practising, ATreeHandsOnTheIdsOfItsRowAndFollowsARemoval) {
    app.service().answer("/zode/wrong/list", R"({"state": 1, "res": {"list": [
        {"id": "1", "name": "高数", "qnums": 3, "sub": [{"id": "2", "pid": "1", "name": "极限", "sub": [
            {"id": "3", "pid": "2", "name": "数列", "qnums": 3}]}]}]}})");
    app.service().answer("/zode/dosheet/get", samplePaper());
    app.open(routes::QuestionTree{routes::QuestionTree::WrongQuestions, "3"});
    app.tap("本书共计3道").tap("极限").tap("本节共计3道");
    const auto asked = last("/zode/dosheet/get");
    // Type 2, then the ids down the path of the tree: book 1, chapter 2 and section 3.
    EXPECT_EQ(asked["type"] + asked["bid"] + asked["cid"] + asked["nid"], "2123");

    EXPECT_TRUE(tapBarItem(1).shows("哪些是质数"));
    EXPECT_TRUE(app.shows("第1题"));
    tapBarItem(1);
    // The third removal empties the list of three, so its screen closes by itself. The branch she
    // had opened must still be open in the tree.
    EXPECT_TRUE(tapBarItem(1).pass(1s).shows("数列")) << "back in the tree, which is still open";
}

TEST_F(Practising, OnlyAWrongQuestionThatSheSeesIsRemovedAlsoWhileSheSwipesBack) {
    app.service().answer("/zode/wrong/list", R"({"state": 1, "res": {"list": [
        {"id": "1", "name": "高数", "qnums": 3}]}})");
    app.service().answer("/zode/dosheet/get", samplePaper());
    app.open(routes::QuestionTree{routes::QuestionTree::WrongQuestions, "3"}).tap("高数");
    const QPointF bin(310, 42);
    const auto removed = [this] { return app.service().requests("/zode/wrong/del").size(); };

    app.tap("答题卡 1/3").tap(bin);
    EXPECT_EQ(removed(), 0) << "the card covers the question";
    app.tap("返回题目");
    hands::tap(bin);
    // Lets the first removal finish and the next question move up. The second tap of a double
    // click would otherwise remove a question she hasn't looked at.
    app.settle();
    hands::tap(bin);
    app.pass(1s);
    EXPECT_EQ(removed(), 1) << "a double click";
    EXPECT_TRUE(app.tap(bin).shows("答题卡 1/1"));

    app.service().trouble("/zode/wrong/del", {.delay = 300});
    hands::tap(bin);
    // Swipes from the left edge and keeps the finger down. The answer to the last removal comes
    // during the swipe, which is released below; the two ways of closing must end in the list and
    // not one screen further back.
    hands::drag({5, 300}, {100, 300}, false);
    app.settle();
    ui::Window::shared().touchEnded({100, 300});
    EXPECT_EQ(app.pass(1s).pass(1s).screen()->title(), "错题本");
    EXPECT_EQ(removed(), 3);
}

TEST_F(Practising, TheLastWrongQuestionMayGoWhileItsStarWaits) {
    app.service().answer("/zode/wrong/list", R"({"state": 1, "res": {"list": [
        {"id": "1", "name": "高数", "qnums": 1}]}})");
    app.service().answer("/zode/dosheet/get", R"({"state": 1, "res": {"qlist": [
        {"answerdata": [{"id": "11"}]}]}})");
    app.open(routes::QuestionTree{routes::QuestionTree::WrongQuestions, "3"}).tap("高数");
    app.service().trouble("/zode/coll/add", {.delay = 500});
    hands::tap({350, 42});
    hands::tap({310, 42});
    // Polls for the toast, because settling would wait for the slower star as well, whose answer
    // could replace it. That answer then meets a screen that has no question left.
    EXPECT_TRUE(happensWithin(5s, [this] { return app.toast() == "已移出错题本"; }));
    EXPECT_EQ(app.settle().pass(1s).screen()->title(), "错题本");
}

TEST_F(Practising, WhatBecameOfAQuestionIsToldAlsoWhenSheHasLeft) {
    app.service().answer("/zode/wrong/list", R"({"state": 1, "res": {"list": [
        {"id": "1", "name": "高数", "qnums": 3}]}})");
    app.service().answer("/zode/dosheet/get", samplePaper());
    app.open(routes::QuestionTree{routes::QuestionTree::WrongQuestions, "3"});
    const auto sent = [this](const char* path) { return app.service().requests(path).size(); };
    const auto tapAndLeave = [&](const QPointF& at, const char* path) {
        app.service().trouble(path, {.delay = 300});
        app.tap("高数");
        hands::tap(at);
        // The request must be out before she leaves, otherwise there would be nothing to report
        // on. It is the first one to its path, hence the count of one.
        waitFor([&] { return sent(path) == 1; });
        app.screen()->popViewWithoutAnimation();
        return app.settle().toast();
    };
    const auto lists = sent("/zode/wrong/list");
    EXPECT_EQ(tapAndLeave({310, 42}, "/zode/wrong/del"), "已移出错题本");
    // Exactly one more request for the list: the tree below follows the removal although the
    // screen that asked for it is gone.
    EXPECT_EQ(sent("/zode/wrong/list"), lists + 1) << "one question less";
    app.service().answer("/zode/coll/add", R"({"state": 0, "errmsg": "系统繁忙"})");
    EXPECT_EQ(tapAndLeave({350, 42}, "/zode/coll/add"), "第1题的收藏未能更新");
}

TEST_F(Practising, QuestionsOnOneTextOpenWhereSheWasInIt) {
    const QString line =
        "All happy families are alike; each unhappy family is unhappy in its own way. ";
    auto paper = samplePaper();
    // Puts question 14, numbered 4, before question 12 under one long text. The text is repeated
    // thirty times so that the questions can be scrolled against it.
    paper.replace(
        R"("appcontent": [{"type": "txt", "value": "哪些是质数"}], "answerdata": [)",
        (R"("split": true, "appcontent": [{"type": "txt", "value": ")" + line.repeated(30) +
         R"("}], "answerdata": [{"id": "14", "num": 4, "typeid": 2, "answer": [
                       {"id": "301", "qid": "14", "title": "A"}]},)")
            .toUtf8());
    app.service().answer("/zode/dosheet/get", paper.replace(R"("timers": "2")", R"("timers": "")"));
    EXPECT_TRUE(app.open(routes::Practice{.examationID = "7"}).shows("共4个题"));

    const auto top = [this](const QString& text) {
        const auto* view = app.find(text);
        // Gives 0 for a text that isn't shown, so comparing with 0 below means that the question
        // isn't on the current page.
        return view ? view->convertTo(nullptr, QPointF()).y() : 0;
    };
    app.tap("开始做题");
    for (int i = 0; i < 3; ++i) press("下一题"); // faster than the pages turn
    app.pass(1s);
    const double before = top("第4题");
    hands::drag({180, 500}, {180, 480});
    app.pass(1s);
    const double moved = top("第4题");
    EXPECT_LT(moved, before);
    EXPECT_EQ(top("第2题"), 0);
    app.tap("下一题");
    // Question 2 belongs to the same text and opens at the scrolled position. Question 3 further
    // down starts at the place the page had before the drag.
    EXPECT_EQ(top("第2题"), moved);
    EXPECT_EQ(top("第3题"), 0);
    app.tap("下一题");
    EXPECT_EQ(top("第3题"), before);
}

TEST_F(Practising, AMockExamThatHasBegunMeanwhileOpensWithTheFirstTap) {
    const auto answer = [this](int state) {
        app.service().answer("/zode/sheet/list",
                             R"({"state": 1, "res": {"list": [{"id": "7", "title": "模考一",
                                "mkstate": )" +
                                 QByteArray::number(state) + "}]}}");
    };
    answer(0);
    app.service().answer("/zode/dosheet/get", samplePaper());
    app.open(routes::PaperList{.myExerciseListType = 3, .sid = "3"});
    EXPECT_EQ(app.tap("模考一").toast(), "未开始");
    // The exam begins while the list is open. The test doesn't reopen the list, so a state kept
    // from the first load would wrongly answer 未开始 again.
    answer(1);
    EXPECT_TRUE(app.pass(3s).tap("模考一").pass(1s).shows("开始做题"));
}

TEST_F(Practising, APaperWithoutQuestionsOrAnAnswerSaysSo) {
    app.service().trouble("/zode/dosheet/get", {.refuse = true});
    app.open(routes::Practice{.examationID = "7"});
    app.service().recover();
    // An entry without any content counts as no question, so the paper is shown as empty and not
    // as a blank page.
    app.service().answer("/zode/dosheet/get", R"({"state": 1, "res": {"qlist": [{}]}})");
    EXPECT_TRUE(app.tap("点击加载重试").shows("这里什么都没有"));
}

TEST_F(Practising, AQuestionKeepsItsTextAndItsUploadedPictureWhenSendingFails) {
    int announced = 0;
    // Listens on the screen below the form, before the form opens. The count must stay at one
    // although she sends twice, since the first attempt fails.
    platform::observe(app.screen(), routes::askSuccessNotify, [&] { ++announced; });
    app.open(routes::Correction{.correctType = routes::Correction::Question,
                                .sidArray = {{"1", "政治"}, {"2", "英语一"}}});
    EXPECT_EQ(app.tap("提交").toast(), "请选择科目");
    app.pass(3s)
        .tap("科目")
        .tap("英语一")
        .type("用一句话概括你的问题", "定语从句")
        .type("请详细描述你的问题", "如何断句");
    dynamic_cast<LXCorrectionViewController&>(*app.screen())
        .selectWithImage(ui::Image::solid(Qt::red, {40, 40}));

    // The picture is uploaded first and succeeds; what fails is the question after it. The second
    // attempt must reuse the uploaded picture, which the single upload below shows.
    app.service().trouble("/course/ask/add", {.refuse = true});
    EXPECT_TRUE(app.tap("提交").shows("如何断句"));
    app.service().recover();
    EXPECT_EQ(app.tap("提交").toast(), "提问成功");
    EXPECT_EQ(announced, 1);
    EXPECT_EQ(app.service().requests("/img/up/add").size(), 1);
    EXPECT_TRUE(last("/course/ask/add")["onpic"].startsWith("http"));
}

TEST_F(Practising, AQuestionGoesOutAsItsFormShowsItAndARefusedOneWaitsBehindTheNext) {
    const QString askPath = "/course/ask/add";
    const auto isAsked = [&](const QString& path, int times) {
        // Copies the path and the number into the returned check, because the parameters are gone
        // when it is called.
        return [=, this] { return app.service().requests(path).size() == times; };
    };
    auto* below = app.screen();
    const routes::Correction question{.correctType = routes::Correction::Question,
                                      .sidArray = {{"1", "政治"}}};
    app.service().answer(askPath, R"({"state": 0, "errmsg": "服务繁忙"})");
    app.open(question)
        .type("用一句话概括你的问题", "定语从句")
        .type("请详细描述你的问题", "如何断句");
    dynamic_cast<LXCorrectionViewController&>(*app.screen())
        .selectWithImage(ui::Image::solid(Qt::red, {40, 40}));

    app.service().trouble("/img/up/add", {.delay = 200});
    press("提交");
    // Waits until the upload has begun, so that she leaves between the two requests. The question
    // must still follow the picture, and its refusal must still be told.
    ASSERT_TRUE(happensWithin(5s, isAsked("/img/up/add", 1)));
    app.screen()->navigation()->tapBack(); // it still slides away when the upload ends
    EXPECT_EQ(app.pass(1s).toast(), "服务繁忙");
    EXPECT_TRUE(isAsked(askPath, 1)()) << "though she has left";

    app.service().trouble(askPath, {.delay = 200});
    app.open(question);
    // Nothing is typed here: the form has brought back the refused text and can be sent as it
    // stands.
    press("提交");
    ASSERT_TRUE(happensWithin(5s, isAsked(askPath, 2)));
    app.screen()->popViewWithoutAnimation();
    below->pushView(screens::make(question));
    // She types into the new form while the earlier question is still being refused. What comes
    // back must not overwrite her title, so it has to wait for a later form.
    dynamic_cast<ui::TextInput&>(*app.find("用一句话概括你的问题")).focus();
    hands::type("虚拟语气");
    EXPECT_EQ(app.pass(1s).toast(), "服务繁忙");
    EXPECT_FALSE(app.shows("如何断句"));
    app.service().recover();
    app.type("请详细描述你的问题", "何时省略 if").tap("提交").pass(3s);
    // An empty picture field leaves just the title in the joined string. The picture of the
    // waiting question must not slip into this one.
    EXPECT_EQ(last(askPath)["title"] + last(askPath)["onpic"], "虚拟语气");

    EXPECT_TRUE(app.open(question).shows("定语从句") && app.shows("如何断句"));
    app.tap("提交");
    EXPECT_TRUE(last(askPath)["onpic"].startsWith("http"));
    EXPECT_EQ(app.service().requests("/img/up/add").size(), 1);
}

TEST_F(Practising, WhatWasRefusedComesBackIntoAnEmptyFormAndEachFormSendsWhatItShows) {
    const routes::Correction question{.correctType = routes::Correction::Question,
                                      .sidArray = {{"1", "政治"}}};
    const auto* title = "用一句话概括你的问题";
    app.service().trouble("/course/ask/add", {.delay = 200, .refuse = true});
    auto* below = app.screen();
    app.open(question).type(title, "定语从句").type("请详细描述你的问题", "如何断句");
    press("提交");
    app.screen()->popViewWithoutAnimation();
    below->pushView(screens::make(question));
    // The refusal is still on its way, so the new form starts empty. It is filled when the answer
    // comes, because she has entered nothing yet.
    EXPECT_FALSE(app.shows("定语从句"));
    EXPECT_TRUE(app.pass(1s).shows("定语从句"));

    app.service().recover();
    // The first form already holds the refused question, so a second one must not show it as well;
    // otherwise the same question could be sent twice.
    EXPECT_TRUE(app.open(question).shows(title)) << "as by a link, while the first form is open";
    app.type(title, "虚拟语气");
    app.screen()->popView();
    EXPECT_TRUE(app.pass(1s).shows("定语从句"));
    app.tap("提交");
    EXPECT_EQ(last("/course/ask/add")["title"], "定语从句");
    // What she typed in the second form was left unsent and comes back now, after the first form
    // has sent its own text.
    EXPECT_TRUE(app.pass(3s).open(question).shows("虚拟语气"));

    app.service().trouble("/course/ask/add", {.delay = 200, .refuse = true});
    app.type("请详细描述你的问题", "何时省略 if");
    press("提交");
    app.screen()->popViewWithoutAnimation();
    below->navigation()->push(screens::make(question), false);
    // Opening the choice of subject already counts as using the form, even with no text typed, so
    // the refused question must not be filled in behind it.
    press("科目");
    EXPECT_FALSE(app.pass(1s).tap("取消").shows("虚拟语气")) << "she has begun another one";
}

} // namespace
