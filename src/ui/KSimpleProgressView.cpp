/*
 * Shows a value as a bar by laying one image view over another and setting the width of the upper
 * one.
 */
#include "ui/KSimpleProgressView.h"

KSimpleProgressView::KSimpleProgressView(const QRectF& frame)
    : View(frame),
      rightImageView_(add<ui::ImageView>(bounds())),
      leftImageView_(add<ui::ImageView>()) {
    setClips(true);
    setTouchable(false);
}

void KSimpleProgressView::setValue(double value) {
    // Kept as given and limited at layout, so value() may return more than 1.
    value_ = value;
    layoutSubviews();
}

void KSimpleProgressView::layoutSubviews() {
    rightImageView_->setFrame(bounds());
    // A download whose size isn't known yet has done 0 / 0 of it.
    const double filled = value_ > 0 ? std::min(value_, 1.0) : 0;
    // For a bar 200 wide, 0.25 fills 50 and 1.5 fills 200.
    leftImageView_->setFrame(0, 0, bounds().width() * filled, bounds().height());
}
