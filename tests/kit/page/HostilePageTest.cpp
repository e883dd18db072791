#include "Probe.h"
#include "kit/page/swf/Bitmaps.h"
#include "kit/page/swf/PageFile.h"

using namespace slides;
using page::Tag;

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
            EXPECT_GE(drawn, std::exchange(before, drawn)) << size;

            std::string damaged = whole;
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
    for (int id = 2; id < 60; ++id)
        doubling += defineSprite(id, place({id - 1, 1}) + place({id - 1, 2}));
    for (int id = 2; id < 20'000; ++id) {
        chain += defineSprite(id, place({id - 1, 1}));
        clips += place({.id = 1, .depth = id, .clipDepth = 60'000});
    }
    EXPECT_LT(thingsDrawn(pageOf(doubling + place({59, 1}))), 50'000);
    EXPECT_LE(thingsDrawn(pageOf(chain + place({19'999, 1}))), 1);
    EXPECT_EQ(thingsDrawn(pageOf(clips + place({1, 30'000}))), 1);
}

TEST(HostilePage, LosesAShapeThatWouldTakeAMinuteToFill) {
    page::Path scribble;
    scribble.moveTo({});
    for (int i = 0; i < 7000; ++i) scribble.lineTo({float(i * 37 % 2000), float(i % 2 * 2000)});
    EXPECT_EQ(thingsDrawn(
                  pageOf(defineShape(2, {scribble, red}) + place({2, 1}) + square + place({1, 2}))),
              1);
}

TEST(HostilePage, GetsNoMemoryForWhatItOnlyClaims) {
    const std::string zeros = deflated(std::string(1 << 20, '\0'));
    EXPECT_EQ(page::inflated(zeros, 1000).size(), 1000);

    page::Allowance allowance;
    const std::string lossless = BitWriter().u8(5).u16(65535).u16(65535).bytes(zeros).written();
    page::BitReader in(lossless);
    EXPECT_TRUE(page::readLossless(in, true, allowance).pixels.empty());

    std::string jpeg = sampleSlide("photo.jpg");
    jpeg.replace(jpeg.find("\xff\xc0") + 5, 4, "\xf0\xf0\xf0\xf0");
    EXPECT_EQ(page::readPage(jpeg), nullptr);

    std::string longer = pageOf(square + place({1, 1}));
    longer.replace(4, 4, "\xff\xff\xff\xff");
    EXPECT_EQ(thingsDrawn(longer), 1);
}

} // namespace
