#include <gtest/gtest.h>

#include "platform/view/Gesture.h"
#include "platform/view/Window.h"

namespace ui {
namespace {

/// An empty window of a phone.
struct ViewTest : testing::Test {
    ViewTest() { window.show({375, 667}); }

    void tap(const QPointF& at) {
        window.touchBegan(at);
        window.touchEnded(at);
    }

    Window& window = Window::shared();
    View* page = window.rootView()->add<View>(QRectF(0, 0, 375, 667));
};

TEST_F(ViewTest, EdgesStretchWithTheParent) {
    View parent({0, 0, 100, 100});
    auto* bottomRight = parent.add<View>(QRectF(80, 80, 10, 10));
    auto* wide = parent.add<View>(QRectF(10, 10, 80, 20));
    auto* centred = parent.add<View>(QRectF(40, 40, 20, 20));
    bottomRight->setStretch(FlexibleLeft | FlexibleTop);
    wide->setStretch(FlexibleWidth);
    centred->setStretch(FlexibleLeft | FlexibleRight | FlexibleTop | FlexibleBottom);

    parent.setSize({200, 160});

    EXPECT_EQ(bottomRight->frame(), QRectF(180, 140, 10, 10));
    EXPECT_EQ(wide->frame(), QRectF(10, 10, 180, 20));
    EXPECT_EQ(centred->frame(), QRectF(90, 70, 20, 20));
}

TEST_F(ViewTest, TurnedViewsKeepTheirOuterBoxAndConvertPoints) {
    auto* view = page->add<View>(QRectF(100, 100, 200, 50));
    view->setRotation(90);
    EXPECT_EQ(view->frame(), QRectF(175, 25, 50, 200));
    EXPECT_EQ(view->bounds().size(), QSizeF(200, 50));
    EXPECT_EQ(view->convertTo(nullptr, QPointF(0, 0)), QPointF(225, 25));
    EXPECT_EQ(page->convertTo(view, QPointF(225, 25)), QPointF(0, 0));

    view->setFrame(0, 0, 375, 667); // a landscape picture over the whole window
    EXPECT_EQ(view->bounds().size(), QSizeF(667, 375));
}

TEST_F(ViewTest, StaysInPlaceWhenItsLookChangesAfterAMove) {
    auto* view = page->add<View>(QRectF(100, 100, 40, 40));
    view->setBackgroundColor(Qt::red);
    window.picture(1);
    view->setFrame(200, 300, 40, 40);
    window.picture(1);
    view->setBackgroundColor(Qt::blue);
    EXPECT_EQ(window.picture(1).pixelColor(220, 320), QColor(Qt::blue));
}

} // namespace
} // namespace ui
