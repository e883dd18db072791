/*
 * Tests pictures by their pixels: drawn by code and found by name, stretched, scaled, blurred, and
 * read from or written to files. Files are kept in memory. decodePicture gets one with the size to
 * be filled, and answers with the pixels and the size that the file stores. Semaphores, not
 * sleeping, set the order of two decodings in different threads.
 */
#include "platform/view/pictures/Image.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QPainter>
#include <QSemaphore>
#include <future>

namespace ui {
namespace {

/// A large picture, whose reader waits in the middle of the file for the one that comes next.
struct LargeFile : QBuffer {
    // P4 packs eight pixels into a byte, so a row of 3000 takes 375.
    LargeFile() { setData("P4 3000 3000\n" + QByteArray(3000 * 375, 0)); }
    qint64 readData(char* to, qint64 size) override {
        // Only the first read past byte 1000 stops here. It goes on after 10 s without a signal,
        // so a decoder that makes the small picture wait fails the test instead of hanging it.
        if (pos() > 1000 && !std::exchange(isHeld, true)) {
            hasBegun.release();
            wasOvertaken = nextIsDone.tryAcquire(1, 10'000);
        }
        return QBuffer::readData(to, size);
    }

    QSemaphore hasBegun, nextIsDone;
    bool isHeld = false, wasOvertaken = false;
};

void twoHalves(QPainter& painter, int frame) {
    painter.fillRect(QRectF(0, 0, 10, 10), frame == 2 ? Qt::green : Qt::red);
    painter.fillRect(QRectF(10, 0, 10, 10), Qt::blue);
}

TEST(ImageTest, NamedPicturesComeFromTheTables) {
    // A name with %d stands for the frames 1 to 3, so step_0 and step_4 are unknown.
    addPictures({{"halves", {20, 10}, twoHalves, 0}, {"step_%d", {20, 10}, twoHalves, 3}});

    const Image image = Image::named("halves");
    EXPECT_EQ(image.size(), QSizeF(20, 10));
    EXPECT_EQ(image.identity(), Image::named("halves").identity());
    EXPECT_EQ(image.pixels(3).size(), QSize(60, 30)) << "drawn for each scale";
    EXPECT_EQ(image.pixels(3).pixelColor(29, 5), QColor(Qt::red));
    EXPECT_EQ(image.pixels(3).pixelColor(30, 5), QColor(Qt::blue));

    EXPECT_EQ(Image::named("step_2").pixels().pixelColor(5, 5), QColor(Qt::green));
    for (const char* missing : {"step_0", "step_4", "step_", "half", ""}) {
        EXPECT_TRUE(Image::named(missing).isNull()) << missing;
        EXPECT_EQ(Image::named(missing).size(), QSizeF(0, 0)) << missing;
    }
}

TEST(ImageTest, StretchesWithoutSeamsAtAnyScale) {
    const Image card = Image::solid(Qt::red, {40, 30}).stretchable({10, 7, 11, 9});
    for (const double scale : {1.0, 1.25, 1.1, 1.75, 2.5}) {
        QImage canvas(400, 300, QImage::Format_RGB32);
        canvas.fill(Qt::white);
        QPainter painter(&canvas);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(scale, scale);
        // The two shifts cancel out, so the card starts at the canvas's corner, but the borders
        // between its stretched parts can fall within pixels, where smoothing would let the white
        // through.
        painter.translate(-1.3, -2.4);
        card.paint(painter, {1.3, 2.4, 103.5, 77.7});
        painter.end();
        QImage whole(canvas.copy(0, 0, int(103 * scale), int(77 * scale)));
        QImage red(whole.size(), whole.format());
        red.fill(Qt::red);
        EXPECT_EQ(whole, red) << scale;
    }
}

TEST(ImageTest, MakesNewPicturesOfOne) {
    const Image image = Image::painted({20, 10}, [](QPainter& painter) { twoHalves(painter, 0); });

    const auto colors = [](const Image& image, const QSizeF& size) {
        QImage canvas(size.toSize(), QImage::Format_ARGB32_Premultiplied);
        canvas.fill(Qt::transparent);
        QPainter painter(&canvas);
        image.paint(painter, QRectF({0, 0}, size));
        painter.end();
        return canvas;
    };
    const QImage stretched = colors(image.stretchable({2, 2, 2, 2}), {100, 10});
    EXPECT_EQ(stretched.pixelColor(1, 5), QColor(Qt::red));
    EXPECT_EQ(stretched.pixelColor(98, 5), QColor(Qt::blue));
    EXPECT_EQ(colors(Image::solid(Qt::green), {20, 10}).pixelColor(19, 9), QColor(Qt::green));
    EXPECT_EQ(image.scaled({40, 5}).pixels().size(), QSize(40, 5));

    // Blue begins at column 10: blurred, it reaches column 9 but hardly column 0.
    const QImage soft = image.blurred(4, {}, 1).pixels();
    EXPECT_EQ(soft.size(), QSize(20, 10));
    EXPECT_GT(soft.pixelColor(9, 5).blue(), 60);
    EXPECT_LT(soft.pixelColor(0, 5).blue(), 30);
    const QColor grey = image.blurred(0, {}, 0).pixels().pixelColor(5, 5);
    EXPECT_EQ(grey.red(), grey.green());
    EXPECT_EQ(image.blurred(0, Qt::white, 1).pixels().pixelColor(5, 5), QColor(Qt::white));

    // A grey format can't hold the red that is laid over it, so the result must have another one.
    QImage photo(20, 10, QImage::Format_Grayscale8);
    photo.fill(Qt::white);
    EXPECT_EQ(Image(photo).blurred(4, Qt::red, 2).pixels().pixelColor(19, 9), QColor(Qt::red));
}

TEST(ImageTest, APictureOfTwoColoursKeepsThemWhenItIsReadSmaller) {
    QImage page(300, 200, QImage::Format_Mono);
    page.setColorTable({qRgb(255, 0, 0), qRgb(0, 0, 255)});
    page.fill(0);
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    ASSERT_TRUE(page.save(&file, "png"));
    file.seek(0);
    // To fill 40 x 40 in the same shape, 200 rows become 40 and 300 columns 60.
    const auto [pixels, size] = decodePicture(file, {40, 40});
    EXPECT_EQ(size, QSize(300, 200));
    EXPECT_EQ(pixels.size(), QSize(60, 40));
    for (const int x : {10, 11, 12, 13}) EXPECT_EQ(pixels.pixelColor(x, 10), QColor(Qt::red));
}

TEST(ImageTest, ALongPictureKeepsTheWidthThatItIsShownWith) {
    struct Case {
        QSize stored, fills, read;
    };
    // The first is read at 690 / 750 = 0.92 of its size. Held to a length of 4096, like the third,
    // it would be only 256 wide. The last is held to 35000 rows, so its width falls to 1080 *
    // 35000 / 40000 = 945.
    const Case cases[] = {{{750, 12000}, {690, 11040}, {690, 11040}},
                          {{20000, 500}, {200, 200}, {8000, 200}},
                          {{6000, 5000}, {9000, 9000}, {4096, 3413}},
                          {{1080, 40000}, {2000, 2000}, {945, 35000}}}; // all that Qt reads
    for (const auto& [stored, fills, read] : cases) {
        QImage page(stored, QImage::Format_Grayscale8);
        page.fill(Qt::white);
        QBuffer file;
        file.open(QIODevice::ReadWrite);
        ASSERT_TRUE(page.save(&file, "jpg"));
        file.seek(0);
        EXPECT_EQ(decodePicture(file, fills).pixels.size(), read);
    }
}

TEST(ImageTest, ASmallPictureDoesNotWaitForALargeOne) {
    LargeFile large;
    const auto decoded = std::async(std::launch::async, [&] { return decodePicture(large, {}); });
    // Without this the small picture could be done before the large one is begun, and the test
    // would prove nothing.
    large.hasBegun.acquire();
    QBuffer small;
    small.setData("P4 8 1\n0");
    EXPECT_FALSE(decodePicture(small, {}).pixels.isNull());
    large.nextIsDone.release();
    // The other thread has finished writing wasOvertaken only after this.
    decoded.wait();
    EXPECT_TRUE(large.wasOvertaken);
}

TEST(ImageTest, AProgressiveJpegThatAnnouncesTooManyPixelsIsNotRead) {
    const auto page = [](const char* size) {
        return QByteArray::fromHex("ffd8ffdb004300" + QByteArray("01").repeated(64) + "ffc2001108" +
                                   size + "03011100021100031100" +
                                   "ffc40014000100000000000000000000000000000000" +
                                   "ffda000c03010002000300000000" + QByteArray(40, '0') + "ffd9");
    };
    // The files differ in the announced size alone, so that is what decides. A progressive JPEG
    // needs room for all its coefficients even when a small picture is asked for.
    for (const auto& [size, isRead] : {std::pair("02000200", true), {"3e803e80", false}}) {
        QBuffer file;
        file.setData(page(size));
        file.open(QIODevice::ReadOnly);
        EXPECT_EQ(!decodePicture(file, {40, 40}).pixels.isNull(), isRead) << size;
    }
}

TEST(ImageTest, BecomesAJpegFile) {
    // JPEG has no transparency, so the picture is laid on white, and the red that nobody sees must
    // not come out.
    const QByteArray jpeg = Image::solid(QColor(255, 0, 0, 0), {16, 16}).jpeg(0.9);
    const QImage read = QImage::fromData(jpeg, "JPG");
    EXPECT_EQ(read.size(), QSize(16, 16));
    EXPECT_EQ(read.pixelColor(8, 8), QColor(Qt::white)) << "what is transparent";
    EXPECT_TRUE(Image().jpeg(0.9).isEmpty());
}

} // namespace
} // namespace ui
