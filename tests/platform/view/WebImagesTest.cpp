/*
 * Tests the shared picture loader, and the view that shows its results, against a local HTTP
 * service owned by the fixture. A test loads addresses of that service, lets the callbacks raise a
 * counter, waits on it and then compares a pixel, the pixel size or the number of requests the
 * service has noted. The window and the clock are shared between tests, so a test that uses them
 * removes its views or releases the clock again.
 */
#include "platform/view/pictures/WebImages.h"

#include <gtest/gtest.h>

#include <QBuffer>

#include "local-service/http/Service.h"
#include "platform/view/base/Window.h"
#include "platform/view/pictures/ImageView.h"
#include "support/Hands.h"

namespace ui {
namespace {

QByteArray png(const QColor& color, const QSize& size = {4, 4}) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(color);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "PNG");
    return buffer.data();
}

struct WebImagesTest : testing::Test {
    WebImagesTest() {
        service.answer("/red.png", local::Answer{.type = "image/png", .body = png(Qt::red)});
        service.answer("/blue.png", local::Answer{.type = "image/png", .body = png(Qt::blue)});
        service.answer("/broken.png", local::Answer{.type = "image/png", .body = "no picture"});
    }

    QString url(const QString& name) { return "http://" + service.address() + name; }

    // The count is taken by reference because callbacks raise it during the wait, while the goal
    // is copied: wait(failed, failed + 1) fixes its goal before the waiting begins.
    static void wait(const int& count, int until) {
        waitFor([&] { return count >= until; });
    }

    static QColor color(const Image& image) { return image.pixels().pixelColor(0, 0); }

    local::Service service;
    WebImages& images = WebImages::shared();
};

TEST_F(WebImagesTest, AsksTheWebOnceAndThenMemoryAndDisk) {
    int answers = 0;
    const auto answered = [&](const Image& image) {
        EXPECT_EQ(color(image), QColor(Qt::red));
        ++answers;
    };
    images.load(url("/red.png"), answered);
    images.load(url("/red.png"), answered);
    EXPECT_EQ(answers, 0);
    wait(answers, 2);
    // Zero means that nothing is left to wait for: the callback has already run inside load, which
    // is why the count is 3 without a wait.
    EXPECT_EQ(images.load(url("/red.png"), answered), 0u);
    EXPECT_EQ(answers, 3) << "at once";
    EXPECT_EQ(service.requests("/red.png").size(), 1);

    images.forget(url("/red.png"));
    EXPECT_TRUE(images.inMemory(url("/red.png")).isNull());
    images.load(url("/red.png"), answered);
    wait(answers, 4);
    // Had forget left a copy on disk, the load would have used it and the count would still be 1.
    EXPECT_EQ(service.requests("/red.png").size(), 2);
}

TEST_F(WebImagesTest, APictureOnItsWayStandsInAtItsNextAddress) {
    const QString former = url("/red.png"), next = url("/blue.png");
    int answers = 0;
    const auto loadAndRenew = [&] {
        images.load(former, [&](const Image&) { ++answers; });
        // On the first call the red picture has not arrived yet, so it has to be stored under the
        // next address, too, once it comes.
        images.renew(former, next);
    };
    loadAndRenew();
    wait(answers, 1);
    EXPECT_EQ(color(images.inMemory(next)), QColor(Qt::red));

    images.load(next, [&](const Image&) { ++answers; });
    wait(answers, 2);
    // By now the next address has its own blue picture, and a renewal must not put the former red
    // one over it.
    loadAndRenew();
    wait(answers, 3);
    EXPECT_EQ(color(images.inMemory(next)), QColor(Qt::blue)) << "an older one came late";

    const QString first = url("/first.png"); // nothing was there before it
    images.load(former, [&](const Image&) { ++answers; });
    images.renew({}, first);
    images.forget(former);
    wait(answers, 4);
    EXPECT_TRUE(images.inMemory(first).isNull());
}

TEST_F(WebImagesTest, AddressesAreReadAsPeopleWriteThem) {
    const QString address = service.address() + "/red.png";
    // A missing or capital scheme, white space around the address, among it the ideographic and
    // the zero-width space, and an ampersand escaped as in HTML.
    const QStringList ways{"//" + address, " \r\n http://" + address + "\u3000\n",
                           "HTTP://" + address, "\u200b//" + address + "\t",
                           url("/blue.png?a=1&amp;b=2")};
    int answers = 0;
    for (const QString& written : ways) {
        images.forget(written);
        images.load(written, [&](const Image& image) {
            EXPECT_FALSE(image.isNull()) << written.toStdString();
            ++answers;
        });
    }
    wait(answers, int(ways.size()));
    // Left escaped, the query would hold a field named amp;b and none named b.
    EXPECT_EQ(service.requests("/blue.png").last()["b"], "2");
    EXPECT_FALSE(images.inMemory("//" + address).isNull());
}

TEST_F(WebImagesTest, AViewShowsWhatItWasAskedForLast) {
    ImageView view({0, 0, 10, 10});
    const Image placeholder = Image::solid(Qt::green);
    int blue = 0;
    int failed = 0;
    view.setWebImage(url("/red.png"), placeholder, [](const Image&) { ADD_FAILURE(); });
    view.setWebImage(url("/blue.png"), placeholder, [&](const Image&) { ++blue; });
    EXPECT_EQ(color(view.image()), QColor(Qt::green));
    wait(blue, 1);
    EXPECT_EQ(color(view.image()), QColor(Qt::blue));

    for (const char* missing : {"/broken.png", "/nothing.png"}) {
        view.setWebImage(url(missing), placeholder, [&](const Image& image) {
            EXPECT_TRUE(image.isNull());
            ++failed;
        });
        wait(failed, failed + 1);
        EXPECT_EQ(color(view.image()), QColor(Qt::green));
    }
    view.setWebImage("file:///etc/hostname", {}, [&](const Image&) { ++failed; });
    wait(failed, 3);
}

