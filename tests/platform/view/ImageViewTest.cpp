/*
 * Checks that an image view draws a very long picture pixel for pixel: the picture goes into a
 * scroll view, which is moved to several offsets, and what the window draws there is compared with
 * the same cut of the source.
 */
#include <gtest/gtest.h>

#include "platform/view/base/Window.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/scroll/ScrollView.h"

namespace ui {
namespace {

/// No two pixels are alike.
QImage colorful(const QSize& size) {
    QImage image(size, QImage::Format_RGB32);
    // The running number stays below 2^24 for the sizes used here, as 300 x 9000 is 2,700,000, so
    // it never spills into the alpha byte.
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            image.setPixel(x, y, 0xff000000 + QRgb(y * size.width() + x));
    return image;
}

TEST(ImageViewTest, APictureOfAnySizeIsSharpWhereverItIsRolledTo) {
    auto& window = Window::shared();
    window.show({375, 667});
    auto* page = window.rootView()->add<ScrollView>(QRectF(10, 20, 300, 600));
    page->setShowsIndicators(false);
    for (const QSize size : {QSize(300, 9000), QSize(9000, 300)}) {
        const QImage picture = colorful(size);
        page->removeAllSubviews();
        page->setContentSize(size);
        page->add<ImageView>(QRectF({0, 0}, size), Image(picture));
        for (const double fraction : {0.0, 0.3, 1.0, 0.9}) {
            // Without the lower bound of 0, a picture 300 high in a page 600 high would get a
            // negative offset.
            const QPoint offset(int((size.width() - 300) * fraction),
                                int(std::max(0, size.height() - 600) * fraction));
            page->setOffset(offset);
            const QSize seen = size.boundedTo({300, 600});
            EXPECT_EQ(window.picture(1).copy({{10, 20}, seen}).convertToFormat(picture.format()),
                      picture.copy({offset, seen}))
                << size.width() << " " << fraction;
        }
    }
    page->removeFromSuperview();
}

} // namespace
} // namespace ui
