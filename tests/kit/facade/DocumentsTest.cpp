/*
 * Sends document events through OVDocEvent and judges OVDocView by the pixels of its snapshots.
 * The fixture makes the view the document view of the shared OVBroadcastManager and opens a
 * document of three pages that have no bytes yet; the tests then let pages arrive, turn them and
 * draw on them. The clock is held, so animations and waiting periods pass only when a test or
 * picture() advances it.
 */
#include <random>

#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/events/OVDocEvent.h"
#include "kit/facade/views/OVDocView.h"
#include "kit/room/doc/KtDocument.h"
#include "platform/view/base/Window.h"
#include "support/Slides.h"

namespace {

using namespace std::chrono_literals;
using platform::Clock;

constexpr uint32_t docId = 5, green = 0x00FF00;

/// The sample slides, of 960 x 720, in a view of 320 x 480: a third of their size, from y = 120.
class Documents : public testing::Test, public platform::Living {
protected:
    Documents() {
        Clock::hold(QDateTime::currentDateTime());
        ui::Window::shared().show();
        view = ui::Window::shared().addOverlay<OVDocView>(this, QRectF(0, 0, 320, 480));
        OVBroadcastManager::sharedBroadcastManager().setDocumentView(view);
        document.id = docId;
        document.pages.resize(3);
        for (uint32_t id = 0; auto& page : document.pages) {
            // Ids start at 0 but the file names at 1: after this, id is the number for the name.
            page.id = id++;
            page.width = 960;
            page.height = 720;
            page.animationConfig = sampleSlide("page" + std::to_string(id) + ".xml");
        }
        events.OnDocJoinConfirm(true);
        events.OnDocOpen(document);
    }

    // Fills a copy, so that document keeps its pages without bytes and can be opened again as
    // after a rejoin.
    void arrive(uint32_t pageId) {
        KtPage page = document.pages[pageId];
        page.bytes = share(sampleSlide("page" + std::to_string(pageId + 1) + ".swf"));
        events.OnDocPageReady(docId, page);
    }

    // A point (x, y) of the slide is seen at (x / 3, 120 + y / 3) in the view, and the line, 12
    // wide, is 4 pixels there. The steps share the id 1, by which they join into one stroke.
    void stroke(StrokeStep step, std::vector<AnnoPoint> points, uint32_t pageId = 0) {
        KtAnnoFreepenEx anno;
        anno.id = 1;
        anno.color = green;
        anno.lineSize = 12;
        anno.stepType = step;
        anno.points = std::move(points);
        events.OnDocAnnoAdd(docId, pageId, anno);
    }

    /// Once everything has come to rest.
    QImage picture() {
        ui::Window::shared().renderNow();
        Clock::advance(2s);
        ui::Window::shared().renderNow();
        return view->snapshot(1);
    }

    bool isGreen(int x, int y) { return picture().pixelColor(x, y) == Qt::green; }

