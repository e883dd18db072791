/*
 * Puts views into the shared window and checks where they lie, which pixels they leave and which
 * of them hears a touch. The fixture gives each test a new white page over the whole window; a
 * test changes views on it, then asks for a picture, which includes the changes made so far.
 * Touches go in through helpers or straight into the window, and callbacks note what they hear for
 * a comparison afterwards. The tests move the clock themselves, since quick clicks and the end of
 * removed views depend on it.
 */
#include <gtest/gtest.h>

#include <QPainter>

#include "platform/core/Device.h"
#include "platform/view/base/Gesture.h"
#include "platform/view/controls/Button.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/text/Label.h"
#include "support/Finger.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

const QColor white = Qt::white;
const QColor red = Qt::red;
const QColor blue = Qt::blue;

// Window and clock outlive a test, so the constructor sets both anew, and the destructor takes the
// page out with whatever the test has left on it.
struct ViewTest : testing::Test {
    ViewTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        page->setBackgroundColor(white);
    }

    ~ViewTest() override { page->removeFromSuperview(); }

    // Draws at one pixel per point, so points serve as pixels. Pending layout is done before the
    // picture is taken.
    QColor seenAt(double x, double y) { return window.picture(1).pixelColor(int(x), int(y)); }

    View* box(const QRectF& frame, const QColor& color, View* in = nullptr) {
        auto* view = (in ? in : page)->add<View>(frame);
        view->setBackgroundColor(color);
        return view;
    }

    // Must be declared before page, whose initializer uses it: members are set up in the order of
    // their declaration.
    Window& window = Window::shared();
    View* page = window.rootView()->add<View>(window.rootView()->bounds());
};

// Geometry and layout

TEST_F(ViewTest, EdgesStretchWithTheParent) {
    View parent({0, 0, 100, 100});
    auto* bottomRight = parent.add<View>(QRectF(80, 80, 10, 10));
    auto* wide = parent.add<View>(QRectF(10, 10, 80, 20));
    auto* centred = parent.add<View>(QRectF(40, 40, 20, 20));
    bottomRight->setStretch(FlexibleLeft | FlexibleTop);
    wide->setStretch(FlexibleWidth);
    centred->setStretch(FlexibleLeft | FlexibleRight | FlexibleTop | FlexibleBottom);

    // The parent grows by 100 and 60. A free left edge or a free width takes all of the 100, 80 +
    // 100 = 180; free edges on both sides share it, 40 + 50 = 90 and 40 + 30 = 70.
    parent.setSize({200, 160});

    EXPECT_EQ(bottomRight->frame(), QRectF(180, 140, 10, 10));
    EXPECT_EQ(wide->frame(), QRectF(10, 10, 180, 20));
    EXPECT_EQ(centred->frame(), QRectF(90, 70, 20, 20));
}

TEST_F(ViewTest, TurnedViewsKeepTheirOuterBoxAndConvertPoints) {
    auto* view = page->add<View>(QRectF(100, 100, 200, 50));
    view->setRotation(90);
    // The view turns about its centre, (200, 125), so its outer box is 50 wide and 200 high. Its
    // own corner (0, 0) lands at the top right of that box.
    EXPECT_EQ(view->frame(), QRectF(175, 25, 50, 200));
    EXPECT_EQ(view->bounds().size(), QSizeF(200, 50));
    EXPECT_EQ(view->convertTo(nullptr, QPointF(0, 0)), QPointF(225, 25));
    EXPECT_EQ(page->convertTo(view, QPointF(225, 25)), QPointF(0, 0));

    view->setRotation(30);
    // At 30 degrees the outer box is larger than the view, so taking that size over while moving
    // would make the view grow.
    view->setX(0);
    EXPECT_EQ(view->bounds().size(), QSizeF(200, 50)) << "moving leaves its size alone";

    view->setRotation(90);
    view->setFrame(0, 0, 375, 667); // a landscape picture over the whole window
    EXPECT_EQ(view->bounds().size(), QSizeF(667, 375));
}

