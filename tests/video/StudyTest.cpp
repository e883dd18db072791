/*
 * Plays the lessons of a course on the study page and checks what follows from it: which lesson
 * comes next, what the store remembers, what the service is told, and what happens when a film
 * breaks off or cannot be played. Two kinds of request are read back: those to /x.gif, with the
 * time and the student of a visit, and the uploaded records, which uploaded() turns into short
 * strings. Loading and playing take time, so tests wait with untilPlaying or untilMovie before
 * they look at the player. Changes of student are made by setting the session and then calling
 * addUserLoginStateObserver.
 */
#include "api/client/UserDataCenter.h"
#include "api/lessons/LXVideoTryListCommand.h"
#include "platform/view/base/TouchDispatcher.h"
#include "platform/view/web/WebView.h"
#include "video/VideoTest.h"

using enum WatchState;

namespace {

const QString infoPath = "/partner/lesson/info";

class Studying : public VideoTest {
protected:
    // Drags the position to the right edge and waits for one of two outcomes: the film stops, as
    // after the last lesson, or the next lesson is asked for. The requests are counted before the
    // drag, so a quick one is not missed.
    void playToTheEnd() {
        const auto asked = app.service().requests(infoPath).size();
        hands::drag(onPlayer(160, -20), onPlayer(-1, -20));
        untilMovie([&] { return !isPlaying() || app.service().requests(infoPath).size() > asked; });
    }
    /// From now on the host has only so much of the film.
    void cutFilm(double part) {
        const QString path = "/partner/lesson/files/movie.mp4";
        // The callback writes into this local variable, so the function must not return before the
        // answer has come. With a part of 0.5 the service then offers the first half of these
        // bytes.
        QByteArray whole;
        platform::HttpClient::shared().send({.url = "http://" + app.service().address() + path},
                                            [&](const auto& answer) { whole = answer.body; });
        app.until([&] { return !whole.isEmpty(); });
        app.service().answer(path, {.type = "video/mp4",
                                    .body = whole.left(qsizetype(double(whole.size()) * part))});
    }
    /// The uploaded records as "nid>nextid=state".
    std::string uploaded() {
        QStringList records;
        for (const auto& request : app.service().requests("/course/video/playvideo")) {
            // Only the records of course 7 are read. A request without them yields an empty array
            // and adds nothing.
            for (const auto& entry :
                 QJsonDocument::fromJson(request["data"].toUtf8())[0]["7"].toArray()) {
                const auto record = entry.toObject().toVariantMap();
                records << record["nid"].toString() + ">" + record["nextid"].toString() + "=" +
                               record["state"].toString();
            }
        }
        return hands::joined(records);
    }
};

TEST_F(Studying, LessonsFollowEachOtherAreReportedAndTheNextVisitOpensAtTheLastOne) {
    EXPECT_TRUE(study().shows("共5节"));
    EXPECT_TRUE(app.service().requests(infoPath).isEmpty()) << "it opens ready";
    pressPlay();
    untilPlaying().pass(30s).tap("函数");
    const auto hit = app.service().requests("/x.gif").last();
    EXPECT_EQ(hands::joined({hit["ct"], hit["tid"], hit["uid"], hit["type"], hit["bid"], hit["cid"],
                             hit["nid"], hit["id"]}),
              "video, 21, 1001, 1, 7, c1, n1, v1");
    EXPECT_NEAR(hit["time"].toInt(), 32, 2);

    untilPlaying();
    playToTheEnd();
    untilPlaying();
    EXPECT_EQ(app.service().requests(infoPath).last()["video"], "C3") << "of the next chapter";
    pressBack();
    EXPECT_FALSE(app.shows("目录"));
    // A lesson that was left has state 0 and one that was played out has state 1, each with the
    // lesson that follows it, even across chapters.
    EXPECT_EQ(uploaded(), "n1>n2=0, n2>n3=1, n3>n4=0");

    app.restart();
    EXPECT_EQ(study().texts().count("求导"), 2) << "in the list and on the player";
    EXPECT_EQ(store.watchState("v1"), InPart);
    EXPECT_EQ(store.watchState("v2"), ToTheEnd);

    // Chosen from the list, the last lesson has none after it, so its end brings a message instead
    // of another request.
    app.tap("微分");
    untilPlaying();
    playToTheEnd();
    EXPECT_EQ(app.toast(), "已经是最后一个视频");
    EXPECT_EQ(store.watchState("v3"), InPart);
}

TEST_F(Studying, AThumbThatSlipsSidewaysLeavesTheCommentsAsTheyAre) {
    const auto asked = [this] { return app.service().requests("/course/comment/list").size(); };
    study().tap("交流").pass(1s).pass(1s);
    ASSERT_EQ(asked(), 1);
    // 30 points to the side are too few to change the page, so nothing is loaded again. The 240
    // points further down do change it.
    hands::drag({200, 450}, {170, 450});
    app.pass(1s).pass(1s);
    EXPECT_EQ(asked(), 1);
    hands::drag({100, 450}, {340, 450});
    app.pass(1s).pass(1s);
    hands::drag({340, 450}, {100, 450});
    app.pass(1s).pass(1s);
    EXPECT_EQ(asked(), 2) << "she has come back to them";
}

TEST_F(Studying, APushedScreenPausesAndAPopFromElsewhereStillReports) {
    study().tap("数列");
    untilPlaying().tap("纠错").pass(1s);
    EXPECT_EQ(app.screenName(), "LXCorrectionViewController");
    app.screen()->popView();
    app.pass(1s);
    EXPECT_FALSE(isPlaying());
    app.tap("函数");
    // Takes away the correction page and the study page beneath it in one go, without the back
    // button. The lesson must still be reported, and the screen may go dark again.
    untilPlaying().tap("纠错").pass(1s).screen()->navigation()->popToRoot();
    app.pass(1s).pass(1s);
    EXPECT_EQ(uploaded(), "n1>n2=0, n2>n3=0");
    EXPECT_FALSE(platform::ScreenAwake::isWanted());
}

TEST_F(Studying, AnErrorReportNamesTheVideo) {
    study().tap("纠错").type("请描述你发现的错误", "没有声音").tap("提交");
    // value(0) gives an empty request if none was sent, so the test then fails at the comparison
    // instead of reading out of range.
    const auto report = app.service().requests("/course/debug/add").value(0);
    EXPECT_EQ(report["fid"] + " " + report["ftype"], "v1 3");
}

TEST_F(Studying, ALessonPausesBehindTheSignInPageAndGoesOnWhereverItPlayed) {
    const auto signOutAndIn = [this] {
        // Kept to show that the same player goes on after signing in, and not a new one in its
        // place.
        const auto* lesson = &movie();
        UserDataCenter::endSession();
        AppDelegate::shared().addUserLoginStateObserver();
        app.pass(1h);
        EXPECT_EQ(lesson->playbackState(), ui::MoviePlayer::PlaybackState::Paused);
        app.type("密码", "123456").tap("登录").pass(1s);
        EXPECT_EQ(&movie(), lesson);
    };
    study();
    pressPlay();
    untilPlaying();
    signOutAndIn();
    untilPlaying();

    // Pauses by hand, which has to be told apart from the pause made by the sign-in page: only the
    // latter ends by itself.
    app.tap(onPlayer(20, -20));
    signOutAndIn();
    EXPECT_FALSE(isPlaying()) << "as she had paused it";
    app.screen()->popView();
    app.pass(1s);
    const auto watched = app.service().requests("/x.gif").last()["time"].toInt();
    // The two hours spent behind the sign-in page must not count as watched.
    EXPECT_TRUE(watched > 0 && watched < 60) << watched;

    LXVideoTryData trial;
    trial.ccid = "C1";
    // The same has to hold for a trial lesson in full screen, which is not part of the study page.
    LXCCPlayerView::playInFullScreen(app.screen(), trial, true);
    untilPlaying();
    signOutAndIn();
    untilPlaying();
    EXPECT_TRUE(player()->isFullScreen());
    EXPECT_EQ(app.screen()->fullScreenView(), player());
}

TEST_F(Studying, ASwipeBackReportsTheLessonUnlessItIsGivenUp) {
    study().tap("数列");
    untilPlaying();
    const auto place = onPlayer(0, 0);
    // 75 points from the edge are not enough to go back: the page returns, the film goes on and
    // the player is where it was. 295 points are enough.
    hands::drag({5, 500}, {80, 500});
    app.pass(1s);
    EXPECT_TRUE(isPlaying() && app.screen()->navigation()->isBarHidden());
    EXPECT_EQ(onPlayer(0, 0), place);

    hands::drag({5, 500}, {300, 500});
    app.pass(1s);
    EXPECT_FALSE(player() || app.screen()->navigation()->isBarHidden());
    EXPECT_EQ(uploaded(), "n1>n2=0");
}

TEST_F(Studying, TimeCountsForTheStudentWhoWatchedAndWaitsForThem) {
    auto& uid = UserDataCenter::defaultCenter().uid;
    study().tap("数列");
    untilPlaying();
    // The student changes while the lesson is playing. The time still belongs to 1001, and the
    // record is held back instead of being sent for 1002.
    uid = "1002";
    pressBack();
    EXPECT_EQ(app.service().requests("/x.gif").last()["uid"], "1001");
    EXPECT_EQ(uploaded(), "");
    study();
    pressBack();
    EXPECT_EQ(uploaded(), "");
    uid = "1001";
    // The record kept for 1001 goes out now that this student is signed in again.
    AppDelegate::shared().addUserLoginStateObserver();
    app.settle();
    EXPECT_EQ(uploaded(), "n1>n2=0");
}

TEST_F(Studying, AGuestsLessonCountsForNobodyUntilSheHasSignedInAndPlaysIt) {
    UserDataCenter::endSession();
    AppDelegate::shared().addUserLoginStateObserver();
    app.pass(1s);
    study();
    pressPlay();
    untilPlaying();
    pressBack();
    EXPECT_FALSE(app.service().requests("/x.gif").last().has("uid"));
    EXPECT_EQ(uploaded(), "");

    study();
    // This answer brings up the sign-in page over the lesson. The usual one is put back before she
    // signs in, or the page would come up again.
    app.service().answer("/course/comment/list", R"({"state": -100000})");
    app.tap("交流").pass(1s).service().answer("/course/comment/list", R"({"state": 1})");
    app.type("密码", "123456").tap("登录").pass(1s);
    pressPlay();
    untilPlaying();
    pressBack();
    // One record only: the lesson she played as a guest is not added to her account afterwards.
    EXPECT_EQ(uploaded(), "n1>n2=0");
}

TEST_F(Studying, ALessonPlayedAgainFromItsEndIsReportedWhereItWasLeft) {
    study().tap("微分");
    untilPlaying();
    playToTheEnd();
    pressPlay();
    untilPlaying();
    pressBack();
    // The second round began at the start, so it was left within its first ten seconds and not at
    // the end of the film.
    EXPECT_LT(app.service().requests("/x.gif").last()["etime"].toDouble(), 10);
    // n5 is the last lesson, so nothing follows the ">". Each round has its own record: played
    // out, then left.
    EXPECT_EQ(uploaded(), "n5>=1, n5>=0");
}

TEST_F(Studying, AFinishedCourseStaysFinishedUntilALessonPlays) {
    for (const auto* vid : {"v1", "v2", "v3", "v4", "v5"}) store.setWatchState(vid, ToTheEnd);
    study();
    // Opening the page changes no state; that happens only once the lesson plays.
    EXPECT_EQ(store.watchState("v1"), ToTheEnd);
    pressPlay();
    untilPlaying();
    EXPECT_EQ(store.watchState("v1"), BeingPlayed);
}

TEST_F(Studying, ACancelledPanEndsLikeOneThatIsLetGo) {
    study().tap("数列");
    untilPlaying();
    const auto texts = app.texts().size();
    // The false leaves the finger on the screen, so the text with the new position is still shown.
    // The cancel takes it away and yet moves the film there.
    hands::drag(onPlayer(100, 100), onPlayer(300, 100), false);
    EXPECT_EQ(app.texts().size(), texts + 1) << "where it will land";
    ui::Window::shared().touches().cancel();
    EXPECT_EQ(app.texts().size(), texts);
    EXPECT_GT(movie().currentPlaybackTime(), 9);
}

TEST_F(Studying, ALessonThatCannotBePlayedSaysSoAndTheOneBeforeHasStopped) {
    const QString retry = "加载失败, 请重新加载";
    const auto withUrl = [](const QString& url) {
        // The address goes into the JSON unescaped, so it must not contain quotes.
        return R"({"status": 0, "qualities": [{"playurl": ")" + url.toUtf8() + "\"}]}";
    };
    study();
    // In turn: a refusal with a reason, something that is no JSON, an answer without a film, the
    // address of a local file, and a film that is not there.
    for (const auto& [answer, message] : std::vector<std::pair<QByteArray, QString>>{
             {R"({"status": 2, "statusinfo": "视频不存在"})", "C2 2:视频不存在"},
             {"<html>", retry},
             {R"({"status": 0, "qualities": []})", retry},
             {withUrl("file:///etc/passwd"), retry},
             {withUrl("http://" + app.service().address() + "/missing"), retry}}) {
        SCOPED_TRACE(answer.toStdString());
        app.tap("数列");
        // The answer is changed only when the first lesson is already playing, so it hits the
        // second one alone.
        untilPlaying().pass(5s).service().answer(infoPath, answer);
        app.tap("函数");
        untilMovie([&] { return app.shows(message) || app.toast() == message; });
        EXPECT_FALSE(isPlaying());
        // Only some of the messages come in a box that has to be closed.
        if (app.shows("OK")) app.tap("OK");
        app.pass(5s).service().recover();
    }
    pressPlay();
    untilPlaying();
}

