/*
 * Builds pages that are cut off, damaged, deeply nested or overloaded, opens them in the player
 * and counts what is drawn. thingsDrawn() takes a new Probe for each page, so none affects the
 * next. The tests hold two bounds against each other: a costly page must stay below a limit, while
 * an ordinary one keeps all it has. The last test mostly calls the readers beneath the player,
 * with data that claims more than it holds.
 */
#include "Probe.h"
#include "kit/page/swf/Bitmaps.h"
#include "kit/page/swf/PageFile.h"

using namespace slides;

namespace {

const std::string square = defineShape(1, {box(0, 0, 10, 10), red});

size_t thingsDrawn(const std::string& page) {
    Probe view;
    view.player->OpenFile(page, "", 1);
    return view.draw().size();
}

TEST(HostilePage, IsDrawnAsFarAsItGoesWhereverItIsCutOrDamaged) {
    const std::string tags = square + place({1, 1}) + defineFont(2, {{'a', box(0, 0, 500, 500)}}) +
                             defineText(3, {2, 200, red, {}, {{0, 100}, {0, 100}}}) +
                             defineSprite(4, place({3, 1})) + place({4, 2, {}, "name"});
    for (const bool compressed : {false, true}) {
        const std::string whole = pageOf(tags, compressed);
        size_t before = 0;
        for (size_t size = 8; size <= whole.size(); ++size) {
            const size_t drawn = thingsDrawn(whole.substr(0, size));
            // exchange() hands back the count of the next shorter cut and stores this one, so a
            // longer piece may never draw less. After the loop, before is the count for the whole
            // page: the square and two letters.
            EXPECT_GE(drawn, std::exchange(before, drawn)) << size;

            std::string damaged = whole;
            // Damage has no right count; opening and drawing only have to come to an end.
            damaged[size - 1] = '\xff';
            thingsDrawn(damaged);
        }
        EXPECT_EQ(before, 3);
    }
}

TEST(HostilePage, CannotMultiplyItselfThroughSpritesOrClips) {
    EXPECT_EQ(thingsDrawn(
                  pageOf(square + defineSprite(2, place({1, 1}) + place({2, 2})) + place({2, 1}))),
              1);

    std::string doubling = square, chain = square, clips = square + place({1, 1});
    // Each sprite places the one before it twice, so number 59 would hold 2^58 squares.
    for (int id = 2; id < 60; ++id)
        doubling += defineSprite(id, place({id - 1, 1}) + place({id - 1, 2}));
    for (int id = 2; id < 20'000; ++id) {
        chain += defineSprite(id, place({id - 1, 1}));
        clips += place({.id = 1, .depth = id, .clipDepth = 60'000});
    }
    EXPECT_LT(thingsDrawn(pageOf(doubling + place({59, 1}))), 50'000);
    EXPECT_LE(thingsDrawn(pageOf(chain + place({19'999, 1}))), 1);
    // All 19,998 clips reach over depth 30,000, and only one of the two squares is drawn.
    EXPECT_EQ(thingsDrawn(pageOf(clips + place({1, 30'000}))), 1);
}

page::Path waves(int periods) {
    page::Path path;
    path.moveTo({0, 1000});
    for (int i = 1; i <= 2 * periods; ++i) {
        const float x = 1000.f * float(i) / float(periods);
        // A curve's middle lies halfway between its control point and the 1000 of its ends, so the
        // crests reach 100 and 1900. The number of periods must not be zero, as it divides here.
        path.curveTo({x - 500.f / float(periods), i % 2 ? -800.f : 2800.f}, {x, 1000});
    }
    return path;
}

TEST(HostilePage, KeepsEveryOrdinaryDrawing) {
    for (const auto& [width, count] :
         {std::pair(0.f, 5000), {1.f, 5000}, {20.f, 200}, {60.f, 200}}) {
        std::string lines = defineShape(1, {waves(120), {}, Line{width, red}}) + place({1, 1});
        for (int id = 2; id <= count; ++id) {
            page::Path line;
            line.moveTo({float(id % 500), 0});
            line.lineTo({float(id % 500) + 1500, 2000});
            lines += defineShape(id, {line, {}, Line{width, red}}) + place({id, id});
        }
        EXPECT_EQ(thingsDrawn(pageOf(lines)), count) << width;
    }
}

TEST(HostilePage, LosesOnlySomeOfWhatTakesMost) {
    page::Path scribble;
    scribble.moveTo({});
    for (int i = 0; i < 7000; ++i) scribble.lineTo({float(i * 37 % 2000), float(i % 2 * 2000)});
    std::string strokes, sprites;
    for (int depth = 1; depth <= 300; ++depth) {
        strokes += place({2, depth, {.tx = float(depth)}});
        // Each of the 300 copies of sprite 3 holds 300 strokes, 90,000 in all from a short page.
        // Depth 1 belongs to the blue box, hence depth + 1.
        sprites += place({3, depth + 1, {.ty = float(depth)}});
    }
    std::string scribbles;
    for (int depth = 400; depth < 500; ++depth) scribbles += place({4, depth});
    const std::string shapes = square + defineShape(2, {waves(1), {}, Line{20, red}}) +
                               defineSprite(3, strokes) + defineShape(4, {scribble, red}) +
                               defineShape(5, {box(0, 0, 100, 100), blue});
    const std::string page = shapes + place({5, 1}) + place({1, 1000});

    for (const std::string& dear : {scribbles, sprites}) {
        Probe view;
        view.player->OpenFile(pageOf(page + dear), "", 1);
        const auto& drawn = view.draw();
        EXPECT_GT(drawn.size(), 2);
        EXPECT_LT(drawn.size(), 5000);
        // The blue box lies below the costly part and the red square above it, so both must
        // survive whatever is left out between them.
        EXPECT_EQ(drawn.front().box.width(), 100);
        EXPECT_EQ(drawn.back().box.width(), 10);
    }
}

TEST(HostilePage, MayFillItselfWithColoursMoreOftenThanWithGradients) {
    const page::Gradient gradient{{}, {{0, red}, {1, blue}}};
    std::string places;
    for (int depth = 1; depth <= 3000; ++depth) places += place({1, depth});
    const page::Path sheet = box(0, 0, 100, 100);
    EXPECT_EQ(thingsDrawn(pageOf(defineShape(1, {sheet, red}) + places)), 3000);
    EXPECT_LT(thingsDrawn(pageOf(defineShape(1, {sheet, gradient}) + places)), 1000);
}

TEST(HostilePage, GetsNoMemoryForWhatItOnlyClaims) {
    const std::string zeros = deflated(std::string(1 << 20, '\0'));
    // The data would unpack to 1,048,576 bytes, but the limit ends it at 1000.
    EXPECT_EQ(page::inflated(zeros, 1000).size(), 1000);

    page::Allowance allowance;
    // Claims over four billion pixels with only a million bytes behind them.
    const std::string lossless = BitWriter().u8(5).u16(65535).u16(65535).bytes(zeros).written();
    page::BitReader in(lossless);
    EXPECT_TRUE(page::readLossless(in, true, allowance).pixels.empty());

    std::string jpeg = sampleSlide("photo.jpg");
    // The start-of-frame marker is followed by two bytes of length and one of precision, so height
    // and width begin 5 bytes from its start. Both become 0xf0f0, which is 61680.
    jpeg.replace(jpeg.find("\xff\xc0") + 5, 4, "\xf0\xf0\xf0\xf0");
    EXPECT_EQ(page::readPage(jpeg), nullptr);

    std::string longer = pageOf(square + place({1, 1}));
    // Bytes 4 to 7 state the length of the page, and an exaggerated one must not keep it from
    // being drawn.
    longer.replace(4, 4, "\xff\xff\xff\xff");
    EXPECT_EQ(thingsDrawn(longer), 1);
}

} // namespace
