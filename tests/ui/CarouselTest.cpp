/*
 * Runs a carousel on a held clock and checks which page fills it after waiting, flicking, wheeling
 * or hiding. Banner serves as data source and delegate at once and records the indexes it is asked
 * for and the ones tapped, so a test can tell when pages are made. reload() empties the asked list
 * before it loads, so what is found there belongs to the last load or to a later turn.
 */
#include "Page.h"
#include "platform/view/text/Label.h"
#include "ui/LXCarouselView.h"

namespace {

/// Pages with their number on them.
struct Banner : platform::Living, LXCarouselViewDataSource, LXCarouselViewDelegate {
    int numberOfPages() override { return pages; }
    ui::View* pageAtIndex(int index) override {
        asked << index;
        return new ui::Label({0, 0, 320, 160}, QString("第%1页").arg(index));
    }
    void didClickPage(LXCarouselView&, int index) override { tapped << index; }

    int pages = 3;
    QList<int> asked;
    QList<int> tapped;
};

struct CarouselTest : Page {
    CarouselTest() {
        carousel->datasource = &banner;
        carousel->delegate = &banner;
    }

    void reload(int pages) {
        banner.pages = pages;
        banner.asked.clear();
        carousel->reloadData();
        window.renderNow();
    }
    /// The page that fills the carousel.
    int shown() {
        window.renderNow();
        // The point lies halfway across the 320 points, and an x of 0 proves that the page found
        // there isn't caught in mid-slide.
        const auto* page = window.rootView()->hitTest({160, 20});
        EXPECT_EQ(page->convertTo(nullptr, QPointF()).x(), 0);
        // Takes the one character after 第, so 第2页 gives 2; an index of 10 or more would lose its
        // second digit.
        const int shown = page->shownText().mid(1, 1).toInt();
        EXPECT_EQ(shown, carousel->currentPage());
        return shown;
    }
    int swipe(double by) {
        hands::flick({160, 20}, {160 + by, 20});
        watch(1s);
        return shown();
    }

    Banner banner;
    LXCarouselView* carousel = page->add<LXCarouselView>(QRectF(0, 0, 320, 160));
};

TEST_F(CarouselTest, TurnsByItselfWithoutAnEnd) {
    reload(3);
    // The page before the current one, the current one and the next: around page 0 of three these
    // are 2, 0 and 1.
    EXPECT_EQ(banner.asked, QList<int>({2, 0, 1}));
    for (const int next : {1, 2, 0, 1}) {
        // One round takes 5.32 s, so the second look falls at 10.22 s. A turn at 10 s flat would
        // still be sliding then; the 5 s have to count from the end of the last slide.
        watch(4900ms);
        EXPECT_NE(shown(), next);
        watch(420ms); // slides for 0.3 s
        EXPECT_EQ(shown(), next);
    }
    EXPECT_EQ(banner.asked.size(), 3) << "no page is made anew";
    hands::tap({100, 100});
    carousel->isUserTouchEnable = false;
    hands::tap({100, 100});
    // Page 1 was in front for both taps, and the second came while touches were off.
    EXPECT_EQ(banner.tapped, QList<int>({1}));
}

TEST_F(CarouselTest, FollowsTheFingerBothWays) {
    reload(2);
    carousel->isAutoPlay = false;
    EXPECT_EQ(swipe(-100), 1);
    EXPECT_EQ(swipe(-100), 0);
    EXPECT_EQ(swipe(100), 1);
    for (int step = 0; step < 5; ++step) window.turnWheel({160, 20}, {-20, 3});
    watch(1s);
    EXPECT_EQ(shown(), 0) << "one page for one turn of the wheel";
    EXPECT_EQ(swipe(-100), 1);
    // The last argument leaves the finger down until touchEnded() below; 290 of 320 points are
    // pulled, yet the page doesn't count as turned before the release.
    hands::drag({300, 20}, {10, 20}, false);
    Clock::advance(20s);
    EXPECT_EQ(carousel->currentPage(), 1) << "held by the finger";
    window.touchEnded({10, 20});
    watch(1s);
    EXPECT_EQ(shown(), 0);
}

TEST_F(CarouselTest, GoesOnTurningAfterAFingerTookATurnBack) {
    reload(3);
    // 60 ms into the first slide, so the finger catches the page on its way and pulls it back.
    watch(5060ms);
    hands::drag({100, 20}, {130, 20});
    watch(1s);
    EXPECT_EQ(shown(), 0);
    watch(5s);
    EXPECT_EQ(shown(), 1);
}

TEST_F(CarouselTest, RestsWhileNobodySeesIt) {
    reload(3);
    page->setHidden(true);
    watch(21s);
    page->setHidden(false);
    watch(4900ms);
    EXPECT_EQ(shown(), 0);
    watch(420ms);
    EXPECT_EQ(shown(), 1);
}

TEST_F(CarouselTest, AsksForNoPageThatItsListHasLost) {
    reload(5);
    banner.pages = 2;
    banner.asked.clear();
    watch(6s);
    // The list shrank without reloadData(). The turn to page 1 asks anew for its neighbours by the
    // new count: 0, 1 and 0 again, not 2.
    EXPECT_EQ(banner.asked, QList<int>({0, 1, 0}));
}

TEST_F(CarouselTest, TakesListsOfEveryLength) {
    window.renderNow();
    EXPECT_TRUE(banner.asked.isEmpty());
    reload(3);
    // Goes back from 0 to 2, an index that the next list of two no longer has.
    swipe(100);
    reload(2);
    EXPECT_EQ(shown(), 1) << "the last page";
    reload(1);
    // A single page is its own neighbour on both sides, but neither a swipe nor time turns it.
    EXPECT_EQ(banner.asked, QList<int>({0, 0, 0}));
    EXPECT_EQ(swipe(-100), 0);
    watch(20s);
    EXPECT_EQ(banner.asked.size(), 3);

    reload(0);
    watch(20s);
    hands::tap({100, 100});
    EXPECT_TRUE(banner.asked.isEmpty());
    EXPECT_TRUE(banner.tapped.isEmpty());
}

} // namespace
