/*
 * Drives a screen with two panels and an overlay by simulated touches, then checks where the
 * panels lie in window coordinates, which texts are shown and which events the overlay sends.
 * Tests open a BareStage through the Stage fixture and touch it at fixed points. BareStage
 * supplies plain panels and notes an event before the base class handles it.
 */
#include <gmock/gmock.h>

#include "live/stage/StageScreen.h"
#include "support/App.h"

namespace {

using Event = LXOVSwitchView::Event;
using Status = LXOVSwitchView::Status;
using testing::ElementsAre;

struct BareStage : StageScreen {
    explicit BareStage(const QString& link) : StageScreen({"1", "", link}) {}

    void viewDidLoad() override { setUpStage(new ui::View, video, documents); }
    void switchViewUpdateWith(Event event) override {
        events.push_back(event);
        StageScreen::switchViewUpdateWith(event);
    }
    using StageScreen::switchView;

    StagePanel* video = new StagePanel;
    StagePanel* documents = new StagePanel;
    std::vector<Event> events;
};

struct Stage : testing::Test {
    // The reference does not own the screen. It is good only while the navigation holds the
    // screen, so it must not be used after the tap that goes back.
    BareStage& open(const QString& link = "http://localhost/ask") {
        const auto screen = std::make_shared<BareStage>(link);
        screen->hidesTabBarWhenPushed = true;
        app.screen()->pushView(screen);
        app.pass(1s);
        return *screen;
    }
    static QRect inWindow(const ui::View* view) {
        return view->convertTo(nullptr, view->bounds()).toRect();
    }

    App app{{.signedIn = true}};
    const QRect bigPlace{0, 0, 375, 210};
    const QRect smallPlace{250, 210, 125, 70};
    const QPointF background{150, 30};
    const QPointF backButton{35, 42};
    const QPointF fullScreenButton{340, 157};
};

TEST_F(Stage, SwapsItsPanelsAndLetsOnlyTheSmallOneBeDraggedAndClosed) {
    auto& stage = open();
    hands::drag({100, 100}, {100, 400});
    EXPECT_EQ(inWindow(stage.video), bigPlace);
    EXPECT_FALSE(app.tap(background).shows("X"));

    app.tap("切换");
    EXPECT_EQ(inWindow(stage.documents), bigPlace);
    EXPECT_EQ(inWindow(stage.video), smallPlace);

    // The small panel's centre is (312.5, 245). Moving it by (-160, -145) gives (152.5, 100), well
    // within the 20 allowed.
    hands::drag({310, 245}, {150, 100}); // onto the overlay, and it can still be reached there
    EXPECT_LT(QLineF(stage.video->center(), {150, 100}).length(), 20);
    app.tap(QPointF{150, 110}).tap("X");
    EXPECT_TRUE(stage.video->isHidden());

    app.tap("视频");
    EXPECT_FALSE(stage.video->isHidden());
    EXPECT_EQ(inWindow(stage.documents), bigPlace);
    EXPECT_FALSE(app.tap("切换").shows("X"));
    EXPECT_EQ(inWindow(stage.video), bigPlace);
}

TEST_F(Stage, TurnsToFillTheScreenAndGoesBackInTwoSteps) {
    auto& stage = open();
    const auto* home = stage.navigation()->root();
    app.tap(background).tap(fullScreenButton);
    EXPECT_EQ(inWindow(stage.video), QRect(0, 0, 375, 667));
    // The small place turned on its side: 125 by 70 becomes 70 by 125, at the bottom since 542 +
    // 125 = 667.
    EXPECT_EQ(inWindow(stage.documents), QRect(0, 542, 70, 125));
    EXPECT_FALSE(app.shows("咨询"));

    // The overlay is turned as well, so the button's place is converted from the overlay's own
    // coordinates. This first step back only leaves full screen and keeps the swap.
    app.tap("切换").tap(stage.switchView()->convertTo(nullptr, backButton));
    EXPECT_EQ(inWindow(stage.documents), bigPlace);
    EXPECT_EQ(inWindow(stage.video), smallPlace);
    EXPECT_TRUE(app.shows("咨询"));

    app.tap(backButton);
    EXPECT_EQ(app.screen(), home);
    open(" \n");
    EXPECT_FALSE(app.shows("咨询"));
}

TEST_F(Stage, SendsOneEventForEachTip) {
    auto& stage = open();
    auto& overlay = *stage.switchView();
    overlay.showVideoStatusWith(Status::NotStarted);
    app.tap("稍后重试");
    overlay.showVideoStatusWith(Status::Ended);
    EXPECT_FALSE(app.settle().shows("点击重播"));
    overlay.showVideoStatusWith(Status::NetworkFailed);
    app.tap("点击重试").tap("点击重试");
    overlay.showVideoStatusWith(Status::Cellular);
    app.tap("继续观看");
    // Replay is offered only along with the slider, so the same status showed no such tip above.
    overlay.setIsShowPlayerSlider(true);
    overlay.showVideoStatusWith(Status::Ended);
    app.tap("点击重播");

    EXPECT_THAT(stage.events, ElementsAre(Event::Retry, Event::Continue, Event::Replay));
}

TEST_F(Stage, SeeksToWhereTheSliderIsLetGo) {
    auto& stage = open();
    auto& overlay = *stage.switchView();
    overlay.setIsShowPlayerSlider(true);
    // In milliseconds: 3725 s are 1 h, 2 min and 5 s.
    overlay.setTotalDuration(3'725'000);
    EXPECT_TRUE(app.tap(background).shows("00:00:00/01:02:05"));

    // The last argument leaves the finger down. Until touchEnded, a newly reported position must
    // not move the slider.
    hands::drag({155, 190}, {370, 190}, false);
    overlay.setCurrentPostion(1000);
    EXPECT_TRUE(app.shows("01:02:05/01:02:05"));
    ui::Window::shared().touchEnded({370, 190});
    app.tap(QPointF{20, 190}).tap(QPointF{20, 190});

    EXPECT_EQ(overlay.currentPostion(), 3'725'000);
    EXPECT_THAT(stage.events, ElementsAre(Event::Seek, Event::Pause, Event::Play));
}

} // namespace
