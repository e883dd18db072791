/*
 * Shows a row of pages in a paging scroll view and makes a page's view only while the offset has
 * it in sight. A finger and `turnTo` both move the offset, from which `didScroll` works out the
 * pages to keep and the current one. `reset` comes first, because `turnTo` refuses every page
 * while the count is 0.
 */
#include "practice/sheet/SheetPager.h"

#include <algorithm>
#include <cmath>

#include "platform/core/Callback.h"

SheetPager::SheetPager(const QRectF& frame, MakePage makePage)
    : ScrollView(frame), makePage_(std::move(makePage)) {
    setPaging(true);
    setShowsIndicators(false);
    onScrollAnimationEnd = [this] { heading_.reset(); };
}

void SheetPager::reset(int count, int page) {
    for (const auto& [index, view] : std::exchange(views_, {})) view->removeFromSuperview();
    // A count of 0 makes `didScroll` return early, so no page is made while size and offset are
    // changing.
    count_ = 0;
    setContentSize({width() * count, 0});
    setOffset({width() * page, 0});
    count_ = count;
    // -1 equals no page, so the call below reports `onPage` for a sheet with pages even if the
    // number stays the same.
    page_ = -1;
    didScroll();
}

void SheetPager::turnTo(int page, bool animated) {
    if (page < 0 || page >= count_) return;
    setOffset({width() * page, 0}, animated);
    if (animated) heading_ = page;
}

QuestionPage* SheetPager::view(int page) const {
    const auto found = views_.find(page);
    return found == views_.end() ? nullptr : found->second;
}

/// Only a sideways wheel turns the page: who scrolls down to its end may still be reading.
bool SheetPager::wheelTurned(const ui::Wheel& wheel) {
    return std::abs(wheel.delta.x()) > std::abs(wheel.delta.y()) && ScrollView::wheelTurned(wheel);
}

void SheetPager::didScroll() {
    ScrollView::didScroll();
    if (count_ == 0) return;
    // At width 400, offset 600 gives 1.5, so pages 1 and 2 exist; at 800 only page 2 does.
    // Clamping keeps overscroll from asking for a page outside the sheet.
    const double place = std::clamp(offset().x() / width(), 0.0, count_ - 1.0);
    const int first = int(std::floor(place));
    const int last = int(std::ceil(place));
    std::erase_if(views_, [&](const auto& entry) {
        const bool isGone = entry.first < first || entry.first > last;
        if (isGone) entry.second->removeFromSuperview();
        return isGone;
    });
    for (int page = first; page <= last; ++page) {
        if (views_.contains(page)) continue;
        views_[page] = makePage_({width() * page, 0, width(), height()}, page);
        views_[page]->setStretch(ui::FlexibleHeight);
        addSubview(views_[page]);
    }
    const int nearest = int(std::lround(place));
    if (std::exchange(page_, nearest) != nearest) call(onPage);
}
