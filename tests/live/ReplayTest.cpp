/*
 * Plays recorded classes against the local service and checks time, sound, chat and tips through
 * pauses, seeks, lost networks, other pages and a sign-out. The fixture pushes a replay page and
 * reads its state from the visible time text and from the panels on its stage. Bounds on the
 * second shown add up the time passed before, including the two seconds that each check for
 * playing takes. Reach and lifecycle are shared objects: a test sets them and the pages follow.
 */
#include <gmock/gmock.h>

#include "api/client/UserDataCenter.h"
#include "app/routes/LiveRoutes.h"
#include "live/replay/LXVideoReplayChatViewController.h"
#include "live/replay/LXVodChatTableView.h"
#include "live/room/LXVideoLiveChatViewController.h"
#include "local-service/live/LiveServer.h"
#include "local-service/site/LiveSite.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "support/App.h"
#include "support/kit/HandSound.h"

using platform::Reach;

namespace {

class Replay : public testing::Test {
protected:
    // The body runs before the members are destroyed, so app can still swap the root and let time
    // pass here.
    ~Replay() override {
        ui::Window::shared().setRoot(std::make_shared<ui::Screen>());
        app.pass(1s); // a page that she has just left goes before the sound does
    }

    // Lets no time pass, so a test can still act before the page has got anywhere; open() adds the
    // first second.
    void push(const QString& number, const QString& password = "654321") {
        const auto screen =
            std::make_shared<LXVideoReplayChatViewController>(ClassEntry{number, password});
        screen->hidesTabBarWhenPushed = true;
        app.screen()->pushView(screen);
    }
    App& open(const QString& number, const QString& password = "654321") {
        push(number, password);
        return app.pass(1s);
    }

    void showControls() { app.tap(QPointF(120, 90)); }
    void tapPlayButton() { app.tap(QPointF(20, 190)); }

    /// As the bar shows it.
    int second() const {
        // Takes the first text that starts with 00: and has a slash, and reads its first eight
        // characters: 00:01:45 gives 105. Without such a text the time is invalid and the result
        // is 0, so the controls have to be shown before this or plays() can tell anything.
        const QString time = app.texts().filter(QRegularExpression("^00:.*/")).value(0);
        return QTime::fromString(time.left(8)).msecsSinceStartOfDay() / 1000;
    }
    // Compares the shown second across two seconds, so each call also moves a playing record on by
    // about two.
    bool plays() {
        const int before = second();
        app.pass(2s);
        return second() > before;
    }

    // Searches just the direct children of the stage, which is the first subview of the page on
    // top. After a push or a pop the same call therefore finds the panel of another page, or
    // throws if there is none.
    template <class Panel>
    Panel& find() const {
        for (auto* view : app.screen()->view()->subviews().front()->subviews()) {
            if (auto* panel = dynamic_cast<Panel*>(view)) return *panel;
        }
        throw std::logic_error("not on the stage");
    }
    LXVodChatTableView& chat() const { return find<LXVodChatTableView>(); }
    bool waits() const { return find<LXOVSwitchView>().isBusy(); }
    // Starts the footer by hand and expects it to come to rest within half a second, whether the
    // page of chat came or failed. The result is the whole count, not what was added.
    size_t chatsAfterLoadingMore() {
        chat().loadMoreFooter()->begin();
        app.pass(500ms);
        EXPECT_FALSE(chat().loadMoreFooter()->isRefreshing());
        return chat().chatMessage.size();
    }

