/*
 * Drives a table 375 wide and 200 high with simulated touches on a held clock and compares what is
 * seen with positions worked out by hand. One object is both data source and delegate: it answers
 * from plain lists of strings, counts what it is asked for and notes which rows were selected. A
 * test changes those lists first, then tells the table, and reads the drawn cells back as text
 * such as "0 a, 50 b". Animations and postponed calls move on when the clock is advanced. A second
 * fixture adds bands for refreshing and loading more.
 */
#include "platform/view/scroll/TableView.h"

#include <gtest/gtest.h>

#include <set>

#include "platform/view/scroll/Refresh.h"
#include "support/Hands.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

/// Lists of texts, one a section, and what the table asked and told.
struct Lists : TableDataSource, TableDelegate {
    std::vector<QStringList> sections;
    // A negative height leaves the choice to the table, which then shows no header: the first row
    // stands at 0.
    double header = -1;
    // Left empty, rows get the table's own height: 44, or what setRowHeight() was given.
    std::function<double(IndexPath)> height;
    // Runs once, in the middle of cellForRow(), while the table still waits for its cell.
    std::function<void()> whenAsked;
    std::function<void()> onSelect;
    int heightsAsked = 0;
    int cellsMade = 0;
    QStringList told;

    int numberOfSections(TableView&) override { return int(sections.size()); }
    int numberOfRows(TableView&, int section) override {
        return int(sections[size_t(section)].size());
    }
    QString text(IndexPath path) const { return sections[size_t(path.section)][path.row]; }
    TableCell* cellForRow(TableView& table, IndexPath path) override {
        // dequeue() hands cellsMade to this constructor when it has to make a cell, so cells that
        // are used again are not counted.
        struct Counted : TableCell {
            explicit Counted(int& made) { ++made; }
        };
        auto* cell = table.dequeue<Counted>("text", cellsMade);
        cell->textLabel()->setText(text(path));
        // Emptied before it is called, because it may reload the table, which asks for rows again
        // and would run it a second time. The text is read above, while the path still fits the
        // list.
        if (whenAsked) std::exchange(whenAsked, {})();
        return cell;
    }
    double heightForRow(TableView&, IndexPath path) override {
        ++heightsAsked;
        return height ? height(path) : -1;
    }
    double heightForHeader(TableView&, int) override { return header; }
    QString titleForHeader(TableView&, int section) override {
        return header > 0 ? QString("section %1").arg(section) : QString();
    }
    // A row refused here is not selected either, although didSelectRow() does not check for it.
    bool shouldHighlightRow(TableView&, IndexPath path) override { return text(path) != "fixed"; }
    void didSelectRow(TableView&, IndexPath path) override {
        // Noted before onSelect runs, since that may remove the row the path points to.
        told << "selected " + text(path);
        if (onSelect) onSelect();
    }
};

QStringList numbers(int count) {
    QStringList texts;
    for (int i = 0; i < count; ++i) texts << QString::number(i);
    return texts;
}

struct TableTest : testing::Test {
    TableTest() {
        // Time stands still from here on, so flicks, fades and postponed calls are at a known
        // point whenever a test looks.
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        table->setDataSource(&lists);
        table->setDelegate(&lists);
    }
    ~TableTest() override {
        // The window is shared and outlives the test, so the table has to leave it before the
        // fixture's lists are destroyed.
        table->removeFromSuperview();
        Clock::advance(1ms);
        Clock::release();
    }

    /// "top text" of what is seen, from top to bottom.
    std::string rows() {
        // Draws a frame first, so that the cells read below reflect the changes made since the
        // last one.
        window.renderNow();
        QStringList rows;
        for (auto* cell : table->visibleCells()) {
            // These are window coordinates, but the table starts at the window's top edge, so they
            // are also distances from the table's top. A row that is partly scrolled out has a
            // negative one.
            const double top = cell->convertTo(nullptr, QPointF(0, 0)).y();
            rows << QString("%1 %2").arg(top).arg(cell->textLabel()->text());
        }
        return hands::joined(rows);
    }

    Lists lists;
    Window& window = Window::shared();
    TableView* table = window.rootView()->add<TableView>(QRectF(0, 0, 375, 200));
};

