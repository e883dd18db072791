/*
 * Opens the full-screen viewer over a thumbnail's place in the window's overlay and measures where
 * its picture lies. A test that loads a large picture first puts it on a local service with
 * serve() and passes the address to open(), which waits for the growing, the loading and the
 * change after it. picture() then gives the frame in the window, enlarged() pinches as far as the
 * viewer lets it, and closes() taps and expects the way back to the thumbnail.
 */
#include <QBuffer>

#include "Page.h"
#include "local-service/http/Service.h"
#include "ui/LXFullScreenImageView.h"

namespace {

QImage pixels(const QSize& size) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::red);
    return image;
}

struct FullScreenImageTest : Page {
    /// Opened, and loaded when there is something to load.
    void open(const QSize& size, const QString& url = {}, bool hasDeleteButton = false) {
        viewer =
            window.layer(ui::Window::Layer::Overlay)
                ->add<LXFullScreenImageView>(ui::Image(pixels(size)), window.overlay()->bounds(),
                                             thumbnail, url, hasDeleteButton);
        // The viewer's first view must be the scroll view and the first view in that the picture;
        // picture() relies on both.
        scroll = dynamic_cast<ui::ScrollView*>(viewer->subviews().front());
        watch(500ms);
        hands::settle();
        watch(500ms);
    }
    QString serve(const QString& path, const QByteArray& body) {
        service.answer(path, {.type = "image/png", .body = body});
        return "http://" + service.address() + path;
    }
    QRectF picture() const {
        const auto* image = scroll->subviews().front();
        return image->convertTo(nullptr, image->bounds());
    }
    QSizeF enlarged() {
        // 100 times is far beyond each limit tested here, so the size that results is the limit
        // itself.
        window.pinch({160, 284}, 100);
        return picture().size();
    }
    bool closes() {
        hands::tap({160, 284});
        // Right after the tap the frame is already that of the thumbnail, while the viewer itself
        // takes longer to leave the overlay.
        EXPECT_EQ(picture(), thumbnail);
        watch(500ms);
        return window.overlay()->subviews().empty();
    }

    const QRectF thumbnail{20, 300, 60, 45};
    local::Service service;
    LXFullScreenImageView* viewer = nullptr;
    ui::ScrollView* scroll = nullptr;
};

TEST_F(FullScreenImageTest, FitsThePictureAndLetsItBeEnlarged) {
    struct Case {
        QSize size;
        bool loaded;
        QRectF shown;
        QSizeF largest;
    };
    // 1000 by 500 shrinks to the width of 320 and is 160 high, so y is (568 - 160) / 2 = 204. 100
    // by 80 isn't blown up to fit. The tall one gets 1280 high and is centred too, hence -356.
    // Large pictures grow to their own pixels, but a small one that was loaded may reach four
    // times its size, 400 by 320.
    const Case cases[] = {{{1000, 500}, false, {0, 204, 320, 160}, {1000, 500}},
                          {{100, 80}, false, {110, 244, 100, 80}, {100, 80}},
                          {{1000, 500}, true, {0, 204, 320, 160}, {1000, 500}},
                          {{100, 80}, true, {110, 244, 100, 80}, {400, 320}},
                          {{500, 2000}, false, {0, -356, 320, 1280}, {500, 2000}}};
    for (const auto& [size, loaded, shown, largest] : cases) {
        QBuffer png;
        pixels(size).save(&png, "PNG");
        const auto url = loaded ? serve("/large.png", png.data()) : QString();
        open(loaded ? QSize(60, 45) : size, url);
        EXPECT_EQ(picture(), shown);
        EXPECT_EQ(enlarged(), largest);
        EXPECT_TRUE(closes());
    }
}

TEST_F(FullScreenImageTest, WhatIsTransparentLiesOnWhite) {
    QImage formula(100, 80, QImage::Format_ARGB32);
    formula.fill(Qt::transparent);
    // The painter is a temporary that ends with this statement, so it has let go of the image
    // before save() below.
    QPainter(&formula).fillRect(40, 30, 20, 20, Qt::black);
    QBuffer png;
    formula.save(&png, "PNG");
    open({60, 45}, serve("/formula.png", png.data()));
    const auto shown = [this](const QPointF& inPicture) {
        return window.picture(1).pixelColor((picture().topLeft() + inPicture).toPoint());
    };
    EXPECT_EQ(shown({10, 10}), QColor(Qt::white));
    EXPECT_EQ(shown({50, 40}), QColor(Qt::black));
    EXPECT_EQ(shown({-5, 10}), QColor(Qt::black)) << "beside it";
    enlarged();
    // At four times the size this is the spot 37.5, 25 of the formula, just outside its black
    // square, which starts at 40, 30.
    EXPECT_EQ(shown({150, 100}), QColor(Qt::white));
    EXPECT_TRUE(closes());
}

TEST_F(FullScreenImageTest, KeepsTheThumbnailWhenTheLargePictureDoesNotCome) {
    open({60, 45}, serve("/broken.png", "no picture"));
    // The thumbnail's image stays at its own size in the middle: (320 - 60) / 2 = 130 and (568 -
    // 45) / 2 = 261.5.
    EXPECT_EQ(picture(), QRectF(130, 261.5, 60, 45));
    EXPECT_TRUE(closes());
}

TEST_F(FullScreenImageTest, OffersToDeleteAndStaysOpen) {
    open({640, 400}, {}, true);
    // Without a button y would be (568 - 200) / 2 = 184.
    EXPECT_EQ(picture(), QRectF(0, 204, 320, 200)); // in the middle below the button
    int deletions = 0;
    viewer->onDeleteEvent = [&] { ++deletions; };
    hands::tap({295, 25});
    EXPECT_EQ(deletions, 1);
    EXPECT_TRUE(closes());

    // Not done with open(), which returns only when the growing is over.
    viewer =
        window.layer(ui::Window::Layer::Overlay)
            ->add<LXFullScreenImageView>(ui::Image(pixels({640, 400})), window.overlay()->bounds(),
                                         thumbnail, QString(), true);
    scroll = dynamic_cast<ui::ScrollView*>(viewer->subviews().front());
    viewer->onDeleteEvent = [&] { viewer->removeFullScreenImage(); };
    watch(200ms); // it is still growing
    hands::tap({295, 25});
    watch(400ms);
    // picture() reads through scroll, which belongs to the viewer, so this look has to come before
    // the viewer leaves the overlay.
    EXPECT_EQ(picture(), thumbnail);
}

TEST_F(FullScreenImageTest, ATapCountsOnlyWhenNothingMoves) {
    viewer = window.layer(ui::Window::Layer::Overlay)
                 ->add<LXFullScreenImageView>(ui::Image(pixels({60, 45})),
                                              window.overlay()->bounds(), thumbnail);
    watch(200ms);
    // This tap falls into the growing and is dropped, not kept for later: the viewer is still
    // there 2 s after it.
    hands::tap({160, 284});
    watch(2s);
    EXPECT_EQ(window.overlay()->subviews().size(), 1u);
    hands::tap({160, 284});
    watch(2s);
    EXPECT_TRUE(window.overlay()->subviews().empty());
}

} // namespace
