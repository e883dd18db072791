/*
 * Draws pages through a `DocPageView` and judges them by single pixels of a snapshot. The fixture
 * hands one shared page to the view; the tests then change that page, through `stroke()` or
 * directly, and `at()` renders again to show whether the view noticed. The page is 400 by 300 and
 * the view 800 by 300, so a fitted page starts 200 pixels from the view's left edge. Time is held
 * and moves where a test advances it.
 */
#include <gtest/gtest.h>

#include <QPainter>

#include "kit/base/core/SharedBytes.h"
#include "kit/facade-base/DocPageView.h"
#include "platform/view/base/Window.h"
#include "support/Figures.h"
#include "support/Slides.h"

using namespace std::chrono_literals;

namespace {

class PageViewTest : public testing::Test {
protected:
    PageViewTest() {
        platform::Clock::hold(QDateTime::currentDateTime());
        page->pageWidth = 400;
        page->pageHeight = 300;
        view->setDocPage(page);
    }

    // Putting an id that is already on the page replaces the earlier stroke. The returned object
    // is the one on the page, so a caller can change it in place.
    std::shared_ptr<OVAnnoFreePen> stroke(qint64 id, const QList<QPointF>& points) {
        const auto anno = std::make_shared<OVAnnoFreePen>();
        anno->annoID = id;
        anno->points = points;
        anno->lineSize = 10;
        anno->lineColor = Qt::red;
        page->annos.put(anno);
        return anno;
    }

    // Takes view coordinates, not page coordinates, and renders the whole view on each call.
    QRgb at(int x, int y) { return view->snapshot(1).pixel(x, y); }