TEST_F(Studying, ALessonGoesOnWhereItBrokeOff) {
    cutFilm(0.5);
    study();
    pressPlay();
    untilPlaying().tap(onPlayer(260, -20));
    const auto hasStopped = [] { return !isPlaying(); };
    // Three stops are waited for, with 3 seconds after each, and the whole film is back only after
    // the third. Until then no message may appear.
    for (int tries = 0; tries < 2; ++tries) untilMovie(hasStopped).pass(3s);
    untilMovie(hasStopped).service().recover();
    EXPECT_EQ(app.toast(), QString());
    app.pass(3s);
    untilPlaying();
    // Beginning again from the start would leave the position near 0.
    EXPECT_GT(movie().currentPlaybackTime(), 40);
}

TEST_F(Studying, ALessonThatIsShorterThanItSaysIsFollowedByTheNext) {
    cutFilm(0.9);
    study();
    pressPlay();
    untilPlaying().tap(onPlayer(280, -20));
    EXPECT_GT(movie().currentPlaybackTime(), 40);
    // With nine tenths of the film there, the end of the data counts as the end of the lesson.
    // With only half, as in the test before, the player waits at the break.
    untilMovie([this] { return store.watchState("v1") == ToTheEnd; }).pass(1s);
    EXPECT_EQ(app.service().requests(infoPath).last()["video"], "C2");
    pressBack();
    EXPECT_TRUE(uploaded().starts_with("n1>n2=1")) << uploaded();
}

