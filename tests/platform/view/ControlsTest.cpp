/*
 * Tests sliders, segments and buttons with touches sent through the window. The page beneath has a
 * tap and a pan gesture of its own that write "page", so this word among the events shows that a
 * control let a touch go by. events() joins and empties the list, so each check sees what came
 * since the last.
 */
#include "platform/view/controls/Controls.h"

#include <gtest/gtest.h>

#include "platform/view/base/Gesture.h"
#include "support/Hands.h"

namespace ui {
namespace {

using platform::Clock;

/// On a page that would like to have every tap and drag itself.
struct ControlsTest : testing::Test {
    ControlsTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        page->addGesture<TapGesture>([this] { told << "page"; });
        page->addGesture<PanGesture>([this](PanGesture& pan) {
            if (pan.state() == Gesture::State::Began) told << "page";
        });
    }
    ~ControlsTest() override { page->removeFromSuperview(); }
    std::string events() { return hands::joined(std::exchange(told, {})); }

    Window& window = Window::shared();
    View* page = window.rootView()->add<View>(QRectF(0, 0, 375, 667));
    QStringList told;
};

TEST_F(ControlsTest, ASliderFollowsTheFingerAndIsReleasedOnceHoweverThatEnds) {
    // With a thumb of 20 on a width of 220, its centre runs from 10 to 210, and a point is worth
    // 0.5. The touch at 15 keeps its distance of 5 from the centre: moved to 115 it gives (110 -
    // 10) / 2 = 50.
    auto* slider = page->add<Slider>(QRectF(0, 100, 220, 30));
    slider->setThumb(Image::solid(Qt::white, {20, 20}));
    slider->setEnd(100);
    slider->onChange = [this](double value) { told << QString::number(value); };
    slider->onRelease = [this](double value) { told << QString("released at %1").arg(value); };

    window.touchBegan({15, 115}); // on the thumb, which doesn't jump
    window.touchMoved({115, 115});
    window.touchMoved({370, 400});
    window.touchEnded({370, 400});
    EXPECT_EQ(events(), "50, 100, released at 100");
    // Here the centre jumps to the finger: (195 - 10) / 2 = 92.5.
    hands::tap({195, 115}); // beside the thumb
    EXPECT_EQ(events(), "92.5, released at 92.5");

    window.touchBegan({50, 115});
    // Disabling ends the touch with its one release, and the lifted finger adds none.
    slider->setEnabled(false);
    window.touchEnded({50, 115});
    EXPECT_EQ(events(), "20, released at 20");
    hands::drag({50, 115}, {150, 115});
    EXPECT_EQ(events(), "page");
}

TEST_F(ControlsTest, SegmentsReportWhatTheStudentChanges) {
    auto* segments =
        page->add<SegmentedControl>(QRectF(0, 100, 300, 30), QStringList{"a", "b", "c"});
    segments->onChange = [this](int index) { told << QString::number(index); };

    segments->setSelected(1);
    // Setting 1 in code and tapping what is already selected report nothing, so 2 and 0 remain.
    for (const double x : {150, 250, 250, 50}) hands::tap({x, 115});
    EXPECT_EQ(events(), "2, 0");
}

TEST_F(ControlsTest, ASegmentKeepsALongNameToItself) {
    // Thirty characters don't fit into 100 points. The empty second name keeps its half free to
    // show what spills over.
    SegmentedControl segments({0, 0, 200, 30}, {QString(30, u'长'), ""});
    const auto picture = segments.snapshot(1);
    const auto isBlank = [&](const QRect& part) {
        QImage blank(part.size(), picture.format());
        blank.fill(Qt::transparent);
        return picture.copy(part) == blank;
    };
    segments.setSelected(-1);
    EXPECT_FALSE(isBlank({40, 5, 20, 20}));
    EXPECT_TRUE(isBlank({102, 5, 90, 20}));
}

TEST_F(ControlsTest, AButtonTakesFromItsNormalLookWhatAStateLacks) {
    auto* button = page->add<Button>(QRectF(0, 0, 100, 40), "获取");
    button->setBackgroundImage(Image::solid(Qt::blue));
    button->setBackgroundImage(Image::solid(Qt::red), Button::Highlighted);
    button->setTitle("等待", Button::Disabled);
    // The highlighted state lacks a title and the disabled one a background, so each look mixes
    // its own part with a normal one.
    const auto look = [&] {
        return std::pair(button->title(), window.picture(1).pixelColor(2, 2));
    };

    window.touchBegan({50, 20});
    EXPECT_EQ(look(), std::pair(QString("获取"), QColor(Qt::red)));
    button->setEnabled(false);
    window.touchEnded({50, 20});
    EXPECT_EQ(look(), std::pair(QString("等待"), QColor(Qt::blue)));
}

} // namespace
} // namespace ui