TEST_F(ViewTest, LaysOutBeforeTheNextFrameAndComesToAnEnd) {
    // The layout changes its own children, which must not ask for another layout, or the passes
    // would never end.
    struct Rebuilding : View {
        int passes = 0;
        void layoutSubviews() override {
            ++passes;
            removeAllSubviews();
            add<View>(bounds())->setBackgroundColor(red);
        }
    };
    auto* view = page->add<Rebuilding>();
    view->setHidden(true);
    view->setFrame(10, 10, 50, 50);
    window.renderNow();
    EXPECT_EQ(view->passes, 0) << "nobody sees it yet";

    view->setHidden(false);
    EXPECT_EQ(seenAt(30, 30), red);
    Clock::advance(1s);
    window.renderNow();
    EXPECT_EQ(view->passes, 1);
    view->setSize({80, 50});
    // 85 lies beyond the old right edge at 60 and within the new one at 90, so it turns red only
    // after a second pass.
    EXPECT_EQ(seenAt(85, 30), red);
}

TEST_F(ViewTest, ChangesItsParentWithoutBeingRebuilt) {
    auto* left = box({0, 0, 100, 100}, white);
    auto* right = box({200, 0, 100, 100}, white);
    auto* view = box({10, 10, 50, 50}, blue, left);
    const auto life = view->life();
    right->addSubview(view);
    EXPECT_EQ(seenAt(30, 30), white);
    EXPECT_EQ(seenAt(230, 30), blue);
    EXPECT_TRUE(left->subviews().empty());

    // What is given back here owns the view: while kept exists, neither passing time nor the
    // removal of its old parent ends its life.
    const auto kept = view->removeFromSuperview();
    Clock::advance(1s);
    EXPECT_FALSE(life.expired());
    right->removeFromSuperview();
    EXPECT_FALSE(life.expired());
}

// What is seen

TEST_F(ViewTest, ShowsItsLook) {
    const auto back = [&](View* view) { view->setBackgroundColor(red); };
    struct Case {
        const char* name;
        std::function<void(View*)> change;
        QColor corner, edge, middle; // of 40 x 40 points
    };
    const QColor none = white;
    // The three points are the corner, one pixel inside the left edge at half height, and the
    // centre. Radius 20 makes a circle, which misses the corner but reaches the edge. A border of
    // 0.5 still fills the whole pixel at 100 and leaves 101 free. Zoom 0.5 keeps the centre, so
    // the view spans 110 to 130.
    const Case cases[] = {
        {"plain", back, red, red, red},
        {"round", [&](View* view) { back(view), view->setCornerRadius(20); }, none, red, red},
        {"border", [&](View* view) { back(view), view->setBorder(3, blue); }, blue, blue, red},
        {"thin border", [](View* view) { view->setBorder(0.5, blue); }, blue, none, none},
        {"hidden", [&](View* view) { back(view), view->setHidden(true); }, none, none, none},
        {"faint", [&](View* view) { back(view), view->setAlpha(0); }, none, none, none},
        {"pattern",
         [](View* view) {
             view->setBackgroundPattern(Image::solid(blue, {7, 7}));
         },
         blue, blue, blue},
        {"smaller", [&](View* view) { back(view), view->setZoom(0.5); }, none, none, red},
    };
    for (const auto& [name, change, corner, edge, middle] : cases) {
        auto* view = page->add<View>(QRectF(100, 100, 40, 40));
        window.renderNow(); // a look may also change while it is seen
        change(view);
        const QImage shown = window.picture(1);
        // The page covers the window from its origin, so the same points hold in both pictures.
        const QImage taken = page->snapshot(1);
        for (const auto& [at, expected] :
             {std::pair(QPoint(100, 100), corner), std::pair(QPoint(101, 120), edge),
              std::pair(QPoint(120, 120), middle)}) {
            EXPECT_EQ(shown.pixelColor(at), expected) << name << " at " << at.x() << " " << at.y();
            EXPECT_EQ(taken.pixelColor(at), expected) << name << " in a snapshot";
        }
        view->removeFromSuperview();
    }
}

