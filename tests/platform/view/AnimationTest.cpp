/*
 * Tests that an animated change gives a view its new value at once while the picture follows with
 * the clock. The fixture holds the clock and puts a red square on a page. The tests compare the
 * value that the view reports with the place where red is found in the rendered window.
 */
#include "platform/view/base/Animation.h"

#include <gtest/gtest.h>

#include "platform/view/base/Window.h"
#include "platform/view/pictures/ImageView.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

struct AnimationTest : testing::Test {
    AnimationTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        view->setBackgroundColor(Qt::red);
        life = page->life();
    }
    // One test removes the page itself; its life has expired then, and the pointer must not be
    // used again.
    ~AnimationTest() override {
        if (!life.expired()) page->removeFromSuperview();
    }

    /// How far to the right the view is seen.
    int seenX() {
        const QImage picture = window.picture(1);
        // Row 10 runs through the middle of the square, which is 20 high. Without red in it the
        // result is 375.
        int x = 0;
        while (x < 375 && picture.pixelColor(x, 10) != QColor(Qt::red)) ++x;
        return x;
    }

    Window& window = Window::shared();
    View* page = window.rootView()->add<View>(window.rootView()->bounds());
    View* view = page->add<View>(QRectF(0, 0, 20, 20));
    platform::Life life;
    platform::Living owner;
};

TEST_F(AnimationTest, TheValueIsThereAtOnceAndThePictureFollows) {
    int done = 0;
    animate(
        &owner, 1, [this] { view->setX(200); }, [&] { ++done; },
        {.delay = 1, .curve = Curve::Linear});
    EXPECT_EQ(view->x(), 200);
    EXPECT_EQ(seenX(), 0);
    // 1.5 s less the delay of 1 s is half of the duration, thus 100 of 200.
    Clock::advance(1500ms);
    EXPECT_EQ(seenX(), 100);
    view->setX(200); // a layout pass that sets the same place again
    EXPECT_EQ(seenX(), 100);
    Clock::advance(499ms);
    EXPECT_EQ(done, 0);
    Clock::advance(1ms);
    EXPECT_EQ(done, 1);
    EXPECT_EQ(seenX(), 200);
}

TEST_F(AnimationTest, EasesOutAndFliesAlongACurve) {
    animate(1, [this] { view->setX(200); }, {.curve = Curve::EaseOut});
    Clock::advance(500ms);
    EXPECT_NEAR(seenX(), 137, 2);
    Clock::advance(500ms);

    // From (210, 10) to (10, 210) the straight middle would be (110, 110). Bent towards (10, 10),
    // a quarter, a half and a quarter of the three points give (60, 60).
    animate(1,
            [this] {
                view->setCenter({10, 210});
            },
            {.curve = Curve::Linear, .bend = QPointF(10, 10)});
    Clock::advance(500ms);
    EXPECT_EQ(window.picture(1).pixelColor(60, 60), QColor(Qt::red));
}

TEST_F(AnimationTest, GoesOnFromWhereTheViewIsSeen) {
    int done = 0;
    const auto count = [&] { ++done; };
    animate(&owner, 1, [this] { view->setX(200); }, count, {.delay = 0, .curve = Curve::Linear});
    Clock::advance(500ms);
    animate(&owner, 1, [this] { view->setX(0); }, count, {.delay = 0, .curve = Curve::Linear});
    // The way back starts at 100, where the square is seen, and not at 200, so half of its time
    // leads to 50.
    EXPECT_EQ(seenX(), 100);
    Clock::advance(500ms);
    EXPECT_EQ(seenX(), 50);
    animate(1, [this] { withoutAnimation([this] { view->setX(300); }); });
    EXPECT_EQ(seenX(), 300);
    Clock::advance(5s);
    // The animation that was replaced reports its end too.
    EXPECT_EQ(done, 2);
}

TEST_F(AnimationTest, APictureThatShrinksIsAsFineAsItIsSeen) {
    QImage squares(200, 200, QImage::Format_RGB32);
    for (int y = 0; y < 200; ++y)
        for (int x = 0; x < 200; ++x) squares.setPixelColor(x, y, (x + y) & 4 ? Qt::blue : Qt::red);
    auto* picture = page->add<ImageView>(Image(squares));
    const QImage before = window.picture(1);
    animate(1, [&] { picture->setSize({20, 20}); });
    EXPECT_EQ(window.picture(1), before);
    Clock::advance(1s);
    const QImage after = window.picture(1);
    // Drawing anew must change nothing: no picture made for the larger size may be left over.
    picture->setNeedsDisplay();
    EXPECT_EQ(window.picture(1), after);
}

TEST_F(AnimationTest, EndsOnceWhateverBecomesOfTheView) {
    int done = 0;
    animate(
        &owner, 1, [this] { view->setAlpha(0); }, [&] { ++done; });
    page->removeFromSuperview();
    Clock::advance(999ms);
    EXPECT_EQ(done, 0);
    Clock::advance(10s);
    EXPECT_EQ(done, 1);

    animate(
        &owner, 0, [] {}, [&] { ++done; });
    EXPECT_EQ(done, 1) << "never inside the call";
    Clock::advance(0ms);
    EXPECT_EQ(done, 2);
}

} // namespace
} // namespace ui
