/*
 * Lays out short styled texts and checks the lines, runs, boxes and positions that come out, then
 * how a Label sizes itself by them. Most expected numbers follow from the ten points of a Chinese
 * character: a width of 31 holds three of them, one of 51 holds five. A layout is made in one step
 * from a StyledText, a width and an optional number of lines, and is then asked. The last test
 * draws through the shared window and has to clear it again.
 */
#include "platform/view/text/TextLayout.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <numeric>

#include "platform/view/base/Window.h"
#include "platform/view/text/Label.h"
#include "support/Figures.h"
#include "support/Hands.h"

namespace ui {
namespace {

// A Chinese character of this font is 10 points wide.
const QFont font = systemFont(10);

TEST(TextLayoutTest, BreaksLinesAndCutsTheLast) {
    struct Case {
        QString text;
        double width;
        int most;
        std::string lengths; // of the lines, "…" included
        bool cut;
    };
    // A width of 0 sets no limit, and neither does a most of 0. Lengths count the characters that
    // end a line: "一二\n" is 3, a word keeps the space behind it, and \r\n is one break of two
    // characters. Brackets stay together with the spaces between them: at 61 six characters would
    // fit, yet the line breaks after three. An empty text has no lines.
    const Case cases[] = {
        {"一二三四五六七", 31, 0, "3, 3, 1", false},
        {"一二三四五六七", 0, 1, "7", false},
        {"一二三四五六七", 31, 2, "3, 3", true},
        {"一二\n三", 100, 0, "3, 1", false},
        {"一二\n三", 100, 1, "3", true},
        {"一\v二\f三\r四\u0085五\u2028六\u2029七\r\n八", 100, 0, "2, 2, 2, 2, 2, 2, 3, 1", false},
        {"一二\v三", 100, 1, "3", true},
        {"word wrapping", 45, 0, "5, 8", false},
        {"一二三（　　）", 61, 0, "3, 4", false},
        {"一二三(        )", 45, 0, "3, 10", false},
        {"", 31, 0, "", false},
    };
    for (const auto& [text, width, most, lengths, cut] : cases) {
        const TextLayout layout(StyledText(text, font), width, most);
        QStringList found;
        for (const auto& line : layout.lines()) found << QString::number(line.length);
        EXPECT_EQ(hands::joined(found), lengths) << text.toStdString();
        EXPECT_EQ(layout.isCut(), cut) << text.toStdString();
    }
}

/// Mixed ones: the mark is as wide as what stands before it wants, and joins a word.
TEST(TextLayoutTest, ATitleThatIsCutAlwaysSaysSo) {
    for (const char* text :
         {"2028考研英语一 Reading 真题精讲", "高等数学 Calculus I 强化班", "政治 “冲刺” 班",
          "A，B、C", "English vocabulary in 30 days", "👩‍❤️‍👨 情侣 😀😀 打卡",
          "第1讲  极限  (一)", "线性代数(A·B)⁻¹=B⁻¹A⁻¹", "CET-4/6 听力 listening：news",
          "It’s “fine”, 他说“好”。"}) {
        for (const double size : {10.0, 14.0, 16.5}) {
            for (double width = 2 * size; width < 300; width += 0.7) {
                for (const int lines : {1, 2}) {
                    const TextLayout layout(StyledText(text, systemFont(size)), width, lines);
                    const auto& last = layout.lines().back();
                    const auto& run = layout.runs().back();
                    // The length of a line counts the mark, so a mark that is counted but not
                    // among the runs would leave the two ends apart.
                    ASSERT_EQ(last.start + last.length, run.start + run.length)
                        << text << " in " << lines << " × " << width << ", " << size;
                    ASSERT_LE(last.width, width + 0.01) << text;
                }
            }
        }
    }
}

TEST(TextLayoutTest, ManySignsThatMakeOneCharacterAreLeftOutAtOnce) {
    const double before = processorMilliseconds();
    const TextLayout layout(StyledText(QString("🏻").repeated(200) + " :", font), 200, 1);
    EXPECT_TRUE(layout.isCut());
    EXPECT_LE(layout.size().width(), 200);
    EXPECT_LT(processorMilliseconds() - before, 3000) << "trying each width takes ten times that";
}

TEST(TextLayoutTest, QuotationMarksAreAsWideAsTheirLanguage) {
    // Positions count QChars from 0. The third text has an apostrophe that stays narrow beside
    // Chinese; in the fourth the marks around a, at 0 and 2, stay narrow while those around 一 are
    // wide.
    const struct {
        QString text;
        QList<int> wide; // positions of marks as wide as a Chinese character
    } cases[] = {
        {"It’s “fine”, ‘so’", {}},
        {"他说“好”。", {2, 4}},
        {"“OK”是It’s", {0, 3}},
        {"“a”\n“一”", {4, 6}},
    };
    for (const auto& [text, wide] : cases) {
        const TextLayout layout(StyledText(text, font), 0);
        QList<int> found;
        for (int i = 0; i < text.size(); ++i) {
            const bool isMark = QString("‘’“”").contains(text[i]);
            if (isMark && layout.rects(i, 1).front().width() > 9) found << i;
        }
        EXPECT_EQ(found, wide) << text.toStdString();
    }
}

TEST(TextLayoutTest, PicturesAmongTheLettersHaveColors) {
    // If a joined picture fell apart into its pieces, its string would no longer be as wide as two
    // faces.
    const auto width = [](const char* text) { return measure(text, font).width(); };
    for (const char* pictures : {"👩‍❤️‍👨🙋‍♀️", "1️⃣#️⃣", "1⃣☝🏽",
                                 "🏳️‍🌈🏴󠁧󠁢󠁥󠁮󠁧󠁿"})
        EXPECT_EQ(width(pictures), width("😀😀")) << pictures << " are two pictures";

    // A single one that is drawn with its outline takes all later ones away.
    for (const char* text : {"😀", "☀️", "❤", "⭐", "1️⃣", "↩", "😀"}) {
        // The same face comes first and last in the list, so it is drawn before and after the
        // others and shows whether one of them has spoiled it.
        StyledText outlined("", font);
        outlined.append(text, {.outline = Outline{Qt::gray, 0.02}});
        QImage image(20, 20, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        TextLayout(outlined, 0).draw(painter, {2, 2});
        painter.end();
        int colored = 0;
        // Walks the 20 × 20 pixels row by row. White, gray and black have no saturation, so a bare
        // outline doesn't count.
        for (int i = 0; i < 400; ++i) colored += image.pixelColor(i % 20, i / 20).saturation() > 60;
        EXPECT_GT(colored, 10) << text;
    }
}

TEST(TextLayoutTest, AWordWithoutEndTakesNoLongerThanOthersAndBreaksAsAShortOne) {
    const auto lengths = [](int letters) {
        std::vector<int> found;
        const TextLayout layout(StyledText("ab cd" + QString(letters, 'e') + " fg", font), 100);
        for (const auto& line : layout.lines()) found.push_back(line.length);
        return found;
    };
    const auto some = lengths(900);
    const double before = processorMilliseconds();
    const auto many = lengths(320'000);
    EXPECT_LT(processorMilliseconds() - before, 1000);
    ASSERT_GT(many.size(), some.size());
    // The last line of the short text is left out: its word ends there, where the longer text goes
    // on with more letters.
    EXPECT_TRUE(std::equal(some.begin(), some.end() - 1, many.begin()));
    EXPECT_EQ(std::accumulate(many.begin(), many.end(), 0), 320'008);
}

TEST(TextLayoutTest, KeepsParagraphsToOneLineWhenAsked) {
    const struct {
        LineBreak mode;
        int lines;
        int atStart; // the characters that are seen there
        int atEnd;
    } cases[] = {
        {LineBreak::Words, 4, 0, 2}, {LineBreak::Characters, 4, 0, 2}, {LineBreak::Clip, 2, 0, 2},
        {LineBreak::Head, 2, 0, 7},  {LineBreak::Tail, 2, 0, 2},       {LineBreak::Middle, 2, 0, 7},
    };
    // Position 9 is the 二 after eight characters and the break. At 31 points the wrapping modes
    // need three lines for the first paragraph, the others one. The points at 1 and 29 hit the
    // first and third place in the line: with Tail the third is the mark, which answers 2, while
    // Head and Middle end in 八 at 7.
    for (const auto& [mode, lines, atStart, atEnd] : cases) {
        StyledText text("一二三四五六七八\n二", font);
        text.lineBreak = mode;
        const TextLayout layout(text, 31);
        const double line = layout.lines()[0].origin.y();
        EXPECT_EQ(std::ssize(layout.lines()), lines) << int(mode);
        EXPECT_EQ(layout.positionAt({1, line}), atStart) << int(mode);
        EXPECT_EQ(layout.positionAt({29, line}), atEnd) << int(mode);
        EXPECT_EQ(layout.positionAt({1, layout.lines().back().origin.y()}), 9) << int(mode);
    }
}

TEST(TextLayoutTest, ShortensAParagraphThatHasDotsOfItsOwnOrNoRoomAtAll) {
    for (const auto mode : {LineBreak::Head, LineBreak::Tail, LineBreak::Middle}) {
        for (const double width : {1, 31}) {
            StyledText text("……………………", font);
            text.lineBreak = mode;
            // At a width of 1 not even the mark fits, so its 10 points may stand out; at 31 the
            // limit holds.
            EXPECT_LE(TextLayout(text, width).size().width(), std::max(width, 10.0)) << int(mode);
        }
    }
}

TEST(TextLayoutTest, FindsCharactersAndInlineBoxes) {
    StyledText text("一二", font);
    text.appendBox({30, 20}, 5).append("三四");
    // Two characters and the box take 20 + 30 = 50 of the 51 points, so 三 goes to the second line.
    // The box counts as one character, at 2, which makes 三 3 and 四 4.
    const TextLayout layout(text, 51);

    ASSERT_EQ(layout.lines().size(), 2u);
    ASSERT_EQ(layout.boxes().size(), 1u);
    const auto& box = layout.boxes()[0];
    const auto& line = layout.lines()[0];
    EXPECT_EQ(box.position, 2);
    EXPECT_NEAR(box.rect.x(), 20, 0.1);
    EXPECT_EQ(box.rect.size(), QSizeF(30, 20));
    EXPECT_EQ(box.rect.bottom(), line.origin.y() + 5);
    EXPECT_GE(line.ascent + line.descent, 20) << "the line makes room for it";

    const double second = layout.lines()[1].rect().center().y();
    EXPECT_EQ(layout.positionAt({15, line.rect().center().y()}), 1);
    EXPECT_EQ(layout.positionAt({15, second}), 4);
    EXPECT_EQ(layout.positionAt({45, second}), -1);
    // Positions 1 to 3 are 二, the box and 三: 10 + 30 points on the first line, 10 on the second.
    const auto rects = layout.rects(1, 3);
    ASSERT_EQ(rects.size(), 2u);
    EXPECT_NEAR(rects[0].width(), 40, 0.1);
    EXPECT_NEAR(rects[1].width(), 10, 0.1);
    EXPECT_LT(layout.rects(0, 2)[0].height(), 20) << "without the box beside it";
}

TEST(TextLayoutTest, AddsSpaceBetweenLinesAndLettersAndAligns) {
    StyledText text("一二三四", font);
    const double height = TextLayout(text, 21).size().height();
    text.lineSpacing = 7;
    // Two lines have one gap, so the spacing is added once.
    EXPECT_EQ(TextLayout(text, 21).size().height(), height + 7);
    text.setStyle(0, 4, {.kerning = 5});
    // The last character gets its kerning too: 4 × (10 + 5) = 60.
    EXPECT_NEAR(TextLayout(text, 0).size().width(), 60, 0.1);

    EXPECT_NEAR(TextLayout(StyledText("（　　）", font), 0).size().width(), 40, 0.1);

    StyledText centred("一", font);
    centred.alignment = Alignment::Center;
    EXPECT_NEAR(TextLayout(centred, 50).lines()[0].origin.x(), 20, 0.1);
}

TEST(LabelTest, ShowsAsManyLinesAsFitAndSizesItself) {
    Label label({0, 0, 50, 0}, "一二三四五六七八九", font);
    // A new label wants a single line and asks for all nine characters, though 50 points are
    // offered. With 0 lines it wraps instead.
    EXPECT_EQ(label.sizeThatFits({50, 0}).width(), 90);
    label.setLines(0);
    const double height = label.heightForWidth(50);
    EXPECT_EQ(label.sizeThatFits({50, 0}), QSizeF(50, height));
    EXPECT_LT(TextLayout(label.styledText(), 50, 1).size().height(), height);
}

TEST(LabelTest, LongTextsAreAsSharpAtTheirEndAsAtTheirStart) {
    auto& window = Window::shared();
    window.show({375, 667});
    const int lines = 500;
    auto* label = window.rootView()->add<Label>(QRectF(0, 0, 100, 0),
                                                QString("■\n").repeated(lines), systemFont(20));
    label->setLines(0);
    label->setHeight(label->heightForWidth(100));
    ASSERT_GT(label->height(), 2 * 4096);
    const double line = label->height() / lines;
    const auto shown = [&](int from) {
        // Moves the label up by whole lines, so the same five squares should stand at the top
        // wherever the picture starts.
        label->setY(-line * from);
        return window.picture(1).copy(0, 0, 100, int(line * 5));
    };
    const QImage start = shown(0);
    // Blank pictures would be equal too, so the first one has to show ink.
    EXPECT_LT(start.pixelColor(10, int(line / 2)).lightness(), 128);
    for (const int from : {168, 339, lines - 5}) EXPECT_EQ(start, shown(from)) << from;
    // The window is shared with other tests, so the label must not stay in it.
    label->removeFromSuperview();
}

} // namespace
} // namespace ui
