/*
 * Lays pages side by side in a paging scroll view and keeps a row of dots in step with it.
 * Scrolling updates the dots, while coming to rest checks whether the last page has been left
 * behind. Swiping out and fading out both end in finish(), which takes the view away.
 */
#include "platform/view/screens/IntroductionView.h"

#include <algorithm>
#include <cmath>

#include "platform/core/Callback.h"
#include "platform/view/base/Animation.h"

namespace ui {

IntroductionView::IntroductionView(const QRectF& frame, const std::vector<View*>& pages)
    : View(frame),
      scroll_(add<ScrollView>(bounds())),
      dots_(add<PageControl>()),
      pages_(int(pages.size())) {
    scroll_->setPaging(true);
    scroll_->setShowsIndicators(false);
    for (View* page : pages) scroll_->addSubview(page);
    dots_->setPages(pages_);
    dots_->setColors(rgb(200, 210, 220), rgb(52, 149, 232));
    dots_->setTouchable(false);
    scroll_->onScroll = [this] { dots_->setCurrentPage(currentPage()); };
    scroll_->onRest = [this] {
        // With 3 pages 320 wide the empty place starts at 960, so a swipe that rests at 640 stays
        // on the last page.
        if (scroll_->offset().x() >= width() * pages_) finish();
    };
}

void IntroductionView::layoutSubviews() {
    const QSizeF size = bounds().size();
    scroll_->setFrame(bounds());
    const auto& pages = scroll_->subviews();
    for (size_t i = 0; i < pages.size(); ++i)
        pages[i]->setFrame({{size.width() * double(i), 0}, size});
    // Past the last page there is nothing: what lies below comes into view.
    scroll_->setContentSize({size.width() * (pages_ + 1), size.height()});
    dots_->setFrame(0, size.height() - 40, size.width(), 20);
}

/// Most mice have no wheel that goes sideways.
bool IntroductionView::wheelTurned(const Wheel& wheel) {
    return scroll_->wheelTurned({wheel.delta.transposed(), wheel.precise});
}

int IntroductionView::currentPage() const {
    if (pages_ == 0 || width() <= 0) return 0;
    // The empty place has no dot: with 3 pages, an offset of 2.8 widths rounds to 3 and is held at
    // 2.
    return std::clamp(int(std::lround(scroll_->offset().x() / width())), 0, pages_ - 1);
}

void IntroductionView::showIn(View* parent, double seconds) {
    parent->addSubview(this);
    withoutAnimation([this] { setAlpha(0); });
    animate(seconds, [this] { setAlpha(1); });
}

void IntroductionView::hide(double seconds) {
    setTouchable(false);
    animate(
        this, seconds, [this] { setAlpha(0); }, [this] { finish(); });
}

void IntroductionView::finish() {
    // A swipe to the end and a running fade can both arrive here, but onFinish must be called
    // once.
    if (std::exchange(finished_, true)) return;
    removeFromSuperview();
    call(onFinish);
}

} // namespace ui