TEST_F(TableTest, WhatLiesInARowIsDrawnWhateverItsSize) {
    lists.sections = {{"above", "row", "below"}};
    // The heights run past what an int can hold: 1.7e9 still fits below about 2.1e9, while 1e13
    // and infinity do not.
    for (const double height : {1e7, 1.7e9, 1e13, double(INFINITY)}) {
        lists.height = [=](IndexPath path) { return path.row == 1 ? height : 50; };
        table->reload();
        window.renderNow();
        // The loop over offsets ends at 0, so the tall row is the second visible one in each
        // round, right below the first 50 points.
        auto* content = table->visibleCells()[1]->content();
        auto* tall = content->add<View>(QRectF(15, 10, 200, height));
        tall->setBackgroundColor(Qt::red);
        // At 500 the top edge of the red view is far above the table; at 0 it is in sight, at 50 +
        // 10 = 60.
        for (const double offset : {500, 0}) {
            table->setOffset({0, offset});
            window.renderNow();
            const auto picture = window.picture();
            // The picture has more pixels than the window has points, or x = 600 would lie outside
            // a width of 375. At two pixels a point the places are (20, 150), inside the red
            // view's 15 to 215, and (300, 150), to the right of it.
            EXPECT_EQ(picture.pixelColor(40, 300), QColor(Qt::red)) << height;
            EXPECT_EQ(picture.pixelColor(600, 300), QColor(Qt::white)) << height;
        }
        tall->removeFromSuperview();
    }
}

TEST_F(TableTest, HeadersAreUsedAgainAndShowTheirOwnSection) {
    struct Headers : TableDelegate {
        // Being a set, it counts a header once however often it is handed out.
        std::set<Label*> made;
        double heightForHeader(TableView&, int) override { return 56; }
        View* viewForHeader(TableView& table, int section) override {
            auto* header = table.dequeueHeader<Label>("header");
            header->setText(QString::number(section));
            return *made.insert(header).first;
        }
    } headers;
    // A header of 56 and a row of 44 make each section 100 high, so an offset of 100 * n puts
    // section n at the top.
    lists.sections.assign(50, {"row"});
    table->setDelegate(&headers);
    for (int section = 0; section < 40; ++section) {
        table->setOffset({0, 100.0 * section});
        // Reloading at sections 0, 7, 14 and so on checks that headers also come back for use
        // after a reload.
        if (section % 7 == 0) table->reload();
        window.renderNow();
    }
    EXPECT_LE(headers.made.size(), 3u);
    QStringList shown;
    for (auto* header : headers.made) {
        if (!header->isHidden())
            shown << QString("%1 %2").arg(header->y()).arg(header->shownText());
    }
    // The set is ordered by address, which says nothing about position, so the texts are sorted.
    // The last offset was 3900, which leaves sections 39 and 40 in view.
    shown.sort();
    EXPECT_EQ(hands::joined(shown), "3900 39, 4000 40");
}

TEST_F(TableTest, TwentyThousandRowsNeedNoMoreCellsThanTwenty) {
    lists.sections = {numbers(20000)};
    // Two rows together are 100 high, so row 2 * n starts at 100 * n and 20000 rows take 1000000.
    lists.height = [](IndexPath path) { return path.row % 2 ? 30 : 70; };
    EXPECT_EQ(rows(), "0 0, 70 1, 100 2, 170 3");
    EXPECT_EQ(table->contentSize().height(), 1000000);

    for (int turn = 0; turn < 5; ++turn) {
        hands::flick({100, 190}, {100, 10});
        for (int frame = 0; frame < 100; ++frame) {
            Clock::advance(16ms);
            window.renderNow();
        }
    }
    // Row 15004 starts at 7502 * 100 = 750200 and is 70 high. With its end at the table's bottom
    // edge the offset is 750270 - 200 = 750070, which is where row 15001 starts.
    table->scrollToRow({0, 15004}, TableView::Position::Bottom, false);
    EXPECT_EQ(rows(), "0 15001, 30 15002, 100 15003, 130 15004");
    EXPECT_LE(lists.cellsMade, 7);
    // One question a row, from the first layout: neither the flicks nor the jump asked again.
    EXPECT_EQ(lists.heightsAsked, 20000);

    lists.sections[0].insert(15003, "new");
    // The list has changed already when the table is told. The new row has an odd index and gets
    // 30. The old row 15003 moves to an even index but keeps its 30, so the next one stands at 160
    // and not at 200.
    table->insertRows({{0, 15003}});
    Clock::advance(1s);
    EXPECT_EQ(rows(), "0 15001, 30 15002, 100 new, 130 15003, 160 15004");
    EXPECT_EQ(lists.heightsAsked, 20001);

    // A height set for the whole table goes before the delegate's, which is not asked any more.
    // Row 20 is then at 1000 / 50.
    table->setRowHeight(50);
    table->setOffset({0, 1000});
    EXPECT_EQ(rows(), "0 20, 50 21, 100 22, 150 23");
    EXPECT_EQ(lists.heightsAsked, 20001);
}

