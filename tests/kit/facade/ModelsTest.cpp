/*
 * Checks the conversions of OVConverter between the room's records and the facade's models.
 * Annotations and votes go there and back: annotations are compared by their encoded bytes, so
 * that what would be sent is what counts, votes field by field. The other tests look at one
 * direction and at values that need a decision, such as damaged text or unknown bits.
 */
#include <gtest/gtest.h>

#include "kit/facade/models/OVConverter.h"
#include "kit/room/doc/DocMessages.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/vote/CVoteGroup.h"

namespace {

using namespace OVConverter;

TEST(Models, AUserHasOneRoleAndAlwaysAName) {
    // The lowest bit wins here: 0x9 is 1 and 8 and gives 1, 0x18 is 8 and 16 and gives 8. 0x20 is
    // no role of its own and falls back to 8.
    for (const auto& [bits, role] :
         {std::pair{0x9u, 1}, {0x6, 2}, {0x18, 8}, {0x10, 16}, {0x20, 8}})
        EXPECT_EQ(int(convertFromRoleType(bits)), role) << bits;

    UserInfo record;
    // Ends within a three-byte UTF-8 character; the name becomes empty, but not null.
    record.name = "cut \xE5\xB0";
    record.status = 0x8004;
    const auto user = convertFromUserInfo(record);
    EXPECT_TRUE(user.userName.isEmpty() && !user.userName.isNull());
    EXPECT_TRUE(user.isHandup && user.isMicrophoneOpen && !user.hasMicrophone && !user.isOrganizer);
}

TEST(Models, ChatDecodesItsFewEntitiesInTurn) {
    OVChatMessage message;
    // The ampersand is decoded before the quote, so the first entity is resolved twice, while the
    // one for < is left as it is.
    message.setText("&amp;quot;a&nbsp;&#47;&#92;&#39;<br>&amp;lt;");
    message.setRichText({});
    EXPECT_EQ(message.text().toStdString(), "\"a /\\' &lt;");
    EXPECT_TRUE(message.richText().isNull());
}

TEST(Models, ShapesKeepTheirAreaAndColourAndPagesTheirFirstOfAnId) {
    KtAnnoCircle circle;
    // The corners (10, 20) and (30, 5) come upside down and are put in order: 20 wide and 15 high
    // from (10, 5).
    circle.box = {10, 20, 30, 5};
    // Red is in the lowest byte: 00, 80 and FF from there give 0, 128 and 255; the top byte has no
    // effect.
    circle.color = 0x77FF8000;
    const auto model = convertFromAnno(circle);
    ASSERT_TRUE(model->as<OVAnnoCircle>());
    EXPECT_EQ(model->as<OVAnnoCircle>()->rect, QRectF(10, 5, 20, 15));
    EXPECT_EQ(model->as<OVAnnoCircle>()->lineColor, QColor(0, 128, 255));

    KtDocument document;
    document.pages.resize(2);
    document.pages[0].bytes = share("first");
    EXPECT_EQ(*convertFromKtDoc(document)->pages.at(0)->pageData, "first");
}

template <class... Annos>
void expectToComeBack(const Annos&... annos) {
    const auto expectOne = [](const auto& anno) {
        EXPECT_EQ(encodeAnno(*convertFromOVAnno(*convertFromAnno(anno))), encodeAnno(anno))
            << typeid(anno).name();
    };
    (expectOne(annos), ...);
}

TEST(Models, AnAnnotationIsTheSameAfterItsWayThereAndBack) {
    const auto shape = [](auto anno) {
        anno.id = 5;
        anno.docId = 6;
        anno.pageId = 7;
        anno.box = {10, 20, 30, 5};
        anno.color = 0x8040FF;
        if constexpr (requires { anno.lineSize; }) anno.lineSize = 9;
        return anno;
    };
    KtAnnoPointerEx pointer;
    pointer.point = {3, 4};
    pointer.pointerType = 1;
    KtAnnoFreepenEx stroke;
    stroke.points = {{1, 2}, {3, 4}};
    stroke.stepType = STROKE_START;
    KtAnnoLineEx arrow = shape(KtAnnoLineEx());
    arrow.lineType = 2;
    KtAnnoText words;
    words.box = {10, 20, 10, 20};
    words.text = "极限";
    words.fontSize = 20;
    KtAnnoCleaner cleaner;
    cleaner.removedId = 8;
    expectToComeBack(shape(KtAnnoCircle()), shape(KtAnnoRect()), shape(KtAnnoLine()), arrow, words,
                     pointer, stroke, cleaner);
}

TEST(Models, WhatIsDerivedFromAnAnnotationIsSentAsThat) {
    // Both derive from model classes. Arrow still counts as its base, whereas Unknown, though its
    // type says Line, fits no class that can be converted and gives null.
    struct Arrow : OVAnnoLineEx {};
    struct Unknown : OVAnnoStroked {
        Unknown() : OVAnnoStroked(AnnoType::Line) {}
    };
    Arrow arrow;
    arrow.lineType = OVAnnoLineEx::Arrow;
    EXPECT_EQ(encodeAnno(*convertFromOVAnno(arrow)),
              encodeAnno(*convertFromOVAnno(static_cast<OVAnnoLineEx>(arrow))));
    EXPECT_FALSE(convertFromOVAnno(Unknown()));
}

TEST(Models, AVoteIsTheSameAfterItsWayThereAndBack) {
    const CVoteAnwser option{.correct = true, .total = 1, .id = "o", .users = {UserId{9}}};
    const CVoteGroup vote{.published = true,
                          .id = "v",
                          .questions = {{.score = 5, .type = "multi", .options = {option}},
                                        {.essayAnswer = "极限", .type = "text"},
                                        {.type = "unheard of"}}};
    const auto back = convertFromInvestigation(convertFromVoteGroup(vote));

    ASSERT_EQ(back.questions.size(), 3u);
    EXPECT_TRUE(back.published && !back.finished && back.questions[0].options.at(0).correct);
    EXPECT_EQ(back.questions[0].options[0].users, option.users);
    // A type that isn't known comes back as single.
    EXPECT_EQ(back.questions[0].type + back.questions[1].type + back.questions[2].type,
              "multitextsingle");
    EXPECT_EQ(back.questions[1].essayAnswer, "极限");
}

} // namespace