TEST_F(Studying, ASeekWhoseDataAreThereShowsNoWheel) {
    study();
    pressPlay();
    untilPlaying();
    hands::tap(onPlayer(280, -20));
    bool hasTurned = false;
    untilMovie([&] {
        // Collected at every look, because a wheel that turned only briefly would be gone by the
        // end of the wait.
        hasTurned = hasTurned || hasWheel();
        return movie().currentPlaybackTime() > 40 &&
               movie().loadState() == ui::MoviePlayer::LoadState::Playable;
    });
    EXPECT_FALSE(hasTurned);
}

TEST_F(Studying, TheControlsChangeSpeedPositionVolumeAndSize) {
    study().tap("数列");
    // Each tap goes one step on: 1.0, 1.2, 1.5 and back to 1.0.
    untilPlaying().tap("x1.0").tap("1.2x");
    EXPECT_EQ(movie().currentPlaybackRate(), 1.5);
    EXPECT_TRUE(app.tap("1.5x").shows("1.0x"));

    const auto frame = player()->frame();
    app.tap(onPlayer(-20, -20));
    EXPECT_EQ(player()->bounds().size(), QSizeF(667, 375));
    EXPECT_FALSE(app.shows("纠错"));
    EXPECT_TRUE(isPlaying());

    // Pauses the film first, so that only the drag moves the position compared below.
    app.tap(onPlayer(20, -20));
    const double before = movie().currentPlaybackTime();
    hands::drag(onPlayer(100, 100), onPlayer(500, 100));
    EXPECT_NEAR(movie().currentPlaybackTime(), before + 10, 1);
    hands::drag(onPlayer(100, 250), onPlayer(100, 100));
    EXPECT_GT(ui::MoviePlayer::volume(), 0.2);
    // The volume belongs to no single player, so it is set back here for whatever plays next.
    ui::MoviePlayer::setVolume(0);

    // In full screen, going back only makes the player small again; the page stays.
    pressBack();
    EXPECT_EQ(player()->frame(), frame);
    // The bars count as seen if the view at the upper left corner of the player takes taps.
    const auto barsAreSeen = [] { return player()->hitTest({20, 5})->takesTaps(); };
    app.tap(onPlayer(100, 100));
    EXPECT_FALSE(barsAreSeen());
    app.tap(onPlayer(100, 100));
    EXPECT_TRUE(barsAreSeen());
    app.pass(5s);
    EXPECT_FALSE(barsAreSeen());
}