TEST_F(TableTest, TheHeaderOfTheTopSectionStaysInView) {
    lists.sections = {numbers(5), numbers(5)};
    lists.header = 30;
    // A section is now 30 + 5 * 40 = 230 high, so the second header belongs at 230.
    table->setRowHeight(40);
    const auto headers = [&] {
        window.renderNow();
        QMap<double, QString> found;
        for (auto* view : table->subviews())
            if (!view->subviews().empty() && view->height() == 30)
                found[view->convertTo(nullptr, QPointF(0, 0)).y()] =
                    view->subviews()[0]->shownText();
        return found;
    };
    using Headers = QMap<double, QString>;
    EXPECT_EQ(headers(), Headers({{0, "section 0"}}));
    table->setOffset({0, 100});
    EXPECT_EQ(headers(), Headers({{0, "section 0"}, {130, "section 1"}}));
    // The second header is at 230 - 210 = 20. The first is 30 high and has to end there, which
    // leaves it at -10.
    table->setOffset({0, 210}); // pushed out by the next one
    EXPECT_EQ(headers(), Headers({{-10, "section 0"}, {20, "section 1"}}));
    EXPECT_EQ(rows(), "-20 4, 50 0, 90 1, 130 2, 170 3");
}

TEST_F(TableTest, HeightsOfNothingTakeNoPlace) {
    lists.sections = {{"a", "hidden", "b"}, {"c"}};
    // Were this height counted, the rows would stand at 0.01, 50.01 and 100.02.
    lists.header = 0.01;
    lists.height = [&](IndexPath path) { return lists.text(path) == "hidden" ? 0 : 50; };
    EXPECT_EQ(rows(), "0 a, 50 b, 100 c");
}

TEST_F(TableTest, RowsComeAndChangeWithoutTouchingTheOthers) {
    lists.sections = {{"a", "b"}, {"x"}};
    table->setRowHeight(40);
    EXPECT_EQ(rows(), "0 a, 40 b, 80 x");
    // Kept to compare addresses: changes in section 0 may move this cell but must not replace it.
    auto* last = table->cellAt({1, 0});

    lists.sections[0] = {"new", "a", "b", "end"};
    // The paths are places in the new list, where "new" is at 0 and "end" at 3.
    table->insertRows({{0, 0}, {0, 3}});
    Clock::advance(1s);
    EXPECT_EQ(rows(), "0 new, 40 a, 80 b, 120 end, 160 x");
    EXPECT_EQ(table->cellAt({1, 0}), last);

    lists.sections[0] = {};
    // The section has become empty, so the only row left moves up from 160 to 0.
    table->reloadSection(0);
    Clock::advance(1s);
    EXPECT_EQ(rows(), "0 x");
    EXPECT_EQ(table->cellAt({1, 0}), last);

    lists.sections = {{"other"}};
    table->reload();
    EXPECT_EQ(rows(), "0 other");
    table->setDataSource(nullptr);
    EXPECT_EQ(rows(), "");
}

TEST_F(TableTest, ATappedRowLightsUpAndFadesByItself) {
    lists.sections = {{"a", "b"}};
    table->setRowHeight(50);
    const auto row = [&] {
        window.renderNow();
        // A point halfway down the first row and far to the right of its short text, so it shows
        // the background.
        return window.picture(1).pixelColor(300, 25);
    };
    EXPECT_EQ(row(), QColor(Qt::white));
    hands::tap({100, 25});
    // The tap is over, but the clock has not moved since, so the fading has not begun to show.
    EXPECT_EQ(row(), rgb(217, 217, 217));
    Clock::advance(1s);
    EXPECT_EQ(row(), QColor(Qt::white));
}

