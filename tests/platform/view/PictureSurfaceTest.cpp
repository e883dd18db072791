/*
 * Checks what a picture surface draws by reading single pixels back and turning each into a colour
 * letter, so that a whole layout becomes a short string such as "krbkw". The fixture lays a black
 * surface of 200 x 200 on a white page: k is then an empty part of the surface, and w is the page
 * around or behind it. The tests hand over planar pictures or images, change the mode or
 * visibility, and compare the letters.
 */
#include "platform/view/pictures/PictureSurface.h"

#include <gtest/gtest.h>

#include "platform/view/base/Window.h"

namespace ui {
namespace {

using platform::PlanarPicture;

/// Red on the left, blue on the right.
PlanarPicture twoHalves(const QSize& size) {
    // Each row is the left value for half the width, padded with the right one. Odd sizes round
    // down: 175 x 99 gives luma rows of 87 and 88 bytes, and chroma planes of 87 x 49.
    const auto plane = [](const QSize& size, int left, int right) {
        const QByteArray half(size.width() / 2, char(left));
        return half.leftJustified(size.width(), char(right)).repeated(size.height());
    };
    const QSize half(size.width() / 2, size.height() / 2);
    return {size, plane(size, 81, 41), plane(half, 90, 240), plane(half, 240, 110)};
}

QImage plain(const QSize& size, const QColor& color) {
    QImage image(size, QImage::Format_RGB888);
    image.fill(color);
    return image;
}

/// The first letters of the colours at these points.
std::string colors(const QImage& picture, const QList<QPoint>& points) {
    std::string letters;
    for (const auto& point : points) {
        const QColor color = picture.pixelColor(point);
        // Red counts 4, green 2 and blue 1, so yellow is 4 + 2 = 6, the letter y.
        letters +=
            "kbgcrmyw"[(color.red() > 200) * 4 + (color.green() > 200) * 2 + (color.blue() > 200)];
    }
    return letters;
}

struct SurfaceTest : testing::Test {
    SurfaceTest() {
        window.show({375, 667});
        page->setBackgroundColor(Qt::white);
        surface->setBackgroundColor(Qt::black);
    }
    // The window is shared by the tests, so the page has to be taken off it again, and the surface
    // goes with it.
    ~SurfaceTest() override { page->removeFromSuperview(); }

    std::string seen(const QList<QPoint>& points) {
        const auto onScreen = colors(window.picture(1), points);
        // A snapshot of the page must agree with what the window shows at each of these points.
        EXPECT_EQ(colors(page->snapshot(1), points), onScreen);
        return onScreen;
    }

    Window& window = Window::shared();
    View* page = window.rootView()->add<View>(window.rootView()->bounds());
    PictureSurface* surface = page->add<PictureSurface>(QRectF(0, 0, 200, 200));
};

TEST_F(SurfaceTest, FitsFillsOrStretchesWithinItsBounds) {
    // At 1280 x 720, Fit makes the picture 112.5 high, from 43.75 to 156.25, so the first and
    // fourth points lie in the black bands. The last point is outside the surface and stays white
    // even when Fill makes the picture 355 wide.
    const QList<QPoint> points{{20, 20}, {20, 100}, {180, 100}, {180, 180}, {205, 100}};
    const std::pair<ContentMode, std::string> cases[] = {
        {ContentMode::Fit, "krbkw"}, {ContentMode::Fill, "rrbbw"}, {ContentMode::Stretch, "rrbbw"}};
    for (const QSize size : {QSize(1280, 720), QSize(175, 99), QSize(200, 100)}) {
        surface->showPicture(twoHalves(size));
        for (const auto& [mode, expected] : cases) {
            surface->setContentMode(mode);
            EXPECT_EQ(seen(points), expected) << size.width() << " " << int(mode);
        }
    }
}

TEST_F(SurfaceTest, ShowsTheNewestWholePictureAlsoAfterItWasHidden) {
    const QList<QPoint> points{{20, 100}, {180, 100}};
    surface->showPicture(plain({33, 33}, Qt::yellow));
    surface->showPicture(twoHalves({320, 240}));
    EXPECT_EQ(seen(points), "rb");

    surface->showPicture(plain({33, 33}, Qt::green));
    auto cut = twoHalves({320, 240});
    // One byte short, the plane no longer matches its size: the picture is passed over and the
    // green one stays.
    cut.chromaB.chop(1);
    surface->showPicture(cut);
    EXPECT_EQ(seen(points), "gg");

    surface->setHidden(true);
    EXPECT_EQ(seen(points), "ww");
    surface->setHidden(false);
    EXPECT_EQ(seen(points), "gg");

    surface->setCornerRadius(50);
    // The arc's centre is (50, 50), and (2, 2) is about 68 away from it, so the corner shows the
    // page.
    EXPECT_EQ(seen({{2, 2}, {100, 100}}), "wg");
    surface->setCornerRadius(0);
    // A null image takes the picture away and leaves the background.
    surface->showPicture(QImage());
    EXPECT_EQ(seen(points), "kk");
}

} // namespace
} // namespace ui