TEST_F(Studying, TheCommentsAreThoseOfTheCurrentLesson) {
    const auto askedFor = [this] {
        return app.service().requests("/course/comment/list").last()["fid"];
    };
    study().tap("数列");
    untilPlaying().tap("交流").pass(1s);
    EXPECT_EQ(askedFor(), "v1");
    playToTheEnd();
    // Nothing is tapped here: the next lesson starts by itself, and the open comments have to
    // follow it.
    app.settle();
    EXPECT_EQ(askedFor(), "v2");
}

TEST_F(Studying, TestPointsOpenOnlyAsWebPages) {
    const auto openWith = [this](const QString& page) {
        // The inner link is percent-encoded as a whole, which keeps its own "&" and "=" together
        // and quotes out of the JSON.
        app.service().answer("/course/video/get",
                             R"({"state": 1, "res": {"list": [{"sub": [{"url": ")" +
                                 QUrl::toPercentEncoding("velmar://?act=h5&url=" + page) +
                                 "\"}]}]}}");
        study().tap("考点");
        // The cast gives null for any other view, so the result tells whether a web page is what
        // lies at this point.
        return dynamic_cast<ui::WebView*>(ui::Window::shared().rootView()->hitTest({180, 500}));
    };
    EXPECT_FALSE(openWith("file:///etc/passwd"));
    EXPECT_TRUE(openWith("http://" + app.service().address() + "/points"));
    app.until([this] { return !app.service().requests("/points").isEmpty(); });
}