TEST_F(ViewTest, ClipsAndDrawsInOrder) {
    auto* frame = box({100, 100, 40, 40}, white);
    // This child reaches to 200 while its parent ends at 140, so a look at 160 tells whether
    // clipping is on.
    auto* wide = box({0, 0, 100, 10}, red, frame);
    EXPECT_EQ(seenAt(160, 105), red);
    frame->setClips(true);
    EXPECT_EQ(seenAt(160, 105), white);

    box({0, 0, 20, 20}, blue, frame);
    EXPECT_EQ(seenAt(105, 105), blue);
    frame->bringSubviewToFront(wide);
    EXPECT_EQ(seenAt(105, 105), red);
    frame->sendSubviewToBack(wide);
    EXPECT_EQ(seenAt(105, 105), blue);
}

TEST_F(ViewTest, ClipsToRoundCornersWhateverMovesIntoThem) {
    auto* card = page->add<View>(QRectF(100, 100, 100, 100));
    card->setCornerRadius(20);
    card->setClips(true);
    // The colorless holder is what moves, while the red view in it keeps its frame. The round clip
    // must reach it all the same.
    auto* holder = card->add<View>(QRectF(40, 40, 30, 30));
    auto* inner = box({0, 0, 30, 30}, red, holder);
    EXPECT_EQ(seenAt(141, 141), red);

    holder->setOrigin({0, 0});
    // This point is inside the card's square but outside its rounded corner; (128, 128) below is
    // well within both.
    EXPECT_EQ(seenAt(101, 101), white);
    EXPECT_EQ(page->snapshot(1).pixelColor(101, 101), white);
    inner->setBackgroundColor(blue);
    EXPECT_EQ(seenAt(128, 128), blue);
    card->setClips(false);
    EXPECT_EQ(seenAt(101, 101), blue);
}

TEST_F(ViewTest, StaysInPlaceWhenItsLookChangesAfterAMove) {
    auto* view = box({100, 100, 40, 40}, red);
    // Taking a picture here and after the move puts move and color into different frames, so the
    // color change must not bring back an old place.
    window.picture(1);
    view->setFrame(200, 300, 40, 40);
    window.picture(1);
    view->setBackgroundColor(blue);
    EXPECT_EQ(seenAt(220, 320), blue);

    auto* other = page->add<View>(QRectF(0, 0, 375, 667));
    other->addSubview(view); // and in the same frame the window gets another size
    EXPECT_EQ(window.picture(2).pixelColor(440, 640), blue);
}

TEST_F(ViewTest, DrawsPixelByPixelAtEveryScale) {
    /// Lines that are one pixel thick would blur or vanish if they were scaled or moved.
    struct Lines : View {
        using View::View;
        bool draws() const override { return true; }
        void draw(QPainter& painter) override {
            // m11() is the number of pixels per point, so its inverse is one pixel in points.
            // Every other row is painted, a pattern that blurs to gray when it is scaled or
            // shifted by a fraction.
            const double pixel = 1 / painter.worldTransform().m11();
            painter.setRenderHint(QPainter::Antialiasing, false);
            for (int i = 0; i < 40; i += 2) {
                painter.fillRect(QRectF(0, i * pixel, 20, pixel), Qt::black);
            }
        }
    };
    page->add<Lines>(QRectF(30.3, 40.5, 20, 60));
    for (const double scale : {1.0, 1.5, 2.0, 2.6}) {
        const QImage picture = window.picture(scale);
        const int x = int(40 * scale);
        const int first = int(45 * scale);
        // Each row must be pure black or white and add up to 255 with the next, which makes them
        // alternate.
        for (int y = first; y < first + 10; ++y) {
            const int here = picture.pixelColor(x, y).red();
            EXPECT_TRUE(here == 0 || here == 255) << scale << " line " << y;
            EXPECT_EQ(here + picture.pixelColor(x, y + 1).red(), 255) << scale << " line " << y;
        }
    }
}

TEST_F(ViewTest, AHairlineIsOnePixelThickWhereverItsParentMoves) {
    page->setBackgroundColor(Qt::white);
    auto* row = page->add<View>();
    row->add<View>(QRectF(0, 43.5, 100, 0.5))->setBackgroundColor(Qt::black);
    for (const double scale : {1.0, 1.37, 2.0}) {
        for (const double top : {0.0, 0.3, 0.5}) {
            row->setFrame({0, top, 100, 44});
            const QImage picture = window.picture(scale);
            std::vector<int> inked;
            for (int y = 0; y < 100; ++y) {
                if (const int red = picture.pixelColor(20, y).red(); red < 255)
                    inked.push_back(red / 8); // blending rounds
            }
            // One entry means one inked row, and 0 means its red is below 8: the line is neither
            // split over two rows nor faded nor lost.
            EXPECT_EQ(inked, std::vector{0}) << scale << " at " << top;
        }
    }
}

