/*
 * Shows an offer's title and, below it, its prices, which JointPriceLine arranges; the cell itself
 * only places the two around its middle.
 */
#include "course/offers/LXActivityCell.h"

#include "app/views/ValueText.h"
#include "course/CourseLook.h"
#include "course/offers/JointPriceLine.h"
#include "platform/core/Text.h"

static constexpr double textLeft = 20;

LXActivityCell::LXActivityCell()
    : title_(plain::addText(content(), {}, {}, 16)),
      prices_(
          content()->add<JointPriceLine>(QPointF(textLeft, 0), JointPriceLine::Look{14, 5, 15})) {
    setAccessory(Accessory::Arrow);
    plain::addLine(this, 0);
}

void LXActivityCell::cellForGoodsActivity(const LXActivityDetail& offer) {
    title_->setText(offer.title);
    // A price of 0 or less is passed on as an empty string. The format drops needless zeros: 99.50
    // becomes 99.5.
    prices_->show(
        plain::priceText(offer.price > 0 ? platform::format("%.12g", offer.price) : QString()),
        plain::captioned("原价: ¥", offer.oprice));
}

void LXActivityCell::layoutSubviews() {
    TableCell::layoutSubviews();
    // In a row of 70 points the title takes 10 to 30 and the prices start at 40.
    title_->setFrame(textLeft, height() / 2 - 5 - 20, content()->width() - textLeft, 20);
    prices_->setTop(height() / 2 + 5);
}