TEST_F(Studying, KeysMoveTheLessonsOnceSheHasLeftTheTestPoints) {
    const QString page = "http://" + app.service().address() + "/points";
    QJsonArray lessons;
    // Twenty lessons are more than fit on the page, so a page down can move "lesson 2" out of
    // sight.
    for (int number = 1; number <= 20; ++number)
        lessons << QJsonObject{{"name", "lesson " + QString::number(number)},
                               {"url", "velmar://?act=h5&url=" + page}};
    const QJsonObject course{{"list", QJsonArray{QJsonObject{{"sub", lessons}}}}};
    app.service().answer("/course/video/get",
                         QJsonDocument(QJsonObject{{"state", 1}, {"res", course}}).toJson());
    // The page sends a request for each key it gets, which shows the test where the key went.
    app.service().answer("/points", "<script>onkeydown = () => fetch('/key')</script>");
    study().tap("考点");
    // Repeated, because keys reach the page only once it has loaded and has the focus.
    EXPECT_TRUE(happensWithin(1min, [this] {
        app.pass(1s).tap(QPointF(180, 500)); // or it would be half of a double click
        hands::press(Qt::Key_PageDown);
        return !app.service().requests("/key").isEmpty();
    }));

    EXPECT_TRUE(app.tap("目录").pass(1s).shows("lesson 2"));
    hands::press(Qt::Key_PageDown);
    EXPECT_FALSE(app.pass(1s).shows("lesson 2"));
}

TEST_F(Studying, ACourseThatDidNotComeIsAskedForAgain) {
    app.service().trouble("/course/video/get", {.refuse = true});
    // A request that failed must not look like a course without lessons.
    EXPECT_FALSE(study().shows("共0节"));
    app.service().recover();
    app.service().answer("/course/video/get", R"({"state": 1, "res": {"info": {"nums": 1}, "list": [
        {"sub": [{"id": "n1", "name": "数列"}]}]}})");
    EXPECT_TRUE(app.tap("点击加载重试").shows("共1节"));
}

TEST_F(Studying, ACourseWithoutLessonsSaysWhy) {
    for (const auto& [answer, message] :
         {std::pair{R"({"state": 0, "errmsg": "未购买"})", "未购买"},
          {R"({"state": 1, "res": {"list": []}})", "无数据"}}) {
        app.service().answer("/course/video/get", QByteArray(answer));
        app.screen()->pushView(screens::make(routes::VideoStudy{"7"}));
        const bool isEmpty = app.pass(1s).shows("共0节") && app.toast() == message;
        // The reason may be shown on the page itself or as a passing message beside the count of
        // 0.
        EXPECT_TRUE(isEmpty || app.shows(message)) << message;
        EXPECT_EQ(app.tap("纠错").toast(), "请选择一个视频");
        EXPECT_TRUE(pressPlay().shows("没有可以播放的视频"));
        app.tap("OK");
        // Takes the page away again, so the next answer is met by a new one.
        pressBack();
    }
}

} // namespace