TEST_F(ViewTest, ARoundBackgroundHasNoSeams) {
    auto* pill = page->add<View>(QRectF(125.5, 114, 124, 24));
    // The color is translucent, so parts that overlapped would show as darker stripes.
    pill->setBackgroundColor(QColor(0, 0, 0, 100));
    pill->setCornerRadius(12);
    // The scale puts the left edge between pixels, 125.5 × 1.096 = 137.548. The middle of the pill
    // is at 114 + 12 = 126 points.
    const QImage picture = window.picture(1.096);
    const int middle = int(126 * 1.096);
    for (int x = 145; x < 270; ++x)
        EXPECT_EQ(picture.pixelColor(x, middle), picture.pixelColor(200, middle)) << x;
}

TEST_F(ViewTest, DrawsFinerWhatIsZoomed) {
    struct Drawing : View {
        using View::View;
        std::vector<double> scales;
        bool draws() const override { return true; }
        void draw(QPainter& painter) override { scales.push_back(painter.worldTransform().m11()); }
    };
    auto* zoomed = page->add<View>(QRectF(0, 0, 100, 100));
    auto* drawing = zoomed->add<Drawing>(QRectF(0, 0, 100, 100));
    for (const double zoom : {1.0, 1.5, 1.9, 3.0, 0.3}) { // not for every step of a pinch
        zoomed->setZoom(zoom);
        window.renderNow();
    }
    // The scales are powers of two, rounded up: 1.5 is drawn at 2, 1.9 reuses that, 3 takes 4 and
    // 0.3 takes 0.5. Five zooms cost four drawings.
    EXPECT_EQ(drawing->scales, (std::vector{1.0, 2.0, 4.0, 0.5}));
}

// Touch

TEST_F(ViewTest, TouchesReachTheTopMostViewThatTakesThem) {
    QStringList told;
    const auto button = [&](const QString& name, const QRectF& frame) {
        auto* button = page->add<Button>(frame, name);
        button->onTap = [&told, name] { told << name; };
        return button;
    };
    auto* low = button("low", {100, 100, 100, 40});
    auto* high = button("high", {100, 100, 100, 40});
    // The label lies on top but takes no touches, so taps go on to the buttons below it.
    page->add<Label>(QRectF(100, 100, 100, 40), "over both");

    hands::tap({150, 120});
    high->setTouchable(false);
    // A tap that follows quickly may be withheld from a view that wasn't the target before, so
    // time has to pass first.
    Clock::advance(1s);
    hands::tap({150, 120});
    low->setEnabled(false);
    hands::tap({150, 120});
    EXPECT_EQ(hands::joined(told), "high, low");

    told.clear();
    high->setTouchable(true);
    high->setFrame(300, 300, 20, 20);
    hands::tap({295, 310});
    EXPECT_EQ(hands::joined(told), "");
    Clock::advance(1s);
    // The tap is 5 points left of the button, which the margin now covers. The first drag ends 10
    // below the edge at 320 and still counts; the second ends 80 below and doesn't.
    high->setHitMargin(10);
    hands::tap({295, 310});
    hands::drag({310, 310}, {310, 330}); // a finger is never quite still
    hands::drag({310, 310}, {310, 400}); // but this one changed its mind
    EXPECT_EQ(hands::joined(told), "high, high");
}

