/*
 * Puts one introduction page together from two pictures numbered from 1, and scales their heights
 * and vertical places with the view.
 */
#include "app/LaunchView.h"

launchView::launchView(const QRectF& frame, int page) : View(frame) {
    setBackgroundColor(Qt::white);
    const auto number = QString::number(page + 1);
    picture_ = add<ui::ImageView>(ui::Image::named("introduce_" + number + ".jpg"));
    picture_->setContentMode(ui::ContentMode::Center);
    title_ = add<ui::ImageView>(ui::Image::named("introduce_" + number + "_title.png"));
    title_->setContentMode(ui::ContentMode::Center);
    // Pages count from 0, so of four only page 3 goes on; elsewhere `button` stays null, which the
    // layout checks.
    if (page + 1 < pages) return;
    button = add<ui::Button>();
    button->setBackgroundImage(ui::Image::named("introduce_button"));
}

void launchView::layoutSubviews() {
    const double width = bounds().width();
    const double height = bounds().height();
    const double titleHeight = height * 74 / 667;
    // At a height of 667 the title runs from 458 to 532.
    title_->setFrame(79, height - height * 135 / 667 - titleHeight, width - 79 - 81, titleHeight);
    const double top = height * 127 / 667;
    picture_->setFrame(51, top, width - 51 - 49, title_->y() - 54 - top);
    if (button) button->setFrame((width - 182) / 2, title_->bottom() + height * 0.015, 182, 43);
}
