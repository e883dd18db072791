#include "ui/KSimpleProgressView.h"

KSimpleProgressView::KSimpleProgressView(const QRectF& frame)
    : View(frame),
      rightImageView_(add<ui::ImageView>(bounds())),
      leftImageView_(add<ui::ImageView>()) {
    setClips(true);
    setTouchable(false);
}

void KSimpleProgressView::setValue(double value) {
    value_ = value;
    setNeedsLayout();
}

void KSimpleProgressView::layoutSubviews() {
    rightImageView_->setFrame(bounds());
    leftImageView_->setFrame(0, 0, bounds().width() * value_, bounds().height());
}