TEST_F(ViewTest, TheSecondHalfOfADoubleClickIsNotForWhatTheFirstHasBrought) {
    const QRectF place(100, 100, 100, 40);
    // Points to the button shown last. The callbacks hold this variable and then by reference, so
    // a case can replace the button during its own tap.
    Button* button = nullptr;
    QStringList told;
    std::function<void()> then;
    const auto show = [&](const QString& title, const QRectF& frame) {
        button = page->add<Button>(frame, title);
        button->onTap = [&, title] {
            told << title;
            then();
        };
    };
    const auto put = [&](const QString& title, const QRectF& frame) {
        button->removeFromSuperview();
        show(title, frame);
    };
    // Starts with a single button on an empty page, taps three times, moving by step, and gives
    // back the titles that were told. The second that passes first keeps one case from affecting
    // the next.
    const auto tapThrice = [&](const std::function<void()>& change, Clock::duration pause = 150ms,
                               const QPointF& step = {}) {
        page->removeAllSubviews();
        then = [] {};
        show("+", place);
        then = change;
        told.clear();
        Clock::advance(1s);
        for (int i = 0; i < 3; ++i) {
            hands::tap(QPointF(110, 120) + i * step);
            Clock::advance(pause - 50ms);
        }
        return hands::joined(told);
    };
    const auto cover = [&] { show("pay", {50, 50, 200, 200}); };
    const auto replace = [&] { put("pay", place); };
    // Both later taps are lost, not just the second, since the third follows as closely as the one
    // before.
    EXPECT_EQ(tapThrice(cover), "+");
    EXPECT_EQ(tapThrice(replace), "+");
    EXPECT_EQ(tapThrice(cover, 500ms), "+, pay, pay") << "she has seen it";
    EXPECT_EQ(tapThrice(cover, 150ms, {30, 0}), "+, pay, pay") << "she means another place";
    EXPECT_EQ(tapThrice([&] { put("+", place); }), "+, +, +") << "the same, made anew";
    // The callback keeps the title it was made with, so the list says + although the button shows
    // another sign.
    EXPECT_EQ(tapThrice([&] { button->setTitle("-"); }), "+, +, +");

    const auto ask = [&] { showBusy(page), hideBusy(page), put("+", place); };
    // A busy sign in between, even one that is gone at once, makes the new button count as unseen
    // although it equals the old one: 250 ms are too short then, 500 are enough.
    EXPECT_EQ(tapThrice(ask, 250ms), "+") << "she doesn't know the answer yet";
    EXPECT_EQ(tapThrice(ask, 500ms), "+, +, +");
    // Turning the wheel ends the wait: the replaced button gets the next tap after 150 ms, which
    // it did not get above.
    const auto scroll = [&] { replace(), window.turnWheel({110, 120}, {0, -60}); };
    EXPECT_EQ(tapThrice(scroll), "+, pay, pay") << "she means what she has scrolled to";
}

TEST_F(ViewTest, APanTakesTheTouchFromTheViewsAndATapLeavesItToThem) {
    QStringList told;
    page->addGesture<TapGesture>([&] { told << "page"; });
    page->addGesture<PanGesture>(
        [&](PanGesture& pan) {
            const bool isOver = pan.state() == Gesture::State::Ended;
            if (isOver) told << QString("moved %1").arg(pan.translation().y());
        },
        PanGesture::Direction::Vertical);
    auto* button = page->add<Button>(QRectF(100, 100, 100, 40), "button");
    button->onTap = [&] { told << "button"; };

    // The button keeps the first tap to itself; the second hits no button and goes to the page's
    // gesture.
    hands::tap({150, 120});
    hands::tap({150, 300});
    window.touchBegan({150, 120});
    EXPECT_TRUE(button->isHighlighted());
    window.touchMoved({150, 220});
    EXPECT_FALSE(button->isHighlighted());
    window.touchEnded({150, 220});
    window.touchBegan({150, 120});
    window.touchMoved({250, 125}); // the wrong way for this pan
    // The finger has left the button, which ends at 200, so there is no tap either.
    window.touchEnded({250, 125});
    EXPECT_EQ(hands::joined(told), "button, page, moved 100");
}

TEST_F(ViewTest, APinchIsToldOnceItBegins) {
    QStringList told;
    page->addGesture<PinchGesture>([&](PinchGesture& pinch) {
        if (pinch.state() == Gesture::State::Began) told << QString::number(pinch.scale());
    });
    hands::tap({100, 100});
    window.pinch({100, 100}, 1.5);
    EXPECT_EQ(hands::joined(told), "1.5");
}

