/*
 * Checks how a scroll view answers fingers, keys, the wheel and pinches, and how it behaves when
 * its content changes while it moves. The fixture shows 375 x 600 points of a content 6000 high,
 * so offsets run from 0 to 5400, and notes the callbacks as short words. Time is held: a flick
 * starts a movement, and the test then advances the clock to see it go on or come to rest. Later
 * tests compare whole frames of the window and drive the wheels of a picker view.
 */
#include "platform/view/scroll/ScrollView.h"

#include <gtest/gtest.h>

#include "platform/view/controls/PickerView.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/Label.h"
#include "platform/view/text/TextInput.h"
#include "support/Hands.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

/// Ten screens high and wide enough for three pages, and notes what it is told.
struct ScrollTest : testing::Test {
    ScrollTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        scroll->setContentSize({375, 6000});
        scroll->onDragEnd = [this](const QPointF&, bool rolls) {
            told << (rolls ? "let go, rolls" : "let go");
        };
        scroll->onRest = [this] { told << "rest"; };
        scroll->onScrollAnimationEnd = [this] { told << "arrived"; };
    }
    ~ScrollTest() override {
        // The callbacks write into told, so the view has to leave the window while the fixture's
        // members still exist.
        scroll->removeFromSuperview();
        Clock::advance(1ms);
        Clock::release();
    }
    double y() const { return scroll->offset().y(); }

    Window& window = Window::shared();
    ScrollView* scroll = window.rootView()->add<ScrollView>(QRectF(0, 0, 375, 600));
    QStringList told;
};

TEST_F(ScrollTest, FollowsTheFingerRollsOnAndComesToRest) {
    hands::drag({100, 500}, {100, 300});
    // Dragged slowly, it stops with the finger. "rest" is told after rolling, so it is missing
    // from this list.
    EXPECT_NEAR(y(), 200, 12); // less the way on which it could have been a tap
    EXPECT_FALSE(scroll->isMoving());
    EXPECT_EQ(hands::joined(told), "let go");

    const double before = y();
    hands::flick({100, 500}, {100, 300});
    EXPECT_TRUE(scroll->isMoving());
    Clock::advance(10s);
    EXPECT_FALSE(scroll->isMoving());
    EXPECT_GT(y(), before + 600);
    EXPECT_EQ(hands::joined(told), "let go, let go, rolls, rest");
}

TEST_F(ScrollTest, FollowsTheKeysWhileNobodyTypes) {
    const auto after = [this](int key) {
        // The way to the new offset is animated, so the second has to pass before the offset is
        // read.
        hands::press(key);
        Clock::advance(1s);
        return y();
    };
    EXPECT_EQ(after(Qt::Key_Down), 60);
    EXPECT_NEAR(after(Qt::Key_PageDown), 460, 1);
    EXPECT_NEAR(after(Qt::Key_PageUp), 60, 1);

    scroll->add<TextField>(QRectF(0, 100, 375, 44))->focus();
    // The text field has the focus and gets the key, so nothing moves until Escape has taken the
    // focus away.
    EXPECT_NEAR(after(Qt::Key_Up), 60, 1);
    hands::press(Qt::Key_Escape);
    EXPECT_NEAR(after(Qt::Key_Up), 0, 1);
}

TEST_F(ScrollTest, SpringsBackAtBothEnds) {
    scroll->setInsets({0, 64, 0, 50});
    scroll->setOffset({0, -64});
    // The finger stays down, otherwise the view would spring back before it is measured. Of the
    // 300 points pulled, between 80 and 200 may arrive.
    hands::drag({100, 100}, {100, 400}, false);
    EXPECT_LT(y(), -64 - 80);
    EXPECT_GT(y(), -64 - 200); // harder to pull the further it goes
    window.touchEnded({100, 400});
    Clock::advance(2s);
    EXPECT_EQ(y(), -64);

    scroll->setOffset({0, 5300});
    hands::flick({100, 500}, {100, 100});
    Clock::advance(5s);
    // The end counts the lower inset: the last 600 points of 6000 + 50 begin at 5450.
    EXPECT_EQ(y(), 6000 + 50 - 600);
}