    // Declared before app, so it is there when the application starts and is destroyed after it.
    HandSound sound;
    App app{{.signedIn = true}};
};

TEST_F(Replay, PlaysPausesSeeksEndsAndPlaysAgain) {
    app.open(routes::LiveCourse{"401"}).tap("看回放");
    showControls();
    EXPECT_TRUE(plays());
    EXPECT_TRUE(sound.isPlaying());

    tapPlayButton();
    EXPECT_FALSE(plays());
    // The record is paused here, and letting go of the slider also makes it play again.
    hands::drag({160, 190}, {340, 190});
    EXPECT_TRUE(plays());
    EXPECT_GT(second(), 105);

    // From beyond second 105, twelve more seconds have to reach the end of the record.
    app.pass(12s);
    ASSERT_TRUE(app.shows("课程已结束"));
    app.tap("点击重播");
    EXPECT_FALSE(app.shows("课程已结束"));
    EXPECT_TRUE(plays());
    EXPECT_LT(second(), 5);
    EXPECT_EQ(chat().chatMessage.size(), 10);

    app.tap(QPointF(35, 42));
    EXPECT_FALSE(sound.isPlaying());
}

TEST_F(Replay, ListsTheChatPageByPageAlsoAfterAFailure) {
    app.service().trouble("/clientapi/apichannel", {.refuse = true});
    open("2");
    EXPECT_TRUE(chat().chatMessage.empty());
    app.service().recover();
    app.pass(10s);
    EXPECT_TRUE(app.shows("李明 :"));
    const qint64 first = QDateTime({2026, 3, 5}, {19, 0, 1}, Qt::UTC).toSecsSinceEpoch();
    // Leaves out the hour and compares minutes and seconds alone.
    EXPECT_TRUE(
        chat().chatMessage.at(0).receiveTime.endsWith(platform::formatDate(first, ":mm:ss")));

    app.service().trouble("/clientapi/apichannel", {.refuse = true});
    EXPECT_EQ(chatsAfterLoadingMore(), 10);
    EXPECT_EQ(app.toast(), "网络链接失败");
    app.service().recover();
    for (const size_t count : {20, 24, 24}) EXPECT_EQ(chatsAfterLoadingMore(), count);
}

TEST_F(Replay, WaitsOnMobileDataAndWhileTheApplicationIsLeft) {
    platform::Reachability::shared().set(Reach::Cellular);
    open("2");
    showControls();
    EXPECT_FALSE(plays());
    platform::Reachability::shared().set(Reach::Wifi);
    EXPECT_TRUE(plays());
    app.screen()->popView();

    platform::Reachability::shared().set(Reach::Cellular);
    // The first replay has already fetched records, which would otherwise count as requests made
    // without her consent.
    app.service().forgetRequests();
    open("1");
    showControls();
    app.pass(5s);
    for (const auto& request : app.service().requests())
        EXPECT_FALSE(request.path.startsWith("/replay/records")) << "she hasn't agreed";
    app.tap("继续观看");
    // The five seconds spent waiting for her answer must not have moved the record.
    EXPECT_LE(second(), 1);
    EXPECT_TRUE(plays());

    platform::Reachability::shared().set(Reach::None);
    EXPECT_TRUE(app.settle().shows("网络连接失败"));
    platform::Reachability::shared().set(Reach::Wifi);
    EXPECT_FALSE(app.settle().shows("网络连接失败"));

    // A pause of her own has to outlast leaving and coming back, unlike a stop that the
    // application made itself.
    tapPlayButton();
    auto& lifecycle = platform::Lifecycle::shared();
    lifecycle.willResignActive();
    lifecycle.didBecomeActive();
    EXPECT_FALSE(plays());
}

TEST_F(Replay, StandsStillWhileTheApplicationIsLeftWhateverComes) {
    push("1");
    auto& lifecycle = platform::Lifecycle::shared();
    lifecycle.willResignActive();
    app.pass(5s);
    showControls();
    EXPECT_FALSE(plays());
    // A network that returns would start a waiting record, but not while the application is
    // inactive.
    platform::Reachability::shared().set(Reach::None);
    platform::Reachability::shared().set(Reach::Wifi);
    EXPECT_FALSE(plays());

    lifecycle.didBecomeActive();
    EXPECT_TRUE(plays());
    // The check above took two seconds, so the record began near 0 once the application was active
    // again.
    EXPECT_LE(second(), 3);
}

TEST_F(Replay, StaysPausedWhateverTheNetworkDoes) {
    open("1");
    showControls();
    EXPECT_TRUE(plays());
    tapPlayButton();
    for (const auto reach : {Reach::None, Reach::Wifi, Reach::Cellular, Reach::Wifi})
        platform::Reachability::shared().set(reach);
    EXPECT_FALSE(plays());

    tapPlayButton();
    platform::Reachability::shared().set(Reach::Cellular);
    platform::Reachability::shared().set(Reach::Wifi);
    EXPECT_TRUE(plays());
}

TEST_F(Replay, NeverSoundsTogetherWithALiveClass) {
    // Counts her seats in the live class by name: 1 while she attends, 0 once she has left.
    const auto student = [this] {
        const auto roster =
            app.service().live().roster(local::liveClassId("1040106").toStdString());
        return std::ranges::count(roster, "小雨", &MeetingUserInfo::name);
    };
    open("1");
    showControls();
    EXPECT_TRUE(plays());
    const int reached = second();
    app.screen()->pushView(
        std::make_shared<LXVideoLiveChatViewController>(ClassEntry{"1040106", "123456"}));
    app.pass(8s);
    EXPECT_EQ(student(), 1);
    app.screen()->popView();
    app.pass(1s);
    // Eight seconds went by under the live class; had the record run on, it would be well past
    // this bound.
    EXPECT_LE(second(), reached + 2);
    EXPECT_TRUE(plays());

    app.screen()->pushView(
        std::make_shared<LXVideoLiveChatViewController>(ClassEntry{"1040106", "123456"}));
    app.pass(3s);
    // Now the replay covers the live class, which has to give up her seat and take it again when
    // it is seen.
    open("2");
    EXPECT_EQ(student(), 0);
    app.screen()->popView();
    app.pass(3s);
    EXPECT_EQ(student(), 1);
}

TEST_F(Replay, IsSilentBehindTheSignInPageAndGoesOnAsItWas) {
    open("1");
    showControls();
    // The tap that ends the first round pauses the record, so the second signs out and in with a
    // paused one.
    for (const bool played : {true, false}) {
        EXPECT_EQ(plays(), played);
        const int reached = second();
        UserDataCenter::endSession();
        AppDelegate::shared().addUserLoginStateObserver();
        app.pass(5s);
        EXPECT_FALSE(app.shows("切换"));
        app.type("密码", "123456").tap("登录");
        // Five seconds passed behind the sign-in page, more than this bound allows a running
        // record.
        EXPECT_LE(second(), reached + 3);
        EXPECT_EQ(plays(), played);
        tapPlayButton();
    }
}

TEST_F(Replay, ShowsThatItWaitsForDataAndCanBeUsedMeanwhile) {
    app.service().trouble("/replay/records/segments/hls/record1.ts", {.refuse = true});
    open("segments").pass(1s);
    // What comes before the refused segment still plays; the sign of waiting appears when that has
    // run out.
    EXPECT_FALSE(waits());
    app.pass(4s);
    EXPECT_TRUE(waits());
    showControls();
    EXPECT_FALSE(plays());

    tapPlayButton();
    EXPECT_FALSE(waits());
    tapPlayButton();
    EXPECT_TRUE(waits());
    // Dragging back reaches a part that can be played without the refused segment.
    hands::drag({340, 190}, {160, 190});
    EXPECT_TRUE(plays());
    EXPECT_FALSE(waits());

    platform::Reachability::shared().set(Reach::None);
    app.pass(4s).tap("点击重试");
    EXPECT_TRUE(waits());
    app.service().recover();
    app.pass(2s);
    EXPECT_TRUE(plays()) << "from where it was";
    EXPECT_GE(second(), 5);
    app.tap(QPointF(35, 42));
    EXPECT_FALSE(sound.isPlaying());
}

TEST_F(Replay, GoesOnAtOnceInAnotherNetworkOrWhenSheTriesAgain) {
    for (const QString record :
         {"segments/hls/record.m3u8", "segments/hls/record1.ts", "speex/media.flv"}) {
        // Each file is held up twice, once to go on by a change of network and once by a tap on
        // the tip.
        for (const bool taps : {false, true}) {
            app.service().trouble("/replay/records/" + record, {.delay = 50'000});
            open(record.section('/', 0, 0)).pass(6s);
            EXPECT_TRUE(waits());
            app.service().recover();
            platform::Reachability::shared().set(Reach::None);
            if (taps) app.settle().tap("点击重试");
            else platform::Reachability::shared().set(Reach::Wifi);
            app.pass(4s);
            EXPECT_FALSE(waits()) << qPrintable(record) << taps;
            app.screen()->popView();
            // After the round with the tap the reach is still None, which would spoil the next
            // one.
            platform::Reachability::shared().set(Reach::Wifi);
        }
    }
}

TEST_F(Replay, OfTwoOpenedOverEachOtherTheOneThatIsSeenPlays) {
    open("1").pass(6s);
    open("2");
    showControls();
    EXPECT_TRUE(plays());
    EXPECT_LT(second(), 5);

    app.screen()->popView();
    app.pass(1s);
    showControls();
    EXPECT_TRUE(plays());
    // The first replay had played about 7 seconds when it was covered; one after the return and
    // two for the check make about 10. Running on underneath would give about 13, starting over
    // about 3.
    EXPECT_GE(second(), 8) << "where she was";
    EXPECT_LT(second(), 12);
    EXPECT_EQ(chat().chatMessage.size(), 10);
}

TEST_F(Replay, KeepsTheChatUntilItHasComeAgain) {
    const QString history = "/clientapi/apichannel";
    open("1");
    EXPECT_EQ(chatsAfterLoadingMore(), 20);
    chat().setOffset({0, 900});
    const auto comeBackFromAnother = [&] {
        push("2");
        app.pass(1s).screen()->popView();
        app.pass(1s);
    };
    app.service().trouble(history, {.refuse = true});
    comeBackFromAnother();
    EXPECT_EQ(chat().chatMessage.size(), 20);
    app.service().recover();
    app.service().forgetRequests();
    app.pass(10s);
    // Twenty lines are two pages of ten, so both are fetched again before the old lines give way,
    // and the scroll offset stays.
    EXPECT_EQ(app.service().requests(history).size(), 2);
    EXPECT_EQ(chat().chatMessage.size(), 20);
    EXPECT_EQ(chat().offset().y(), 900);
    EXPECT_EQ(chatsAfterLoadingMore(), 24);

    // An empty history that arrives properly does replace the old lines, unlike the refusal
    // before.
    app.service().answer(history,
                         R"(<chatHistoryResponse><chatlist more="false"/></chatHistoryResponse>)");
    comeBackFromAnother();
    EXPECT_TRUE(chat().chatMessage.empty());
}

TEST_F(Replay, SaysWhyTheSiteRefuses) {
    for (const auto& [number, password, text] :
         {std::tuple("1", "guess", "口令错误"),
          std::tuple("../1", "654321", "该点播的编号的点播不存在")}) {
        EXPECT_TRUE(open(number, password).shows(text));
        app.tap("知道了").screen()->popView();
        app.pass(1s);
    }
}

TEST_F(Replay, TriesAgainAfterEachKindOfFailureAndNeedsNoStore) {
    // Puts 4096 bytes that are no database where the store lies, before the page opens; the chat
    // must still list its first ten lines at the end.
    platform::replaceFile(platform::documentsFolder() + "/vod.sqlite", QByteArray(4096, 'x'));
    app.service().trouble("/training/site/loginVod", {.refuse = true});
    EXPECT_TRUE(open("speex").shows("网络请求失败"));
    app.tap("知道了");

    // Each recovery clears the trouble before it, so the next attempt gets one step further: the
    // login, then the record's description, then its media.
    app.service().recover();
    app.service().answer("/replay/records/speex/record.xml", local::Answer{.body = "<conf/>"});
    EXPECT_TRUE(app.tap("点击重试").shows("网络连接失败"));

    app.service().recover();
    app.service().answer("/replay/records/speex/media.flv", local::Answer{.status = 404});
    EXPECT_TRUE(app.tap("点击重试").shows("网络连接失败"));

    app.service().recover();
    EXPECT_FALSE(app.tap("点击重试").shows("网络连接失败"));
    showControls();
    EXPECT_TRUE(plays());
    EXPECT_EQ(chat().chatMessage.size(), 10);
}

} // namespace
