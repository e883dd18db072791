/*
 * Shows pages in an endless row using a scroll area three pages wide that rests on the middle one.
 * When a neighbour has come fully into view, scrolled() makes it the current page, rotates views_
 * to match, and loadData() puts the views in their new places and the offset back to the middle.
 * The timer and NextPage() merely start such a slide.
 */
#include "ui/LXCarouselView.h"

#include <algorithm>
#include <utility>

#include "platform/view/base/Gesture.h"

using namespace std::chrono_literals;

LXCarouselView::LXCarouselView(const QRectF& frame)
    : View(frame), scrollView_(add<ui::ScrollView>()), pageControl_(add<ui::PageControl>()) {
    scrollView_->setPaging(true);
    scrollView_->setShowsIndicators(false);
    scrollView_->onScroll = [this] { scrolled(); };
    pageControl_->setTouchable(false);
}

void LXCarouselView::reloadData() {
    pages_ = datasource ? datasource->numberOfPages() : 0;
    setNeedsLayout();
    layoutIfNeeded();
}

void LXCarouselView::layoutSubviews() {
    const QSizeF size = bounds().size();
    scrollView_->setFrame(bounds());
    scrollView_->setOffset({size.width(), 0}); // before the content may become too small for it
    scrollView_->setContentSize({3 * size.width(), size.height()});
    pageControl_->setFrame(0, size.height() - 22, size.width(), 20);
    removePages();
    loadData();
}

void LXCarouselView::removePages() {
    scrollView_->removeAllSubviews();
    views_.clear();
}

void LXCarouselView::loadData() {
    // The data source may have fewer pages before it calls reloadData().
    const int left = datasource ? std::min(pages_, datasource->numberOfPages()) : pages_;
    // exchange() stores the new count and returns the old one. The views were made for the old
    // count, so they go when it changes.
    if (left != std::exchange(pages_, left)) removePages();
    pageControl_->setPages(pages_);
    scrollView_->setScrollable(pages_ > 1);
    planTurns();
    if (pages_ == 0) currentPage_ = 0;
    if (pages_ == 0 || !datasource) return;

    currentPage_ = std::min(currentPage_, pages_ - 1);
    pageControl_->setCurrentPage(currentPage_);
    const int rounds = (pages_ + 2) / pages_; // one or two pages lie on both sides at once
    // The length is a multiple of the page count and at least 3: one page gives 3 places, two give
    // 4, five give 5. Place k thus stands for page currentPage_ + k - 1, wrapped round, and still
    // does after a rotation.
    views_.resize(size_t(rounds * pages_));
    for (int place = 0; place < int(views_.size()); ++place) {
        auto*& page = views_[size_t(place)];
        // Just the middle page and its neighbours are made. With four pages and page 0 current,
        // place 0 asks for page 3.
        if (!page && place < 3) {
            page = datasource->pageAtIndex(validPageValue(currentPage_ + place - 1));
            page->addGesture<ui::TapGesture>([this] { handleTap(); });
            scrollView_->addSubview(page);
        }
        if (page) page->setOrigin({place * bounds().width(), 0});
    }
    scrollView_->setOffset({bounds().width(), 0});
}

/// Each turn starts the timer anew. It repeats for turns that a finger holds up or takes back.
void LXCarouselView::planTurns() {
    advance_.stop();
    if (pages_ > 1 && isAutoPlay && isVisible()) advance_.every(5s, [this] { NextPage(); });
}

void LXCarouselView::itemChange(ItemChange change, const ItemChangeData& data) {
    View::itemChange(change, data);
    // Stops the timer when the carousel is hidden and starts a full interval when it shows again.
    if (change == ItemVisibleHasChanged) planTurns();
}

void LXCarouselView::NextPage() {
    if (pages_ < 2 || scrollView_->isMoving()) return;
    scrollView_->setOffset({2 * bounds().width(), 0}, true);
}

void LXCarouselView::handleTap() {
    if (isUserTouchEnable && pages_ > 0 && delegate) delegate->didClickPage(*this, currentPage_);
}

/// Whichever page has come into view becomes the one in the middle.
void LXCarouselView::scrolled() {
    const double x = scrollView_->offset().x();
    const double width = bounds().width();
    // Counts a turn once a whole page has passed: at a width of 320, an offset of 640 is a turn
    // forward, 0 a turn back, and 500 none yet.
    const int turn = x >= 2 * width ? 1 : x <= 0 ? -1 : 0;
    if (turn == 0 || pages_ == 0) return;
    currentPage_ = validPageValue(currentPage_ + turn);
    // The view that came into sight moves to place 1. The direction must agree with the step of
    // currentPage_ above.
    std::ranges::rotate(views_, turn > 0 ? views_.begin() + 1 : views_.end() - 1);
    loadData();
}
