/*
 * Draws small slide pages and paths into images and checks their pixels. Most tests put a page
 * together from tags, which drawn() opens in a player and renders through a PainterCanvas;
 * expectHalves(), unlike() or single pixels then judge the image. Crowded paths are compared with
 * what QPainter itself draws, and the effect tests fill a path on the canvas without a player.
 * Shape coordinates are in twips, 20 to a pixel, while box() and inTwips() take pixels.
 * Comparisons mostly leave some tolerance for smooth edges and for JPEG losses.
 */
#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "kit/canvas/PainterCanvas.h"
#include "kit/canvas/SwiftPaths.h"
#include "kit/page/Effects.h"
#include "kit/page/SwfPlayerBase.h"
#include "support/Slides.h"

using namespace slides;
using page::Tag;

namespace {

// A new QImage of this kind has undefined pixels, so draw has to cover or clear the whole area
// itself.
QImage painted(QSize size, auto draw) {
    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    PainterCanvas canvas(painter);
    draw(canvas);
    return image;
}

// The page is 100 units wide and high in most tests, so at the default size a unit is a pixel.
// White shows wherever the page draws nothing, unless the page sets a background of its own.
QImage drawn(const std::string& page, QSize size = {100, 100}) {
    const auto player = CreateSwfPlayer();
    player->SetBackgroundColor(255, 255, 255);
    player->SetViewport(0, 0, float(size.width()), float(size.height()));
    EXPECT_TRUE(player->OpenFile(page, "", 1));
    return painted(size, [&](page::Canvas& canvas) { player->Render(canvas); });
}

// JPEG changes colours slightly, so pictures made this way are compared with a tolerance.
std::string jpegOf(const QImage& picture) {
    QBuffer file;
    picture.save(&file, "JPEG");
    return file.data().toStdString();
}

QImage plain(QSize size, QColor colour) {
    QImage image(size, QImage::Format_RGB32);
    image.fill(colour);
    return image;
}

/// The alpha has a byte for each pixel.
std::string defineJpegWithAlpha(int id, const std::string& jpeg, const std::string& alpha) {
    // The size of the JPEG comes first because the compressed alpha follows it directly and could
    // not be found otherwise.
    return tag(Tag::defineBitsJpeg3,
               BitWriter().u16(id).u32(jpeg.size()).bytes(jpeg).bytes(deflated(alpha)));
}

// Takes the channel that differs most: (255, 0, 0) and (243, 5, 0) are 12 apart. Alpha plays no
// part.
int distance(QColor a, QColor b) {
    return std::max({std::abs(a.red() - b.red()), std::abs(a.green() - b.green()),
                     std::abs(a.blue() - b.blue())});
}

/// The share of the pixels that an eye would call different.
double unlike(const QImage& a, const QImage& b, int seen = 60) {
    // Runs over the size of a, so b must be at least as large. A difference of exactly seen does
    // not count yet.
    int count = 0;
    for (int y = 0; y < a.height(); ++y) {
        for (int x = 0; x < a.width(); ++x) count += distance(a.pixel(x, y), b.pixel(x, y)) > seen;
    }
    return double(count) / a.width() / a.height();
}

/// The colours at 25 and 75 on the page's middle line.
void expectHalves(const std::string& tags, QColor left, QColor right) {
    const QImage image = drawn(pageOf(tags));
    // Both points lie far from the middle, where the halves usually meet, so a smoothed edge there
    // does not matter.
    for (const auto& [x, colour] : {std::pair(25, left), {75, right}}) {
        EXPECT_LT(distance(image.pixel(x, 50), colour), 12)
            << x << ": " << image.pixelColor(x, 50).name().toStdString();
    }
}

TEST(PageDrawing, LooksAsOtherProgramsDrawTheSame) {
    // The first two pages come from different writers but must match the same picture. The last
    // entry opens a bare JPEG as a page.
    const std::pair<std::string, std::string> pages[]{
        {FIXTURES "/freehep.swf", FIXTURES "/drawing.png"},
        {FIXTURES "/ffmpeg.swf", FIXTURES "/drawing.png"},
        {SAMPLE_SLIDES "/page1.swf", SAMPLE_SLIDES "/page1.png"},
        {SAMPLE_SLIDES "/page3.swf", SAMPLE_SLIDES "/page3.png"},
        {SAMPLE_SLIDES "/page6.swf", SAMPLE_SLIDES "/page6.png"},
        {SAMPLE_SLIDES "/page6.jpg", SAMPLE_SLIDES "/page6.png"}};
    for (const auto& [page, picture] : pages) {
        // The page is drawn at the picture's own size. A picture that failed to load has size 0,
        // which makes unlike() NaN, and the comparison fails rather than passing unnoticed.
        const QImage expected(QString::fromStdString(picture));
        EXPECT_LT(unlike(drawn(readWholeFile(page).value(), expected.size()), expected), 0.01)
            << page;
    }
}

TEST(PageDrawing, CrowdedPathsLookAsThePainterDrawsThem) {
    QPainterPath star;
    // Steps of 2.9 radians are close to half a turn, so the lines cross each other near the middle
    // again and again, and the two fill rules give different results.
    for (int i = 0; i < 60; ++i)
        star.lineTo(100 + 130 * std::cos(i * 2.9), 100 + 90 * std::sin(i * 2.9));
    star.addEllipse(50, 50, 60, 90);
    QLinearGradient gradient(0, 0, 200, 0);
    gradient.setColorAt(0, Qt::red);
    // The see-through end shows up places that are painted twice.
    gradient.setColorAt(1, {0, 0, 255, 100});
    for (const auto rule : {Qt::OddEvenFill, Qt::WindingFill}) {
        star.setFillRule(rule);
        const auto with = [&](auto fill) {
            QImage image(300, 200, QImage::Format_RGB32);
            image.fill(Qt::white);
            // The pixel ratio, the odd offset and the shear make sure that the swift versions
            // respect the painter's whole transformation.
            image.setDevicePixelRatio(2);
            QPainter painter(&image);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.translate(10, -3.3);
            painter.shear(0.2, 0);
            fill(painter);
            // The fill must leave the painter's transformation as it found it.
            EXPECT_EQ(painter.worldTransform().m21(), 0.2);
            return image;
        };
        const QPen pen(gradient, 3, Qt::SolidLine, Qt::RoundCap, Qt::MiterJoin);
        const QImage filled = with([&](QPainter& painter) { painter.fillPath(star, gradient); });
        const QImage stroked = with([&](QPainter& painter) { painter.strokePath(star, pen); });
        // At most 60 of the 60000 pixels may differ.
        EXPECT_LT(
            unlike(with([&](QPainter& painter) { fillSwiftly(painter, star, gradient); }), filled),
            0.001);
        EXPECT_LT(
            unlike(with([&](QPainter& painter) { strokeSwiftly(painter, star, pen); }), stroked),
            0.001);
    }
}

TEST(PageDrawing, FillsBothSidesOfASharedEdge) {
    BitWriter shape;
    shape.u16(1).rect(inTwips(0, 0, 100, 100)).rect(inTwips(0, 0, 100, 100)).u8(0);
    // Two fill styles, red as 1 and blue as 2, and no line styles. 0x20 then says that fill
    // indexes take two bits and line indexes none.
    shape.u8(2).u8(0).colour(red).u8(0).colour(blue).u8(0).u8(0x20);
    const auto run = [&](float x, int left, int right, std::initializer_list<page::Point> steps) {
        // Starts a run at (x, 0) with new fills for both sides. The edges that follow are general
        // straight lines with 13 bits a coordinate, enough for -4096 to 4095.
        shape.bits(0b000111, 6).sized({x, 0}).bits(left, 2).bits(right, 2);
        for (const auto [across, down] : steps)
            shape.bits(0b11'1011'1, 7).bits(int(across), 13).bits(int(down), 13);
    };
    // The two outer outlines stay open in the middle. The last run goes down the common edge once,
    // with blue on its left hand and red on its right, so both areas close only if that edge
    // counts for each of them.
    run(1000, 1, 0, {{-1000, 0}, {0, 2000}, {1000, 0}});
    run(1000, 0, 2, {{1000, 0}, {0, 2000}, {-1000, 0}});
    run(1000, 2, 1, {{0, 2000}});
    expectHalves(tag(Tag::defineShape4, shape.bits(0, 6)) + place({1, 1}), Qt::red, Qt::blue);
}

TEST(PageDrawing, FollowsTheDisplayListOfTheFirstFrame) {
    const std::string shapes =
        defineShape(1, {box(0, 0, 100, 100), red}) + defineShape(2, {box(0, 0, 50, 100), blue});
    // Placed at depth 1 with clip depth 2, the left half masks what lies at depth 2 and leaves
    // depth 3 alone.
    const std::string halfClip = place({.id = 2, .depth = 1, .clipDepth = 2});
    // Changes the object at depth 1: flags 0x09 stand for a move with a colour change. The ten-bit
    // factors are 0 for red and 256, meaning one, for the rest; then 255 is added to green. Red
    // (255, 0, 0) becomes green, and blue (0, 0, 255) becomes cyan.
    const auto noRedMoreGreen = BitWriter()
                                    .u8(0x09)
                                    .u16(1)
                                    .bits(0b11'1010, 6)
                                    .bits(0, 10)
                                    .bits(256, 10)
                                    .bits(256, 10)
                                    .bits(256, 10)
                                    .bits(255, 20)
                                    .bits(0, 20);

    expectHalves(shapes + halfClip + place({1, 2}), Qt::red, Qt::white);
    // The shift of 1000 twips is 50 pixels, which brings the blue half to the right, outside the
    // mask's depths.
    expectHalves(shapes + halfClip + place({1, 2}) + place({2, 3, {.tx = 1000}}), Qt::red,
                 Qt::blue);
    // The placing order is the reverse of the depths, and removal goes by depth, so the red shape
    // goes and the blue one stays.
    expectHalves(
        shapes + place({2, 2}) + place({1, 1}) + tag(Tag::removeObject2, BitWriter().u16(1)),
        Qt::blue, Qt::white);
    expectHalves(shapes + defineSprite(3, place({1, 1}) + place({2, 2})) + place({3, 1}) +
                     tag(Tag::placeObject2, noRedMoreGreen),
                 Qt::cyan, Qt::green);
    // The script tag must be skipped, and what is placed after the first showFrame belongs to a
    // later frame.
    expectHalves(tag(Tag::setBackgroundColor, BitWriter().u8(0).u16(0)) +
                     tag(Tag(12), BitWriter().bytes("a script")) + shapes + place({2, 1}) +
                     tag(Tag::showFrame, {}) + place({1, 2}),
                 Qt::blue, Qt::black);
    // A mask without content hides everything under it instead of masking nothing.
    expectHalves(
        shapes + defineSprite(3, "") + place({.id = 3, .depth = 1, .clipDepth = 2}) + place({1, 2}),
        Qt::white, Qt::white);
}

TEST(PageDrawing, ReadsEveryKindOfBitmap) {
    const auto shown = [](float width) {
        // Stretches the picture over the page's 2000 twips: at width 4 a picture pixel takes 500
        // twips, or 25 page pixels.
        return defineShape(2, {box(0, 0, 100, 100),
                               PictureFill{1, {.a = 2000 / width, .d = 2000 / width}}}) +
               place({2, 1});
    };
    // Four by four, with the left half of one pixel and the right half of another.
    const auto lossless = [&](Tag kind, int format, const std::string& palette,
                              const std::string& left, const std::string& right) {
        BitWriter body = BitWriter().u16(1).u8(format).u16(4).u16(4);
        // The palette size is stored less one, so 1 means two colours.
        if (!palette.empty()) body.u8(1);
        // Rows are padded to four bytes in this format; four pixels of one, two or four bytes need
        // no padding.
        const std::string row = left + left + right + right;
        return tag(kind, body.bytes(deflated(palette + row + row + row + row))) + shown(4);
    };
    using namespace std::string_literals;
    // The s suffix keeps the zero bytes, at which a plain literal would end.
    expectHalves(lossless(Tag::defineBitsLossless, 3, "\xff\0\0\0\0\xff"s, "\0"s, "\1"), Qt::red,
                 Qt::blue);
    // Five bits a channel with the high byte first: 7c00 is full red and 001f is full blue.
    expectHalves(lossless(Tag::defineBitsLossless, 4, "", "\x7c\0"s, "\0\x1f"s), Qt::red, Qt::blue);
    expectHalves(lossless(Tag::defineBitsLossless, 5, "", "\0\xff\0\0"s, "\0\0\0\xff"s), Qt::red,
                 Qt::blue);
    // The colours are already multiplied by alpha. 80 00 00 80 is half-clear blue: over white, 127
    // is left in each channel and 128 is added to blue, giving (127, 127, 255).
    expectHalves(lossless(Tag::defineBitsLossless2, 5, "", "\xff\xff\0\0"s, "\x80\0\0\x80"s),
                 Qt::red, {127, 127, 255});

    const std::string jpeg = jpegOf(plain({16, 16}, Qt::red));
    // Cuts the file at its baseline frame header. The tables in front of it go into jpegTables and
    // the rest into defineBits, each with its own start or end marker, so the picture decodes only
    // when both are joined.
    const size_t frame = jpeg.find("\xff\xc0");
    expectHalves(
        tag(Tag::jpegTables, BitWriter().bytes(jpeg.substr(0, frame) + "\xff\xd9")) +
            tag(Tag::defineBits, BitWriter().u16(1).bytes("\xff\xd8" + jpeg.substr(frame))) +
            shown(16),
        Qt::red, Qt::red);

    std::string alpha;
    // The left eight pixels of each row are opaque and the right eight clear, so the page's white
    // shows on the right.
    for (int row = 0; row < 16; ++row) alpha += std::string(8, '\xff') + std::string(8, '\0');
    expectHalves(defineJpegWithAlpha(1, jpeg, alpha) + shown(16), Qt::red, Qt::white);
}

TEST(PageDrawing, BoxesThatMeetLookAsOne) {
    const std::string alpha = '\xfe' + std::string(399, '\xff'); // as at a smooth outline
    const std::string picture = defineJpegWithAlpha(99, jpegOf(plain({20, 20}, Qt::blue)), alpha);
    const auto boxes = [&](bool isPicture, int count, float gap) {
        std::string page = picture;
        // 60.09 does not divide into whole pixels: three cells are 20.03 wide, so the seams fall
        // between pixels.
        const float size = 60.09f / float(count);
        for (int i = 0; i < count * count; ++i) {
            const float x = 20 + size * float(i % count), y = 20 + size * float(i / count);
            Shape cell{box(x, y, x + size - gap, y + size - gap), blue};
            // The picture has 20 pixels a side, so size twips for each of them cover size page
            // pixels.
            if (isPicture) cell.fill = PictureFill{99, {size, 0, 0, size, 20 * x, 20 * y}};
            // 7 and 9 share no factor, so the nine cells get nine different depths in a scattered
            // order, and neighbours are not drawn one after the other.
            page += defineShape(i + 1, cell) + place({i + 1, i * 7 % (count * count) + 1});
        }
        return pageOf(page);
    };
    for (const bool isPicture : {false, true}) {
        for (const int size : {77, 100, 137, 331}) {
            SCOPED_TRACE(testing::Message() << isPicture << " " << size);
            const QImage one = drawn(boxes(isPicture, 1, 0), {size, size});
            const auto differs = [&](float gap) {
                return unlike(drawn(boxes(isPicture, 3, gap), {size, size}), one, 20);
            };
            // The share allows fewer than ten pixels: four seams have eight outer ends.
            EXPECT_LT(differs(0), 10. / (size * size)) << "only at the outer ends of the seams";
            // The opposite check: a real gap of half a unit must stay visible in more than 2 *
            // size pixels, so closing seams may not go that far.
            EXPECT_GT(differs(0.5), 2. / size) << "a gap stays";
        }
    }
}

TEST(PageDrawing, BoxesThatMeetBringNoLinesOfTheirOwn) {
    const auto line = [](const std::string& tags) {
        const QImage image = drawn(pageOf(tags));
        std::vector<QColor> pixels;
        for (int x = 12; x < 88; ++x) pixels.push_back(image.pixelColor(x, 50));
        return pixels;
    };
    const auto cells = [](auto fill) {
        // The common edge at 50.3 cuts through a pixel, where two smoothed edges would let the
        // ground shine through.
        return defineShape(1, {box(10, 10, 50.3f, 90), fill}) + place({1, 1}) +
               defineShape(2, {box(50.3f, 10, 90, 90), fill}) + place({2, 2});
    };
    const std::string shadow =
        defineJpegWithAlpha(99, jpegOf(plain({20, 20}, Qt::red)), std::string(400, '\x80'));
    for (const auto& page : {cells(page::Colour{255, 0, 0, 128}),
                             shadow + cells(PictureFill{99, {.a = 100, .d = 100}})})
        for (const QColor pixel : line(page)) EXPECT_NEAR(pixel.green(), 127, 16);

    page::Path bars = box(10, 20, 50.3f, 90); // of a histogram
    // Both bars belong to one path and differ in height. No blue from the cells below may show
    // where they touch.
    bars.addRect(inTwips(50.3f, 10, 90, 90));
    for (const QColor pixel : line(cells(blue) + defineShape(3, {bars, red}) + place({3, 3})))
        EXPECT_LT(distance(pixel, Qt::red), 12);

    // Draws the same page from shapes that are scale times larger and placed at 1 / scale. Such
    // factors, 1/3 for example, are not exact, and the edges must still land on the same pixels.
    for (int scale = 2; scale < 30; ++scale) {
        const auto size = float(scale);
        const page::Matrix back{.a = 1 / size, .d = 1 / size};
        const auto pixels =
            line(defineShape(1, {box(0, 0, 30 * size, 100 * size), red}) + place({1, 1, back}) +
                 defineShape(2, {box(60.4f * size, 0, 100 * size, 100 * size), blue}) +
                 place({2, 2, back}) +
                 defineShape(3, {box(30 * size, 0, 60.4f * size, 100 * size), blue}) +
                 place({3, 3, back}));
        // Pixels start at x = 12, so 17 and 18 are the columns 29 and 30 beside the edge at 30,
        // and 48 is column 60, where the two blue boxes meet at 60.4.
        EXPECT_EQ(pixels[17], QColor(Qt::red)) << scale;
        EXPECT_EQ(pixels[18], QColor(Qt::blue)) << scale;
        EXPECT_EQ(pixels[48], QColor(Qt::blue)) << scale;
    }
}

TEST(PageDrawing, StraightStrokesAndMasksStaySmoothBesideBoxes) {
    const std::string ground = defineShape(1, {box(0, 0, 100, 100), blue}) + place({1, 1});
    // Adds up the red share of the pixels, which gives the red area in pixels, partly covered ones
    // included.
    const auto redIn = [&](const std::string& tags) {
        const QImage image = drawn(pageOf(ground + tags));
        double sum = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) sum += qRed(image.pixel(x, y)) / 255.;
        return sum;
    };
    for (const float at : {10.f, 10.3f, 10.6f, 10.9f}) {
        page::Path letter = box(at, at, at + 30, at + 30);
        letter.addRect(inTwips(at + 2.5f, at + 2.5f, at + 27.5f, at + 27.5f));
        // 30 * 30 less the hole of 25 * 25 is 275. Strokes rounded to 2 or 3 pixels would give 224
        // or 324.
        EXPECT_NEAR(redIn(defineShape(2, {letter, red}) + place({2, 2})), 275, 5) << at;

        page::Path slope = box(0, 0, 0, 0);
        slope.moveTo({0, 20 * at});
        // The edge falls by 2 twips, a tenth of a pixel, over the whole width. That adds a
        // triangle of 5 pixels to 100 * at, so 10.3 gives 1035; a mask rounded to whole rows would
        // miss it.
        slope.lineTo({2000, 20 * at + 2});
        slope.lineTo({2000, 0});
        slope.lineTo({0, 0});
        slope.lineTo({0, 20 * at});
        EXPECT_NEAR(
            redIn(defineShape(2, {slope, red}) + defineShape(3, {box(0, 0, 100, 100), red}) +
                  place({.id = 2, .depth = 2, .clipDepth = 3}) + place({3, 3})),
            100 * at + 5, 5)
            << at;
    }
}

TEST(PageDrawing, PhotosFromACameraShareTheRoomThatThereIs) {
    // At four bytes a pixel one such photo takes 48 MB, and the four together 192 MB.
    QImage photo = plain({4000, 3000}, Qt::red);
    QPainter(&photo).fillRect(2000, 0, 2000, 3000, Qt::blue);
    const std::string jpeg = jpegOf(photo);
    std::string page, alpha(size_t{4000} * 3000, '\xff');
    for (int id = 1; id <= 4; ++id) {
        page += id == 4 ? defineJpegWithAlpha(id, jpeg, alpha) : defineJpeg(id, jpeg);
        const auto top = float(25 * id - 25);
        // Half a twip for each of 4000 pixels fills the width, and 500 twips of height make a
        // strip of 25 pixels. The change of colour at 2000 thus falls on x = 50.
        page += defineShape(10 + id, {box(0, top, 100, top + 25),
                                      PictureFill{id, {0.5f, 0, 0, 500.f / 3000, 0, 20 * top}}}) +
                place({10 + id, id});
    }
    const QImage image = drawn(pageOf(page, false));
    for (const int y : {12, 37, 62, 87}) {
        // Two pixels beside the change of colour the picture must still be sharp, even if it was
        // reduced to save room.
        EXPECT_LT(distance(image.pixel(48, y), Qt::red), 12) << y;
        EXPECT_LT(distance(image.pixel(51, y), Qt::blue), 12) << y;
    }
}

TEST(PageDrawing, ShowsAButtonAsItLooksAtRest) {
    // Bits of a button record's state byte; filtered is the up state together with the flag for a
    // list of filters.
    enum { up = 1, over = 2, touched = 8, filtered = 0x11 };
    const std::string shapes =
        defineShape(1, {box(0, 0, 50, 100), red}) + defineShape(2, {box(0, 0, 100, 100), blue});
    const auto record = [](BitWriter& out, int states, int id, int depth) -> BitWriter& {
        return out.u8(states).u16(id).u16(depth).matrix({});
    };
    BitWriter first, second;
    record(record(first.u16(3), up, 1, 2), over | touched, 2, 1).u8(0);
    // The filter list has to be read to its exact end, or the records behind it are taken from the
    // wrong place. Each record here also carries a colour change, the u8(0) after it.
    record(second.u16(3).u8(0).u16(0), filtered, 2, 1).u8(0).u8(1).u8(1).u32(0).u32(0).u8(0);
    record(record(second, up, 1, 2).u8(0), over | touched, 2, 3).u8(0).u8(0);
    // The blue shape belongs to other states than up, so the right half stays white. In the second
    // button blue is also an up record, below the red one, while its copy at depth 3 would hide
    // the red if drawn.
    expectHalves(shapes + tag(Tag::defineButton, first) + place({3, 1}), Qt::red, Qt::white);
    expectHalves(shapes + tag(Tag::defineButton2, second) + place({3, 1}), Qt::red, Qt::blue);
}

TEST(PageDrawing, PicturesEndWithTheirOwnColourAndGradientsKeepTheirs) {
    QImage photo = plain({40, 40}, Qt::red);
    QPainter(&photo).fillRect(0, 20, 40, 20, Qt::blue);
    // The curved right side keeps the outline from being a plain box.
    page::Path round = box(10, 10, 80, 90);
    round.moveTo({1600, 200});
    round.curveTo({1900, 1000}, {1600, 1800});
    round.lineTo({1600, 200});
    const QImage image = drawn(
        pageOf(defineJpeg(1, jpegOf(photo)) +
               defineShape(2, {round, PictureFill{1, {40, 0, 0, 40, 200, 200}}}) + place({2, 1})),
        {333, 333});
    // At 3.33 pixels a unit the picture spans 33.3 to 299.7, so 34 and 298 are the outermost rows
    // that lie fully inside. Blending with the opposite edge of the picture would bring blue to
    // the top or red to the bottom.
    for (int x = 40; x < 260; ++x) {
        EXPECT_LT(qBlue(image.pixel(x, 34)), 30) << x;
        EXPECT_LT(qRed(image.pixel(x, 298)), 30) << x;
    }

    // A gradient is 32768 units wide around 0, so this matrix spreads it over the page's 2000
    // twips. In the middle it is (255, 127, 127) at half alpha, which leaves 191 of green over
    // white. Blending colours already multiplied by alpha would give about 128.
    const page::Gradient fromClear{{2000.f / 32768, 0, 0, 1, 1000, 0},
                                   {{0, {255, 255, 255, 0}}, {1, red}}};
    EXPECT_NEAR(
        qGreen(drawn(pageOf(defineShape(1, {box(0, 0, 100, 100), fromClear}) + place({1, 1})))
                   .pixel(50, 50)),
        191, 4);
}

struct Shaped {
    double share; // of the box
    // One point that the path must cover and one that it must not, in units of the 100 by 100 box.
    QPoint inside, outside;
};

void expectShape(const page::Path& path, const Shaped& expected) {
    const QImage image = painted({320, 320}, [&](page::Canvas& canvas) {
        canvas.clear({});
        canvas.fillPath({&path, {.a = 3.2f, .d = 3.2f}}, red, {});
    });
    // Shrinking the image smoothly to one pixel averages it, so the red that is left is the
    // covered share.
    EXPECT_NEAR(
        image.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixelColor(0, 0).redF(),
        expected.share, 0.02);
    EXPECT_GT(qRed(image.pixel(expected.inside * 3.2)), 200);
    EXPECT_LT(qRed(image.pixel(expected.outside * 3.2)), 50);
}

TEST(PageEffects, TransitionsCoverTheirPartsAfterAQuarter) {
    // The shares follow from the quarter: CoverLeftDown leaves 0.75 * 0.75 = 0.56, and BoxOut
    // lacks a middle of 0.25 * 0.25, so 0.94 remains. The points tell apart directions that have
    // the same share.
    const std::pair<const char*, Shaped> covers[]{{"BlindsHorizontal", {0.75, {0, 5}, {5, 0}}},
                                                  {"BoxIn", {0.56, {50, 50}, {5, 50}}},
                                                  {"BoxOut", {0.94, {5, 50}, {50, 50}}},
                                                  {"CheckerboardAcross", {0.375, {15, 1}, {11, 5}}},
                                                  {"CombVertical", {0.75, {2, 5}, {7, 5}}},
                                                  {"CoverLeftDown", {0.56, {5, 95}, {5, 5}}},
                                                  {"CoverRight", {0.75, {95, 5}, {5, 5}}},
                                                  {"SplitVerticalOut", {0.25, {50, 5}, {5, 50}}},
                                                  {"StripsLeftDown", {0.47, {5, 95}, {95, 5}}},
                                                  {"StripsRightDown", {0.41, {95, 95}, {5, 5}}},
                                                  {"Wedge", {0.75, {50, 95}, {45, 5}}},
                                                  {"Wheel1Spoke", {0.75, {45, 5}, {55, 5}}},
                                                  {"Wheel2Spoke", {0.75, {55, 95}, {45, 95}}}};
    for (const auto& [name, shape] : covers) {
        SCOPED_TRACE(name);
        expectShape(page::transitionCover(*page::transitionNamed(name), {0, 0, 100, 100}, 0.25, 4),
                    shape);
    }
}

TEST(PageEffects, MasksShowTheirPartsHalfWay) {
    // Half way, Box lacks a middle of 0.5 * 0.5 and Plus lacks four corners of the same total, so
    // both show 0.75 and the points decide between them. Dissolve and RandomBars are checked at
    // fixed points too, so their patterns must come out alike on every run.
    const std::tuple<const char*, const char*, Shaped> masks[]{
        {"Blinds", "Vertical", {0.5, {2, 7}, {7, 2}}},
        {"Box", "In", {0.75, {5, 50}, {50, 50}}},
        {"Checkerboard", "", {0.25, {5, 2}, {5, 7}}},
        {"Strips", "", {0.82, {95, 95}, {5, 5}}},
        {"Split", "Out", {0.5, {5, 50}, {50, 5}}},
        {"Dissolve", "", {0.125, {86, 11}, {17, 27}}},
        {"Wedge", "", {0.5, {5, 40}, {5, 60}}},
        {"Plus", "", {0.75, {50, 50}, {5, 5}}},
        {"RandomBars", "", {0.55, {1, 50}, {6, 50}}}};
    for (const auto& [type, direction, shape] : masks) {
        SCOPED_TRACE(type);
        expectShape(page::effectMask(*page::maskOf(type, direction), {0, 0, 100, 100}, 0.5), shape);
    }
}

} // namespace