TEST_F(ScrollTest, AFingerStopsWhatRollsWithoutTappingIt) {
    int taps = 0;
    // Covers the whole content, so each tap that isn't used up for stopping would be counted.
    auto* button = scroll->add<Control>(QRectF(0, 0, 375, 6000));
    button->onTap = [&] { ++taps; };

    hands::flick({100, 500}, {100, 300});
    Clock::advance(100ms);
    hands::tap({100, 300});
    const double stopped = y();
    Clock::advance(5s);
    // The offset right after the tap must still hold seconds later, so the roll is over and not
    // just paused.
    EXPECT_EQ(y(), stopped);
    EXPECT_EQ(taps, 0);
    EXPECT_EQ(told.last(), "rest");

    hands::tap({100, 300});
    EXPECT_EQ(taps, 1);

    hands::flick({100, 500}, {100, 300});
    Clock::advance(1900ms);
    // The next tap proves nothing unless the view is still moving, so the test ends here if it
    // isn't.
    ASSERT_TRUE(scroll->isMoving());
    hands::tap({100, 300});
    EXPECT_EQ(taps, 2) << "it only crept";
    EXPECT_FALSE(scroll->isMoving());

    hands::flick({100, 500}, {100, 300});
    Clock::advance(100ms);
    hands::drag({100, 500}, {100, 400}, false);
    EXPECT_TRUE(scroll->isDragging()) << "two flicks are no double click";
}

TEST_F(ScrollTest, PagesComeToRestWhereTheFingerWasHeading) {
    scroll->setContentSize({3 * 375, 600});
    scroll->setPaging(true);
    // A page is 375 wide, so a slow drag turns it from 187.5 on: 100 falls back, 250 goes on. A
    // flick turns it after 60 already, and its direction decides.
    struct {
        const char* what;
        int from;
        double by;
        bool quick;
        int to;
    } cases[] = {
        {"a little", 0, -100, false, 0},
        {"more than half", 0, -250, false, 1},
        {"a short flick", 0, -60, true, 1},
        {"a flick back", 2, 60, true, 1},
        {"no further than the last", 2, -300, true, 2},
    };
    for (const auto& each : cases) {
        // Each case starts on a whole page, wherever the one before came to rest.
        scroll->setOffset({each.from * 375.0, 0});
        const QPointF start(187, 300);
        (each.quick ? hands::flick(start, start + QPointF(each.by, 0))
                    : hands::drag(start, start + QPointF(each.by, 0)));
        Clock::advance(2s);
        EXPECT_EQ(scroll->offset(), QPointF(each.to * 375, 0)) << each.what;
    }

    told.clear();
    // Goes back from page 2, where the last case ended. One turn of the wheel moves a whole page,
    // and as no finger was involved there is no "let go".
    window.turnWheel({100, 100}, {60, 0});
    Clock::advance(1s);
    EXPECT_EQ(scroll->offset().x(), 375);
    EXPECT_EQ(hands::joined(told), "rest");
}

TEST_F(ScrollTest, PagesAndTheListsInThemShareTheDrags) {
    scroll->setContentSize({2 * 375, 600});
    scroll->setPaging(true);
    auto* list = scroll->add<ScrollView>(QRectF(0, 0, 375, 600));
    list->setContentSize({375, 3000});
    // Mostly downwards or upwards the list takes the drag, mostly sideways the pages do. The small
    // share in the other direction is dropped, so each keeps its offset.
    hands::drag({200, 400}, {190, 300});
    EXPECT_NEAR(list->offset().y(), 100, 12);
    EXPECT_EQ(scroll->offset(), QPointF(0, 0));
    hands::flick({300, 400}, {100, 390});
    Clock::advance(2s);
    EXPECT_NEAR(list->offset().y(), 100, 12);
    EXPECT_EQ(scroll->offset(), QPointF(375, 0));
}

TEST_F(ScrollTest, EndlessPagesMayMoveTheContentBackWhileTheyAreDragged) {
    scroll->setContentSize({3 * 375, 600});
    scroll->setPaging(true);
    scroll->setOffset({375, 0});
    int turned = 0;
    scroll->onScroll = [&] {
        // The offset is set from inside its own callback. If that calls back again, x is 375 by
        // then and this line ends it.
        if (scroll->offset().x() < 2 * 375) return;
        ++turned;
        // Back by exactly one page: 750, the last offset there is, becomes 375, and the next flick
        // again has a page ahead of it.
        scroll->setOffset({scroll->offset().x() - 375, 0});
    };
    for (int page = 1; page <= 5; ++page) {
        hands::flick({300, 300}, {100, 300});
        Clock::advance(2s);
        EXPECT_EQ(turned, page);
        EXPECT_EQ(scroll->offset().x(), 375);
    }
}

TEST_F(ScrollTest, AnOffsetSetWithAnimationArrivesOnceAlsoWhenAFingerComesBetween) {
    scroll->setOffset({0, 1000}, true);
    Clock::advance(1s);
    EXPECT_EQ(y(), 1000);
    EXPECT_EQ(hands::joined(told), "arrived");

    told.clear();
    scroll->setOffset({0, 0}, true);
    Clock::advance(150ms);
    // The finger comes 150 ms into the way to 0. The animation counts as arrived where it was
    // stopped, so whoever waits for the callback isn't left waiting.
    hands::drag({100, 300}, {100, 280});
    Clock::advance(2s);
    EXPECT_EQ(hands::joined(told), "arrived, let go");
    EXPECT_GT(y(), 300);
}