TEST_F(TableTest, ATapSelectsAndADragDoesNot) {
    lists.sections = {{"a", "b", "fixed"}};
    table->setRowHeight(50);
    // Called for the frame it draws, so that there are rows under the taps.
    rows();
    hands::tap({100, 25});
    hands::tap({100, 75});
    hands::tap({100, 125});
    hands::drag({100, 25}, {100, 60});
    EXPECT_EQ(hands::joined(lists.told), "selected a, selected b");
}

TEST_F(TableTest, ARowThatHasGoneUnderTheFingerIsNotSelected) {
    lists.sections = {{"a", "b"}};
    rows();
    // Rows are 44 high here, so 60 is in the second one, and the new list has no row at that
    // place.
    window.touchBegan({100, 60});
    lists.sections = {{"c"}};
    table->reload();
    window.touchEnded({100, 60});
    EXPECT_EQ(hands::joined(lists.told), "");
}

TEST_F(TableTest, ADoubleClickIsForOneRowWhateverTheListShowsThen) {
    const auto selectTwice = [this] {
        lists.told.clear();
        // The pause keeps the first tap from counting as one more click of the pair before.
        Clock::advance(1s);
        for (int i = 0; i < 2; ++i) {
            hands::tap({100, 25});
            Clock::advance(100ms);
        }
        return hands::joined(lists.told);
    };
    table->setRowHeight(50);
    lists.sections = {{"lesson 1", "lesson 2", "lesson 3"}};
    // Reloading leaves the same lesson under the finger, so the second tap counts as well.
    lists.onSelect = [this] { table->reload(); };
    EXPECT_EQ(selectTwice(), "selected lesson 1, selected lesson 1");
    lists.onSelect = [this] {
        // By the second tap "lesson 2" has moved up to where "lesson 1" was, and it must not be
        // selected by a click meant for the other.
        lists.sections[0].removeFirst();
        table->reload();
    };
    EXPECT_EQ(selectTwice(), "selected lesson 1") << "another row has come into its cell";
}

TEST_F(TableTest, TheDataMayChangeWhileARowIsAskedForAndItsSourceMayGo) {
    lists.sections = {{"a", "b", "c"}};
    // The table has been told of three rows and is asking for one of them when the section shrinks
    // to two.
    lists.whenAsked = [&] {
        lists.sections = {{"x", "y"}};
        table->reloadSection(0);
    };
    window.renderNow();
    Clock::advance(1ms);
    window.renderNow();
    EXPECT_EQ(table->contentSize().height(), 88);
    EXPECT_EQ(rows(), "0 x, 44 y");

    auto gone = std::make_unique<Lists>();
    gone->sections = {numbers(100)};
    table->setDataSource(gone.get());
    table->setDelegate(gone.get());
    rows();
    // The table was given this object twice, as source and as delegate. The new offset calls for
    // rows from 22 on that it has no cells for, and it must show nothing instead of asking an
    // object that is gone.
    gone.reset();
    table->setOffset({0, 1000});
    EXPECT_EQ(rows(), "");
}

TEST_F(TableTest, ACellThatIsUsedAgainIsLaidOutAgain) {
    lists.sections = {{"a"}};
    rows();
    TableCell* cell = table->cellAt({0, 0});
    // The picture arrives after the text is set, in a cell that was laid out without one. Its 30
    // points in front must push the text past 45.
    lists.whenAsked = [&] { cell->imageView()->setImage(Image::solid(Qt::red, {30, 30})); };
    table->reload();
    rows();
    EXPECT_GT(cell->textLabel()->x(), 45);
}

TEST_F(TableTest, MadeNarrowerItDoesNotScrollSideways) {
    lists.sections = {numbers(20)};
    rows();
    table->setWidth(320);
    rows();
    // Rows still 375 wide would leave 55 points to scroll sideways.
    hands::drag({300, 100}, {100, 100});
    EXPECT_EQ(table->offset(), QPointF(0, 0));
    EXPECT_EQ(table->cellAt({0, 0})->width(), 320);
}

