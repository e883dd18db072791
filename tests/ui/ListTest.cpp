/*
 * Pulls a refreshing list and taps a row of titles, then checks the offsets, angles, calls and bar
 * positions that result. The list's header starts when a finger pulls it far enough or when
 * begin() is called, and stays open until end() or until it is taken away. The title tests read
 * the bar from the head view's last subview.
 */
#include "Page.h"
#include "ui/LXHeadSelectView.h"
#include "ui/LXRefreshHeader.h"
#include "ui/LXRefreshTableView.h"

namespace {

struct Rows : ui::TableDataSource {
    int numberOfRows(ui::TableView&, int) override { return 50; }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath) override {
        return table.dequeue<ui::TableCell>("row");
    }
};

struct RefreshListTest : Page {
    RefreshListTest() {
        list->setDataSource(&rows);
        window.renderNow();
    }
    Rows rows;
    LXRefreshTableView* list = page->add<LXRefreshTableView>(page->bounds());
};

TEST_F(RefreshListTest, RefreshesWhenPulledFarEnoughUntilAScreenEndsIt) {
    int before = 0;
    int refreshes = 0;
    list->onRefresh = [&] { ++before; };
    // Takes the place of the function above, which is why before stays 0.
    list->onRefresh = [&] { ++refreshes; };

    hands::drag({100, 100}, {100, 160});
    watch(1s);
    EXPECT_EQ(refreshes, 0);
    hands::drag({100, 100}, {100, 400}, false);
    EXPECT_TRUE(find("释放刷新"));
    window.touchEnded({100, 400});
    watch(1s);
    EXPECT_TRUE(find("刷新中"));
    // While it refreshes the list rests 80 points down, which leaves the header in view.
    EXPECT_EQ(list->offset().y(), -80);
    list->refreshHeader()->end();
    watch(1s);
    EXPECT_EQ(list->offset().y(), 0);
    EXPECT_EQ(refreshes, 1);
    EXPECT_EQ(before, 0);

    // Without a function to call, begin() still starts the refreshing, and with nobody to end it,
    // it goes on.
    list->onRefresh = {};
    list->refreshHeader()->begin();
    watch(1s);
    EXPECT_TRUE(list->refreshHeader()->isRefreshing());
}

TEST_F(RefreshListTest, ItsArrowTurnsWithThePullAndGivesWayToTheFrames) {
    auto* header = static_cast<LXRefreshHeader*>(list->refreshHeader());
    const auto* arrow = header->arrowView();
    // 80 points of pull make a quarter turn, so 40 points give 45 degrees; beyond 80 the arrow
    // stays at 90.
    const auto pulledAngle = [&] { return -list->offset().y() / 80 * 90; };

    hands::drag({100, 100}, {100, 400}, false);
    EXPECT_EQ(arrow->rotation(), 90);
    watch(20ms);
    window.touchMoved({100, 180});
    watch(300ms);
    EXPECT_NEAR(arrow->rotation(), pulledAngle(), 0.01);
    // The bounds must keep the image's size whatever the angle, or the arrow would be distorted as
    // it turns.
    EXPECT_EQ(arrow->bounds().size(), arrow->image().size());
    window.touchEnded({100, 180});
    watch(60ms);
    EXPECT_NEAR(arrow->rotation(), pulledAngle(), 0.01) << "back with the list";

    header->begin();
    watch(1s);
    EXPECT_TRUE(arrow->isHidden());
    EXPECT_TRUE(header->gifView()->isAnimating());
    header->end();
    // Long enough for the frames to stop and the arrow to return at rest, though the list is still
    // on its way back.
    watch(60ms);
    EXPECT_FALSE(arrow->isHidden());
    EXPECT_EQ(arrow->rotation(), 0);
    EXPECT_FALSE(header->gifView()->isAnimating());
}

TEST_F(RefreshListTest, ItsPartsComeAndGo) {
    EXPECT_TRUE(list->showHeaderView());
    EXPECT_FALSE(list->showFooterView());
    const size_t views = list->subviews().size();
    list->setShowFooterView(false);
    list->setShowFooterView(true);
    list->setShowFooterView(true);
    // Setting what is set already changes nothing: two calls with true add one footer.
    EXPECT_EQ(list->subviews().size(), views + 1);

    int loads = 0;
    list->onLoadMore = [&] { ++loads; };
    list->loadMoreFooter()->begin();
    watch(1s);
    EXPECT_EQ(loads, 1);

    list->refreshHeader()->begin();
    // The header goes in the middle of a refresh, and the list must not stay 80 points down
    // without it.
    list->setShowHeaderView(false);
    list->setShowFooterView(false);
    watch(1s);
    EXPECT_EQ(list->subviews().size(), views - 1);
    EXPECT_EQ(list->offset().y(), 0);
}

struct HeadSelectTest : Page {
    double barX() const { return head->subviews().back()->x(); }
    LXHeadSelectView* head = page->add<LXHeadSelectView>(QRectF(0, 64, 300, 49));
};

TEST_F(HeadSelectTest, ATapTellsAndMovesTheBar) {
    QList<int> told;
    head->selectBlock = [&](int index) { told << index; };
    window.renderNow(); // without titles there is nothing to see
    head->setItems({"一", "二", "三"});
    head->setSelectIndex(2);
    window.renderNow();
    // Three titles share 300 points, so the third starts at 200; the bar is 2 high at the foot of
    // 49, hence 47.
    EXPECT_EQ(head->subviews().back()->frame(), QRectF(200, 47, 100, 2));

    tap("一");
    tap("一");
    head->setSelectIndex(1);
    // A tap tells even when its title is selected already, whereas setSelectIndex() moves the bar
    // without telling.
    EXPECT_EQ(told, QList<int>({0, 0}));
    EXPECT_EQ(barX(), 100);

    head->setItems({"甲", "乙"});
    window.renderNow();
    EXPECT_FALSE(find("一"));
    // The selected index 1 outlives the change of titles, and the bar takes the new width of 300 /
    // 2.
    EXPECT_EQ(head->subviews().back()->frame(), QRectF(150, 47, 150, 2));
    EXPECT_TRUE(static_cast<ui::Button*>(find("乙"))->isSelected());

    // There are only two titles; an index beyond them must not keep a later one from working.
    head->setSelectIndex(7);
    head->setSelectIndex(0);
    watch(1s);
    EXPECT_EQ(head->subviews().back()->frame(), QRectF(0, 47, 150, 2)) << "after an odd index";
}

} // namespace