TEST_F(ScrollTest, StaysWithinItsContentWhenThatShrinks) {
    scroll->setOffset({0, 5000});
    scroll->setContentSize({375, 1000});
    // The last offset at which 600 points are still filled: 1000 - 600.
    EXPECT_EQ(y(), 400);

    scroll->scrollTo({0, 100, 10, 10}, false);
    EXPECT_EQ(y(), 100);
    scroll->scrollTo({0, 150, 10, 10}, false); // is seen already
    // Points 100 to 700 are in view, and the rectangle lies within them.
    EXPECT_EQ(y(), 100);
}

TEST_F(ScrollTest, WhatRollsHeedsContentThatShrinksOrGrowsMeanwhile) {
    hands::flick({100, 500}, {100, 100});
    Clock::advance(100ms);
    scroll->setContentSize({375, 700});
    Clock::advance(5s);
    // The roll was heading far beyond the new end, which is now 700 - 600.
    EXPECT_EQ(y(), 100);

    scroll->setOffset({0, 0});
    scroll->setContentSize({375, 1500});
    hands::flick({100, 500}, {100, 300});
    // Grows after the roll has begun. The old end was 900, so passing 1000 shows that the roll
    // isn't bound to the size it started with.
    scroll->setContentSize({375, 6000});
    Clock::advance(5s);
    EXPECT_GT(y(), 1000);
}

TEST_F(ScrollTest, ADragEndsWhenThereIsNothingLeftToScroll) {
    hands::drag({100, 500}, {100, 300}, false);
    // The content is now lower than the view while the finger is still down. The drag has to end,
    // and the offset must be 0 without waiting for the finger.
    scroll->setContentSize({375, 100});
    window.touchEnded({100, 300});
    Clock::advance(2s);
    EXPECT_FALSE(scroll->isMoving());
    EXPECT_EQ(y(), 0);
}

TEST_F(ScrollTest, TurnedAQuarterItFollowsTheFingerAlongItself) {
    scroll->setRotation(90);
    // The finger moves to the right, which is upwards for the turned view, so its own offset grows
    // by those 200 points.
    hands::drag({100, 300}, {300, 300});
    EXPECT_NEAR(y(), 200, 12);
}

TEST_F(ScrollTest, ZoomsBetweenTwoScalesAroundTheFingers) {
    scroll->setContentSize({375, 600});
    auto* picture = scroll->add<View>(QRectF(0, 0, 375, 600));
    scroll->setZoomRange(1, 4, picture);
    window.pinch({187.5, 300}, 2);
    EXPECT_EQ(scroll->zoomScale(), 2);
    EXPECT_EQ(scroll->contentSize(), QSizeF(750, 1200));
    // The point between the fingers stays where it was while all around it grows.
    EXPECT_EQ(picture->convertTo(nullptr, QPointF(187.5, 300)), QPointF(187.5, 300));
    window.pinch({0, 0}, 100);
    EXPECT_EQ(scroll->zoomScale(), 4);
    scroll->zoomToRect({100, 200, 125, 100}, false);
    // The rectangle would fit 375 / 125 = 3 times across and 600 / 100 = 6 times down. The smaller
    // scale shows all of it, with its middle in the middle of the view.
    EXPECT_EQ(scroll->zoomScale(), 3);
    EXPECT_EQ(picture->convertTo(scroll, QPointF(162.5, 250)), scroll->bounds().center());
    window.pinch({0, 0}, 0.001);
    EXPECT_EQ(picture->frame(), QRectF(0, 0, 375, 600));
    EXPECT_EQ(scroll->offset(), QPointF(0, 0));
}

/// Whether all of the picture's middle has moved by the same way.
bool hasMovedAsOne(const QImage& before, const QImage& now) {
    // Rows from one to three quarters are compared, with shifts of up to a quarter either way, so
    // y + by stays inside the picture. Both pictures must be equally wide and have 32 bits per
    // pixel.
    const int quarter = now.height() / 4;
    const auto isSame = [&](int from, int to) { // but for what blending rounds
        const auto* old = reinterpret_cast<const QRgb*>(before.constScanLine(from));
        const auto* line = reinterpret_cast<const QRgb*>(now.constScanLine(to));
        return std::equal(line, line + now.width(), old, [](QRgb a, QRgb b) {
            return std::abs(qRed(a) - qRed(b)) + std::abs(qBlue(a) - qBlue(b)) < 8;
        });
    };
    // Tries each shift until one fits all the rows. A shift of 0 fits too, so a picture at rest
    // passes, and the caller has to check that something moved.
    for (int by = -quarter; by <= quarter; ++by) {
        int y = quarter;
        while (y < 3 * quarter && isSame(y + by, y)) ++y;
        if (y == 3 * quarter) return true;
    }
    return false;
}

