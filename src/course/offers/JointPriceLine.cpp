/*
 * Sets three labels of different sizes side by side, measuring them anew at each show() because
 * every position depends on the texts to its left.
 */
#include "course/offers/JointPriceLine.h"

#include "course/CourseLook.h"

using namespace course;
using plain::addText;

JointPriceLine::JointPriceLine(const QPointF& origin, const Look& look)
    : View({origin, QSizeF(ui::screenWidth() - origin.x(), lineHeight)}),
      look_(look),
      caption_(addText(this, {}, "联报价：", 12, artwork::noteGray)),
      price_(addText(this, {}, {}, look.priceSize, artwork::priceOrange)),
      regularPrice_(addText(this, {}, {}, 12, artwork::noteGray)) {}

void JointPriceLine::show(const QString& price, const QString& regularPrice) {
    // Fits the label to its text, stands it on the line's bottom edge and returns its right end.
    // With the default gaps, a caption 48 wide puts the price at 50; if that is 60 wide, the
    // regular price starts at 120.
    const auto place = [](ui::Label* label, double left) {
        label->setSize(ui::measure(label->text(), label->font()));
        label->setOrigin({left, lineHeight - label->height()});
        return label->right();
    };
    price_->setText(price);
    regularPrice_->setText(regularPrice);
    const double priceLeft = place(caption_, 0) + look_.beforePrice;
    place(regularPrice_, place(price_, priceLeft) + look_.afterPrice);
}