    OVDocView* view;
    KtDocument document;
    OVDocEvent events{OVBroadcastManager::sharedBroadcastManager()};
};

TEST_F(Documents, ShowsTheCurrentPageFittedOnceItsBytesHaveCome) {
    const QImage blank = picture();
    arrive(1);
    EXPECT_EQ(picture(), blank);

    arrive(0);
    const QImage cover = picture();
    EXPECT_NE(cover.pixelColor(2, 122), Qt::white);
    EXPECT_EQ(cover.copy(0, 0, 320, 119), blank.copy(0, 0, 320, 119));

    events.OnDocGotoPage(docId, 1, 0);
    EXPECT_NE(picture(), cover);
    EXPECT_EQ(view->docViewGetCurrentDocAnnoStepCount(), 4);

    KtPage rubbish = document.pages[2];
    // Starts like a compressed Flash file but can't be unpacked. The view then has to be blank
    // instead of keeping the page before.
    rubbish.bytes = share("CWS\x08 and nothing that could be read");
    events.OnDocPageReady(docId, rubbish);
    events.OnDocGotoPage(docId, 2, 1);
    EXPECT_EQ(picture(), blank);
}

TEST_F(Documents, AStrokeGrowsStaysWithItsPageAndIsErasedAtTheSameStep) {
    arrive(0);
    arrive(1);
    events.OnDocGotoPage(docId, 1, 0);
    const QImage beginning = picture();
    events.OnDocGotoPage(docId, 1, 2);
    const QImage secondStep = picture();
    ASSERT_NE(secondStep, beginning);

    stroke(STROKE_CONTINUE, {{0, 0}, {90, 90}}, 1); // of one whose start was missed
    // At y = 220 in the view the line first reaches from x = 10 to 100, covering 50 but not 200;
    // the last point takes it on to 300.
    stroke(STROKE_START, {{30, 300}}, 1);
    stroke(STROKE_CONTINUE, {{300, 300}}, 1);
    EXPECT_TRUE(isGreen(50, 220));
    EXPECT_FALSE(isGreen(200, 220));
    stroke(STROKE_END, {{900, 300}}, 1);
    EXPECT_TRUE(isGreen(200, 220));

    events.OnDocGotoPage(docId, 0, 0);
    EXPECT_FALSE(isGreen(200, 220));
    events.OnDocGotoPage(docId, 1, 2);
    EXPECT_TRUE(isGreen(200, 220));

    // The stroke goes but the page stays at step 2, without starting its animation over.
    events.OnDocAnnoRemove(docId, 1, 1);
    EXPECT_EQ(picture(), secondStep);
}

TEST_F(Documents, AScribbleOfAMillionPointsIsDrawnInTime) {
    // Seeded by default, so the points are the same on each run.
    std::minstd_rand random;
    std::vector<AnnoPoint> scribble(1'000'000);
    for (auto& point : scribble) point = {int(random() % 960), int(random() % 720)};
    stroke(STROKE_START, scribble);
    EXPECT_EQ(view->snapshot(1).pixelColor(160, 240), Qt::green);
}

TEST_F(Documents, ThePointerIsAtOnePlaceAndGoesWithTheOtherAnnotations) {
    const QImage blank = picture();
    arrive(0);
    const QImage plain = picture();
    const auto isMarked = [&](int x) {
        return picture().copy(x, 220, 16, 16) != plain.copy(x, 220, 16, 16);
    };
    KtAnnoPointerEx pointer;
    for (const int x : {300, 600}) {
        pointer.id = x;
        pointer.point = {x, 300};
        events.OnDocAnnoAdd(docId, 0, pointer);
        EXPECT_TRUE(isMarked(x / 3));
    }
    EXPECT_FALSE(isMarked(100));

    // The pointer that is left has the id 600; an id of 0 removes it all the same, as it isn't
    // tied to one annotation.
    events.OnDocAnnoRemove(docId, 0, 0);
    EXPECT_EQ(picture(), plain);
    stroke(STROKE_COMPLETE, {{30, 300}, {900, 300}});
    events.OnDocClose(docId);
    EXPECT_EQ(picture(), blank);
}

TEST_F(Documents, ZoomsOnlyWhenAllowedAndShowsEachNewPageAndSizeWhole) {
    const auto pinched = [&] {
        ui::Window::shared().pinch({160, 240}, 9);
        return view->zoomScale();
    };
    arrive(0);
    EXPECT_EQ(pinched(), 1);
    view->setZoomEnabled(true);
    EXPECT_EQ(pinched(), 4);
    events.OnDocGotoPage(docId, 1, 0);
    EXPECT_EQ(view->zoomScale(), 1);

    stroke(STROKE_COMPLETE, {{30, 300}, {900, 300}}, 1);
    arrive(1);
    // Zoomed in first, so that the new frame has to bring the whole slide back.
    pinched();
    view->setFrame(0, 0, 320, 240);
    EXPECT_TRUE(isGreen(200, 100));
    // A plain fit would put the line at y = 220. In full mode the slide takes the whole height, so
    // the line lies at 300 * 480 / 720 = 200.
    view->setFullMode(true);
    view->setFrame(0, 0, 320, 480);
    EXPECT_TRUE(isGreen(200, 200));
}

TEST_F(Documents, AfterARejoinTheOldPictureStaysUntilTheNewOneIsDrawn) {
    arrive(0);
    const QImage cover = picture();
    stroke(STROKE_COMPLETE, {{30, 300}, {900, 300}});

    events.OnDocJoinConfirm(true);
    events.OnDocOpen(document);
    stroke(STROKE_COMPLETE, {{30, 300}, {900, 300}});
    events.OnDocAnnoRemove(docId, 0, 1);
    // Takes a snapshot directly, since picture() would advance the clock and might end the wait
    // for the new page.
    EXPECT_NE(view->snapshot(1).pixelColor(2, 122), Qt::white);
    arrive(0);
    EXPECT_NE(view->snapshot(1).pixelColor(2, 122), Qt::white);
    Clock::advance(4s);
    // The cover was taken before either stroke, so the one from before the rejoin must be gone as
    // well.
    EXPECT_EQ(picture(), cover);
}

TEST_F(Documents, AfterARejoinAPageThatWasTurnedToMeanwhileIsDrawnAtOnce) {
    arrive(0);
    arrive(1);
    events.OnDocGotoPage(docId, 1, 0);
    const QImage second = picture();
    events.OnDocGotoPage(docId, 0, 0);

    events.OnDocJoinConfirm(true);
    events.OnDocOpen(document);
    arrive(0);
    events.OnDocGotoPage(docId, 1, 0);
    arrive(1);
    EXPECT_EQ(picture(), second);
    events.OnDocGotoPage(docId, 1, 2);
    const QImage step = picture();
    Clock::advance(2s);
    ui::Window::shared().renderNow();
    EXPECT_EQ(view->snapshot(1), step) << "the page isn't opened again";
}

TEST_F(Documents, GoWithTheLastOneAlsoWhenItWasClosedDuringAnOutage) {
    const QImage blank = picture();
    arrive(0);
    ASSERT_NE(picture(), blank);
    events.OnDocJoinConfirm(true);
    // No document is opened after this rejoin, so the old picture must not be kept for ever.
    Clock::advance(10s);
    EXPECT_EQ(picture(), blank);

    events.OnDocOpen(document);
    arrive(0);
    EXPECT_NE(picture(), blank) << "there is no old picture to wait with";
}

} // namespace