TEST_F(WebImagesTest, APictureThatFailedIsAskedForOnceEachTimeItsPageAppears) {
    platform::Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
    auto* page = Window::shared().rootView()->add<View>(QRectF(0, 0, 100, 100));
    auto* view = page->add<ImageView>(QRectF(0, 0, 10, 10));
    int told = 0;
    view->setWebImage(url("/late.png"), {}, [&](const Image&) { ++told; });
    hands::settle();
    const auto asked = [&] { return service.requests("/late.png").size(); };
    const auto comeBack = [&] {
        page->setHidden(true);
        hands::settle();
        page->setHidden(false);
        hands::settle();
    };
    // Requests go from 1 to 2 while the picture is missing and to 3 once it is there; the last
    // return asks for nothing.
    EXPECT_EQ(asked(), 1);
    comeBack();
    EXPECT_EQ(asked(), 2);
    EXPECT_TRUE(view->image().isNull());
    service.answer("/late.png", local::Answer{.type = "image/png", .body = png(Qt::red)});
    comeBack();
    EXPECT_EQ(color(view->image()), QColor(Qt::red));
    comeBack();
    EXPECT_EQ(asked(), 3);
    EXPECT_EQ(told, 3) << "who waited for it hears of it, too";

    view->setWebImage(url("/nothing.png"));
    hands::settle();
    // The page has just appeared again when the view is given another address, so an attempt for
    // the missing picture must not touch the view that now wants blue.
    page->setHidden(true);
    page->setHidden(false);
    view->setWebImage(url("/blue.png")); // as a cell does that is used again
    hands::settle();
    EXPECT_EQ(color(view->image()), QColor(Qt::blue));
    view->setWebImage(url("/nothing.png"));
    hands::settle();
    page->setHidden(true);
    page->detach(); // it is over
    hands::settle();
    // One request for each of the two setWebImage calls; neither the short hiding nor the removed
    // page adds another.
    EXPECT_EQ(service.requests("/nothing.png").size(), 2);
    page->destroy();
    platform::Clock::release();
}

TEST_F(WebImagesTest, AViewThatHasGrownGetsASharperPicture) {
    QImage stripes(400, 400, QImage::Format_RGB32);
    // White even and black odd rows blend to grey when scaled down to 10 by 10, so pure white in
    // row 200 shows only at full sharpness.
    for (int y = 0; y < 400; ++y) std::fill_n((QRgb*)stripes.scanLine(y), 400, y % 2 ? 0u : ~0u);
    QBuffer buffer;
    stripes.save(&buffer, "PNG");
    service.answer("/stripes.png", local::Answer{.type = "image/png", .body = buffer.data()});
    const Owned<ImageView> view(new ImageView({0, 0, 10, 10}));
    int loaded = 0;
    view->setWebImage(url("/stripes.png"), {}, [&](const Image&) { ++loaded; });
    wait(loaded, 1);
    view->setSize({400, 400});
    waitFor([&] { return view->snapshot(1).pixelColor(200, 200) == QColor(Qt::white); });
    EXPECT_EQ(loaded, 1);
}

TEST_F(WebImagesTest, AWindowThatHasGrownGetsSharperPictures) {
    service.answer("/big.png",
                   local::Answer{.type = "image/png", .body = png(Qt::red, {1000, 1000})});
    auto& window = Window::shared();
    window.show();
    auto* view = window.rootView()->add<ImageView>(QRectF(0, 0, 50, 50));
    int loaded = 0;
    view->setWebImage(url("/big.png"), {}, [&](const Image&) { ++loaded; });
    wait(loaded, 1);
    // Encoding and decoding reveals the true pixel count, which the size of an image does not
    // tell.
    const auto pixels = [&] { return QImage::fromData(view->image().jpeg(1)).width(); };
    window.picture(1);
    EXPECT_EQ(pixels(), 50);
    window.picture(4); // as large as it shows that
    // 50 points at scale 4 take 200 pixels.
    waitFor([&] { return pixels() >= 200; });
    view->removeFromSuperview();
}

TEST_F(WebImagesTest, APictureHasNoMorePixelsThanItIsShownWith) {
    service.answer("/big.png",
                   local::Answer{.type = "image/png", .body = png(Qt::red, {1000, 500})});
    std::vector<QSize> seen;
    // The picture keeps its shape and covers the asked size: for 50 by 50 the factor is the larger
    // of 50/1000 and 50/500, so 0.1, which gives 100 by 50.
    const auto load = [&](const QSize& fills) {
        images.load(
            url("/big.png"),
            [&](const Image& image) {
                EXPECT_EQ(image.size(), QSizeF(1000, 500));
                seen.push_back(QImage::fromData(image.jpeg(1)).size());
            },
            {}, fills);
    };
    load({50, 50});
    waitFor([&] { return seen.size() == 1; });
    load({20, 20});
    EXPECT_EQ(seen, std::vector(2, QSize(100, 50))) << "at once";
    load({10, 100});
    load({300, 10});
    waitFor([&] { return seen.size() == 4; });
    // The two loads under way need 200 by 100 and 300 by 150, and the first of them to be answered
    // already gets the larger.
    EXPECT_EQ(seen[2], QSize(300, 150));
    load({});
    waitFor([&] { return seen.size() == 5; });
    EXPECT_EQ(seen[4], QSize(1000, 500));
    // Larger versions are made from what is kept, not fetched again.
    EXPECT_EQ(service.requests("/big.png").size(), 1);
}

} // namespace
} // namespace ui