TEST_F(ViewTest, FingersOnATouchScreenTapPanAndPinch) {
    using finger::State, finger::touch;
    int taps = 0;
    QPointF way;
    double scale = 0;
    page->addGesture<TapGesture>([&] { ++taps; });
    page->addGesture<PanGesture>([&](PanGesture& pan) { way = pan.translation(); });
    page->addGesture<PinchGesture>([&](PinchGesture& pinch) { scale = pinch.scale(); });

    touch(State::Pressed, {{100, 100}});
    touch(State::Released, {{100, 100}});
    EXPECT_EQ(taps, 1);

    touch(State::Pressed, {{100, 100}});
    touch(State::Updated, {{100, 150}});
    EXPECT_EQ(way, QPointF(0, 50));
    // From here the way follows the middle between the fingers, now (150, 150). It then moves to
    // (165, 160), which adds (15, 10) to (0, 50). Their distance grows from 100 to 150, hence the
    // scale of 1.5.
    touch(State::Updated, {{100, 150}, {200, 150}});
    EXPECT_EQ(way, QPointF(0, 50)) << "nothing jumps when the second finger comes";
    touch(State::Updated, {{90, 160}, {240, 160}});
    EXPECT_EQ(way, QPointF(15, 60));
    EXPECT_EQ(scale, 1.5);
    touch(State::Released, {{90, 160}, {240, 160}});
    EXPECT_EQ(taps, 1);
}

TEST_F(ViewTest, AButtonMayRemoveItselfAndItsPage) {
    auto* card = page->add<View>(QRectF(0, 0, 200, 200));
    auto* button = card->add<Button>(QRectF(0, 0, 100, 100), "close");
    const auto life = button->life();
    int taps = 0;
    page->addGesture<TapGesture>([&] { ++taps; });
    // The callback removes the tree it belongs to and goes on using its button, so a removed view
    // has to outlive the tap. Clearing the callback comes last, as nothing captured is needed
    // after it.
    button->onTap = [card, button] {
        card->removeFromSuperview();
        button->setTitle("still here");
        button->onTap = {};
    };
    hands::tap({50, 50});
    EXPECT_EQ(taps, 0) << "the tap was the button's, though that is gone";
    // Removed views go once the clock moves on, not at the moment of removal.
    Clock::advance(1ms);
    EXPECT_TRUE(life.expired());
}

TEST_F(ViewTest, ATouchIsOverForWhatGoesAwayUnderTheFinger) {
    auto* card = page->add<View>(QRectF(0, 0, 200, 200));
    auto* button = card->add<Button>(card->bounds());
    int told = 0;
    button->onTap = [&] { ++told; };
    // The card is hidden in the first round and detached in the second, each time between press
    // and release. Both must end the touch without a tap and take the highlight away.
    for (const bool removed : {false, true}) {
        window.touchBegan({50, 50});
        removed ? card->detach() : card->setHidden(true);
        window.touchEnded({50, 50});
        EXPECT_EQ(told, 0);
        EXPECT_FALSE(button->isHighlighted());
        page->addSubview(card);
        card->setHidden(false);
    }
}

TEST_F(ViewTest, TheApplicationIsInTheBackgroundWhileItsWindowIsMinimised) {
    QStringList told;
    auto& lifecycle = platform::Lifecycle::shared();
    lifecycle.didBecomeActive.connect(page, [&] { told << "active"; });
    lifecycle.didEnterBackground.connect(page, [&] { told << "background"; });
    window.leadLifecycle();
    window.quickWindow()->showMinimized();
    window.quickWindow()->showNormal();
    // Going from normal to maximised stays in the foreground, so no third "active" is told.
    window.quickWindow()->showMaximized();
    EXPECT_EQ(hands::joined(told), "active, background, active");
    // Later tests use the same window and need it back in its normal state.
    window.quickWindow()->showNormal();
}

TEST_F(ViewTest, AWindowThatWasMinimisedInFullScreenIsUprightAgainAfterwards) {
    auto* real = window.quickWindow();
    const QSize upright = real->size();
    // A quarter turn swaps width and height. The turn back comes while the window is minimised, so
    // it must still take effect when the window is shown again.
    window.turnDialogs(90);
    EXPECT_EQ(real->size(), upright.transposed());
    real->showMinimized();
    window.turnDialogs(0);
    real->showNormal();
    EXPECT_EQ(real->size(), upright);
}

} // namespace
} // namespace ui
