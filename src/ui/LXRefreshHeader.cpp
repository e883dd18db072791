/*
 * Turns an arrow with the pull and swaps it for a series of pictures while refreshing.
 * stateChanged decides which of the two is visible, and pulled turns the arrow only in the idle
 * state. closesAfterRefresh_ links them: it is set when a refresh ends and cleared once the list
 * is dragged again.
 */
#include "ui/LXRefreshHeader.h"

#include "platform/view/scroll/TableView.h"

static constexpr double quarterTurn = 90;

LXRefreshHeader::LXRefreshHeader()
    : RefreshHeader(80),
      arrowView_(add<ui::ImageView>(ui::Image::named("pull_down_5"))),
      gifView_(add<ui::ImageView>()) {
    gifView_->setHidden(true);
}

void LXRefreshHeader::setImages(std::vector<ui::Image> images, double duration) {
    if (images.empty()) return;
    // The duration is for the whole round: 37 pictures in 1.2 seconds stand about 0.032 seconds
    // each. An empty list has returned by now, so this can't divide by zero.
    const double each = duration / double(images.size());
    gifView_->setImage(images.front());
    gifView_->setFrames(std::move(images), each);
}

void LXRefreshHeader::layoutSubviews() {
    RefreshHeader::layoutSubviews();
    const QSizeF arrow = arrowView_->image().size();
    gifView_->setFrame({{(ui::screenWidth() - arrow.width()) / 2, 0}, arrow});
    arrowView_->setCenter(gifView_->center()); // a frame would change its size while it is turned
    stateLabel()->setFrame(0, height() - 30, width(), stateLabel()->sizeThatFits({}).height());
}

void LXRefreshHeader::pulled(double fraction) {
    if (list()->isDragging()) closesAfterRefresh_ = false;
    if (state() != State::Idle || closesAfterRefresh_) return;
    // Half a pull, 0.5, turns the arrow by 45 degrees.
    arrowView_->setRotation(fraction * quarterTurn);
}

void LXRefreshHeader::stateChanged(State from) {
    arrowView_->setHidden(isRefreshing());
    gifView_->setHidden(!isRefreshing());
    if (isRefreshing()) return gifView_->startAnimating();
    // pulled() leaves the arrow alone outside the idle state, so the full turn is set here.
    if (state() == State::Pulling) arrowView_->setRotation(quarterTurn);
    if (from != State::Refreshing) return;
    closesAfterRefresh_ = true;
    arrowView_->setRotation(0);
    gifView_->stopAnimating();
}