    static constexpr QRgb redPixel = 0xffff0000, whitePixel = 0xffffffff;
    std::shared_ptr<OVDocPage> page = std::make_shared<OVDocPage>();
    ui::Owned<DocPageView> view{new DocPageView({0, 0, 800, 300})};
};

TEST_F(PageViewTest, AnnotationsLieOnThePageFittedOrStretched) {
    stroke(1, {{0, 100}, {100, 100}});
    EXPECT_EQ(at(250, 100), redPixel);
    EXPECT_EQ(at(150, 100), whitePixel);

    // Full mode doubles x, so the stroke spans 0 to 200 in the view instead of 200 to 300.
    view->setFullMode(true);
    EXPECT_EQ(at(250, 100), whitePixel);
    EXPECT_EQ(at(150, 100), redPixel);
}

TEST_F(PageViewTest, AMovingPointerDoesNotFillThePage) {
    for (const qint64 id : {1, 2, 3}) {
        const auto pointer = std::make_shared<OVAnnoPointEx>();
        pointer->annoID = id;
        page->annos.put(pointer);
        stroke(10 + id, {{0, 100}, {100, 100}});
    }
    EXPECT_EQ(page->annos.size(), 4);
    EXPECT_TRUE(page->annos.find(3));
}

TEST_F(PageViewTest, ACrowdedPageIsWipedStrokeByStroke) {
    constexpr int count = 50'000;
    for (int id = 0; id < count; ++id) stroke(id, {});
    for (int id = 0; id < count; ++id) page->annos.remove(id);
    EXPECT_EQ(page->annos.size(), 0);
}

TEST_F(PageViewTest, AScribbleHoldsNobodyUp) {
    QList<QPointF> points;
    // Scatters the points: i = 1 gives (319, 29), i = 2 gives (238, 58), so the lines cross all
    // over the page.
    for (int i = 0; i < 2000; ++i) points << QPointF(i * 7919 % 400, i * 104'729 % 300);
    stroke(1, points);
    const double before = processorMilliseconds();
    EXPECT_EQ(at(400, 150), redPixel);
    EXPECT_LT(processorMilliseconds() - before, 1000);
}

TEST_F(PageViewTest, KeptPictureFollowsEveryChangeOfThePage) {
    const auto marker = stroke(1, {{0, 100}, {100, 100}});
    marker->isHighlight = true;
    const QRgb pale = at(250, 100);
    // Red at three tenths over white leaves green at 255 * 0.7 = 178.5; blended a second time it
    // would fall to about 125.
    EXPECT_NEAR(qGreen(pale), 178, 2);

    stroke(2, {{0, 200}, {100, 200}});
    EXPECT_EQ(at(250, 200), redPixel);
    EXPECT_EQ(at(250, 100), pale) << "painted twice";

    // There is no second `put()` here, so the view has to notice a change made inside the stroke.
    marker->points << QPointF(200, 100);
    EXPECT_EQ(at(350, 100), pale);

    stroke(2, {{0, 250}, {100, 250}});
    EXPECT_EQ(at(250, 200), whitePixel);
    EXPECT_EQ(at(250, 250), redPixel);

    page->annos.remove(1);
    EXPECT_EQ(at(250, 100), whitePixel);
}

TEST_F(PageViewTest, LinesHaveTheirStylesAndWildOnesAreLeftOut) {
    const auto line = [&](qint64 id, quint8 style, const QLineF& place) {
        const auto anno = std::make_shared<OVAnnoLineEx>();
        anno->annoID = id;
        anno->lineType = style;
        anno->lineSize = 2;
        anno->lineColor = Qt::red;
        anno->startPoint = place.p1();
        anno->endPoint = place.p2();
        page->annos.put(anno);
    };
    line(1, OVAnnoLineEx::Dashed, {0, 50, 100, 50});
    line(2, OVAnnoLineEx::Arrow, {0, 100, 100, 100});
    line(3, OVAnnoLineEx::Dashed, {0, 150, 1e30, 150});
    line(4, OVAnnoLineEx::Dashed, {-30'000, 200, 30'000, 200});

    EXPECT_EQ(at(201, 50), redPixel);
    EXPECT_EQ(at(204, 50), whitePixel);
    EXPECT_EQ(at(204, 100), redPixel);
    EXPECT_EQ(at(294, 94), redPixel);
    EXPECT_EQ(at(294, 105), redPixel);
    EXPECT_EQ(at(201, 150), whitePixel);
    EXPECT_EQ(at(201, 200), redPixel);
    EXPECT_EQ(at(204, 200), whitePixel);
}

TEST_F(PageViewTest, ABlackSlideOnBlackShowsNoEdge) {
    using namespace slides;
    view->setBackgroundColor(Qt::black);
    page->pageData =
        share(pageOf(defineShape(1, {box(0, 0, 100, 100), page::Colour()}) + place({1, 1})));
    // These widths let the fitted page end between pixels: 333 / 400 = 0.8325 makes it 249.75
    // high. A partly covered edge pixel must not let a lighter colour through.
    for (const double width : {333., 500.5, 667.}) {
        view->setFrame(0, 0, width, 281);
        view->openDocPage();
        const QImage picture = view->snapshot(1);
        int lightest = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                lightest = std::max(lightest, qGreen(picture.pixel(x, y)));
        EXPECT_LE(lightest, 2) << width;
    }
}

TEST_F(PageViewTest, PlaysTheStepsOfASlideAlsoWhenItsSizeIsUnknown) {
    page->pageWidth = page->pageHeight = 0;
    page->pageData = share(sampleSlide("page2.swf"));
    page->aniCfg = QByteArray::fromStdString(sampleSlide("page2.xml"));
    ASSERT_TRUE(view->openDocPage());
    const auto atStep = [&](int step) {
        // Draws once before the clock moves and once 5 s later, so the pictures compared are those
        // after the step has had time to play.
        view->goToAnimationStep(step);
        view->snapshot(1);
        platform::Clock::advance(5s);
        return view->snapshot(1);
    };

    const QImage first = atStep(0);
    EXPECT_NE(atStep(1), first);
    EXPECT_EQ(atStep(0), first);
}

} // namespace
