/*
 * Checks which font and colour a label gets for a given size, and how a text is measured with and
 * without a limit to its width.
 */
#include <gtest/gtest.h>

#include "ui/Tool.h"
#include "ui/text/LXFont.h"
#include "ui/text/LXTextSize.h"

namespace {

TEST(Tool, LabelsTakeTheUsualLookWhereNothingIsSaid) {
    const struct {
        double size;
        QFont font;
    } cases[] = {
        {0, ui::systemFont(12)}, {1, ui::boldSystemFont(12)}, {15, lx_systemFontOfSize(15)}};
    for (const auto& example : cases) {
        const std::unique_ptr<ui::Label> label(Tool::z_LabWithText("字", 0, {}, example.size));
        EXPECT_EQ(label->font(), example.font) << example.size;
        EXPECT_EQ(label->textColor(), QColor(102, 102, 102));
    }
}

TEST(TextSize, OneLineIsRoundedUpAndAWrappedTextFitsItsWidth) {
    const auto font = lx_systemFontOfSize(14);
    const QString text = "考研数学一历年真题与解析";
    const auto line = getCGSizeWithString(text, font);
    EXPECT_EQ(line.width(), std::ceil(line.width()));
    // Half the width of the single line forces a break, and 1000 leaves the height free to grow.
    const auto wrapped = getCGSizeWithString(text, font, {line.width() / 2, 1000});
    EXPECT_LE(wrapped.width(), line.width() / 2);
    EXPECT_GT(wrapped.height(), line.height() * 1.5);
}

} // namespace