struct RefreshTest : TableTest {
    RefreshTest() {
        lists.sections = {numbers(100)};
        auto header = std::make_unique<RefreshHeader>(60);
        header->onRefresh = [this] { lists.told << "refresh"; };
        table->setRefreshHeader(std::move(header));
        auto footer = std::make_unique<LoadMoreFooter>(40);
        footer->onRefresh = [this] { lists.told << "more"; };
        table->setLoadMoreFooter(std::move(footer));
        // Draws a frame, so that rows and bands are in place before the first touch.
        rows();
    }
    double y() const { return table->offset().y(); }
    RefreshHeader& header() { return *table->refreshHeader(); }
    LoadMoreFooter& footer() { return *table->loadMoreFooter(); }
    using State = RefreshBand::State;
};

TEST_F(RefreshTest, PulledFarEnoughItRefreshesUntilItIsEnded) {
    // A pull of 60 is too short: the table springs back and nothing is told.
    hands::drag({100, 20}, {100, 80});
    Clock::advance(1s);
    EXPECT_EQ(hands::joined(lists.told), "");
    EXPECT_EQ(y(), 0);

    // The finger stays down at the end of this drag, so the state can be seen before it is lifted.
    hands::drag({100, 20}, {100, 190}, false);
    EXPECT_EQ(header().state(), State::Pulling);
    window.touchEnded({100, 190});
    EXPECT_EQ(hands::joined(lists.told), ""); // not inside the call
    Clock::advance(1s);
    EXPECT_EQ(hands::joined(lists.told), "refresh");
    EXPECT_EQ(y(), -60); // stays in view

    header().end();
    // The state changes at once, while the way back to 0 takes time.
    EXPECT_EQ(header().state(), State::Idle);
    Clock::advance(1s);
    EXPECT_EQ(y(), 0);
}

TEST_F(RefreshTest, BegunFromCodeItComesIntoViewAndMayEndAtAnyMoment) {
    table->setOffset({0, 500});
    header().begin();
    // The second call finds a refresh under way and adds none: "refresh" is told once.
    header().begin();
    EXPECT_EQ(hands::joined(lists.told), "");
    Clock::advance(100ms);
    header().end(); // while it is still on its way
    Clock::advance(2s);
    EXPECT_EQ(hands::joined(lists.told), "refresh");
    EXPECT_EQ(y(), 0);
}

TEST_F(RefreshTest, AShortListShowsThatItLoadsMore) {
    lists.sections = {numbers(2)};
    table->reload();
    rows();
    hands::drag({100, 190}, {100, 20});
    Clock::advance(1s);
    EXPECT_EQ(y(), 40);
    // Two rows end at 88, yet the footer does not follow right below them: it stands at the
    // table's bottom edge, at 200 - 40 = 160.
    EXPECT_EQ(footer().convertTo(nullptr, QPointF(0, 0)).y(), 160);
    footer().end();
    Clock::advance(1s);
    EXPECT_EQ(y(), 0);
}

TEST_F(RefreshTest, TheWheelLoadsMoreAtTheEnd) {
    // The first turn only reaches the end, the second asks for more there, and the third finds
    // that still loading and adds nothing.
    for (const char* told : {"", "more", "more"}) {
        window.turnWheel({100, 100}, {0, -10000});
        Clock::advance(1s);
        EXPECT_EQ(hands::joined(lists.told), told);
    }
}

TEST_F(RefreshTest, LoadsMorePastTheEndUntilThereIsNoMore) {
    // The largest offset at rest: 100 rows of 44 less the table's height, which is 4200.
    const double end = 100 * 44 - 200;
    const auto pull = [&] {
        table->setOffset({0, end});
        hands::drag({100, 190}, {100, 20});
        Clock::advance(1s);
    };
    pull();
    EXPECT_EQ(hands::joined(lists.told), "more");
    EXPECT_EQ(y(), end + 40);

    footer().endWithNoMoreData();
    Clock::advance(1s);
    EXPECT_EQ(y(), end);
    pull();
    // A plain end() does not bring loading back once there is no more data, so the next pull is in
    // vain too.
    footer().end();
    pull();
    EXPECT_EQ(hands::joined(lists.told), "more");

    // A refresh that has run its course makes the footer load again.
    header().begin();
    Clock::advance(1s);
    header().end();
    pull();
    EXPECT_EQ(hands::joined(lists.told), "more, refresh, more");
}

} // namespace
} // namespace ui