TEST_F(ScrollTest, WhatItHoldsMovesAsOnePictureAtEveryScale) {
    // The indicators move at another pace than the content and would spoil the comparison.
    scroll->setShowsIndicators(false);
    const Image photo = Image::solid(Qt::green, {12, 12});
    for (int i = 0; i < 120; ++i) {
        // Every other row starts at a fraction of a point, such as 23.7 or 71.1. Parts rounded to
        // pixels one by one would then shift against each other while scrolling.
        const double top = (i % 2 ? 23.7 : 23) * i; // whole and broken points
        scroll->add<Label>(QRectF(10, top, 150, 20), QString::number(i), systemFont(12));
        scroll->add<View>(QRectF(160, top, 50, 0.5))->setBackgroundColor(Qt::gray);
        scroll->add<View>(QRectF(220, top + 3, 12, 12))->setBackgroundColor(Qt::blue);
        scroll->add<ImageView>(QRectF(240, top + 3, 12, 12), photo);
        auto* dot = scroll->add<View>(QRectF(260, top + 3, 12, 12));
        dot->setBackgroundColor(Qt::red);
        dot->setCornerRadius(6);
    }
    const auto shot = [this] {
        window.renderNow();
        return window.quickWindow()->grabWindow();
    };
    window.show({320, 568});
    for (const QSize& size : {QSize(320, 568), QSize(480, 852), QSize(411, 777)}) {
        window.quickWindow()->resize(size);
        // The scales are 1, 1.5 and about 1.28 pixels per point. The resized window takes them
        // over with a delay, and shots made before that would mix two scales.
        waitFor([&] { return window.pixelsPerPoint() == size.width() / 320.0; });
        scroll->setOffset({0, 100});
        hands::flick({100, 500}, {100, 450});
        QImage before = shot();
        int moved = 0;
        for (int frame = 0; frame < 60; ++frame) {
            Clock::advance(16ms);
            const QImage now = shot();
            EXPECT_TRUE(hasMovedAsOne(before, now)) << size.width() << ", frame " << frame;
            // Counts the frames that differ from the one before, because the comparison alone
            // would also pass if nothing scrolled.
            moved += now != before;
            before = now;
        }
        EXPECT_GT(moved, 30);
    }
}

TEST_F(ScrollTest, PickerWheelsRestOnARowAndKeepItOverAReload) {
    auto* shown = window.rootView()->add<PickerView>(QRectF(0, 451, 375, 216));
    std::vector<int> counts{30, 12};
    QStringList picks;
    shown->wheels = [] { return 2; };
    shown->rows = [&](int wheel) { return counts[size_t(wheel)]; };
    shown->title = [](int wheel, int row) { return QString("%1.%2").arg(wheel).arg(row); };
    shown->onPick = [&](int wheel, int row) { picks << QString("%1.%2").arg(wheel).arg(row); };
    shown->reload();
    window.renderNow();
    EXPECT_EQ(shown->picked(0), 0);

    hands::drag({90, 600}, {90, 500});
    Clock::advance(2s);
    const int row = shown->picked(0);
    // The finger doesn't stop on a row, so the wheel settles on a near one and reports it once.
    EXPECT_TRUE(row == 2 || row == 3) << row;
    EXPECT_EQ(hands::joined(picks), "0." + std::to_string(row));

    picks.clear();
    // Rows set by the program aren't reported, and the second call replaces the first while the
    // wheel is still turning. The list below therefore starts with the wheel's step from row 2 to
    // 3.
    shown->pick(1, 9, true);
    Clock::advance(100ms);
    shown->pick(1, 2, true);
    Clock::advance(1s);
    window.turnWheel({280, 560}, {0, -60});
    Clock::advance(1s);
    window.touchBegan({280, 620});
    Clock::advance(16ms);
    window.touchMoved({280, 620 - 72});
    // Held still for a second, so the wheel doesn't roll on when let go. From row 3 the 72 points
    // lead to row 5, which is reported although nothing is left to settle.
    Clock::advance(1s);
    window.touchEnded({280, 620 - 72}); // exactly on a row
    Clock::advance(1s);
    EXPECT_EQ(hands::joined(picks), "1.3, 1.5");

    shown->pick(1, 11);
    counts = {30, 4};
    shown->reload();
    EXPECT_EQ(shown->picked(0), row);
    // Row 11 no longer exists, so the last of the four is picked. The other wheel keeps its row.
    EXPECT_EQ(shown->picked(1), 3);
    counts = {30, 0};
    shown->reload(1);
    // A wheel without rows has no picked row, which callers must check before using it as an
    // index.
    EXPECT_EQ(shown->picked(1), -1);
    // The view's functions refer to local variables of this test, so it must not stay in the
    // shared window.
    shown->removeFromSuperview();
}

} // namespace
} // namespace ui
