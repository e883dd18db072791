/*
 * Tries a struck-through label, a progress bar, a check box and a picture with a tap action, each
 * by what it draws, measures or reports. The label is judged by the pixels of a snapshot and needs
 * no place on the page; the others are laid on it, and taps reach them through the window.
 */
#include <cmath>

#include "Page.h"
#include "ui/Checker.h"
#include "ui/ImageClick.h"
#include "ui/KSimpleProgressView.h"
#include "ui/text/LPLabel.h"

namespace {

struct ControlsTest : Page {};

TEST_F(ControlsTest, AFormerPriceIsStruckThrough) {
    const auto struck = [&](ui::Alignment alignment, bool enabled = true) {
        LPLabel label(QRectF(0, 0, 100, 20), "原价", ui::systemFont(12), Qt::white, alignment);
        label.setStrikeThroughColor(Qt::red);
        label.setStrikeThroughEnabled(enabled);
        const QImage picture = label.snapshot(1);
        const double width = ui::measure("原价", ui::systemFont(12)).width();
        const double left = alignment == ui::Alignment::Left     ? 0
                            : alignment == ui::Alignment::Center ? (100 - width) / 2
                                                                 : 100 - width;
        const auto isRed = [&](double x) {
            return picture.pixelColor(int(x), 10) == QColor(Qt::red);
        };
        // The line has to cover both ends of the text and stop before its left one. With left
        // alignment left is 0 and left - 2 would lie outside the picture, so that look is skipped.
        return isRed(left + 1) && isRed(left + width - 2) && !(left > 3 && isRed(left - 2));
    };
    for (const auto side : {ui::Alignment::Left, ui::Alignment::Center, ui::Alignment::Right})
        EXPECT_TRUE(struck(side));
    EXPECT_FALSE(struck(ui::Alignment::Center, false));
}

TEST_F(ControlsTest, AProgressBarKeepsItsPartWhenItGrows) {
    auto* bar = page->add<KSimpleProgressView>(QRectF(0, 0, 200, 4));
    // What is no number or below 0 counts as 0, and what is above 1 as the full 200 points.
    const std::pair<double, double> widths[] = {{NAN, 0}, {-1, 0}, {INFINITY, 200}, {0.25, 50}};
    for (const auto& [value, width] : widths) {
        bar->setValue(value);
        EXPECT_EQ(bar->leftImageView()->width(), width) << value;
    }
    bar->setWidth(300);
    window.renderNow();
    // A quarter of 300: the bar keeps its value, not the 50 points it had.
    EXPECT_EQ(bar->leftImageView()->width(), 75);
    EXPECT_EQ(bar->rightImageView()->width(), 300);
}

TEST_F(ControlsTest, ABoxTellsOfEachChange) {
    auto* box = page->add<Checker>();
    box->setFrame(0, 0, 100, 40);
    QList<bool> told;
    box->didSelectedCheckBox = [&](Checker&, bool checked) { told << checked; };
    box->setChecked(true);
    box->setChecked(true);
    hands::tap({50, 20});
    EXPECT_FALSE(box->checked());
    // Setting true twice tells once, and the tap switches the box off again.
    EXPECT_EQ(told, QList<bool>({true, false}));
}

TEST_F(ControlsTest, APictureRunsItsLatestActionOnce) {
    auto* picture = page->add<ui::ImageView>(QRectF(0, 0, 50, 50), ui::Image::named("mine"));
    int old = 0;
    int taps = 0;
    addImageClick(*picture, [&](auto&) { ++old; });
    // Replaces the action above, and counts only if it is handed this very picture.
    addImageClick(*picture, [&](auto& tapped) { taps += &tapped == picture; });
    hands::tap({25, 25});
    EXPECT_EQ(old, 0);
    EXPECT_EQ(taps, 1);
}

} // namespace
