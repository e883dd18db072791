#pragma once

#include <vector>

#include "platform/core/Clock.h"
#include "platform/core/Weak.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/scroll/ScrollView.h"

class LXCarouselView;

class LXCarouselViewDataSource {
public:
    virtual int numberOfPages() = 0;
    /// A new view, as large as the carousel, which owns it.
    virtual ui::View* pageAtIndex(int index) = 0;

protected:
    ~LXCarouselViewDataSource() = default;
};

class LXCarouselViewDelegate {
public:
    virtual void didClickPage(LXCarouselView& carousel, int index) = 0;

protected:
    ~LXCarouselViewDelegate() = default;
};

/// A banner of pages without an end, which turns by itself every 5 seconds while it is shown. Each
/// page is made when it first lies beside the one in the middle, and kept: its pictures aren't
/// asked for again at every turn.
class LXCarouselView : public ui::View {
public:
    explicit LXCarouselView(const QRectF& frame = {});

    platform::Weak<LXCarouselViewDataSource> datasource;
    platform::Weak<LXCarouselViewDelegate> delegate;
    void reloadData(); // to be called when the pages change

    int currentPage() const { return currentPage_; }
    void NextPage();        // slides there, unless it moves already
    bool isAutoPlay = true; // counts from the next turn on
    bool isUserTouchEnable = true;
    bool isPageControlHidden() const { return pageControl_->isHidden(); }
    void setPageControlHidden(bool hidden) { pageControl_->setHidden(hidden); }

    void layoutSubviews() override;

protected:
    void itemChange(ItemChange change, const ItemChangeData& data) override;

private:
    void removePages();
    void loadData();
    void planTurns();
    void scrolled();
    void handleTap();
    int validPageValue(int page) const { return (page + pages_) % pages_; }

    ui::ScrollView* scrollView_;
    ui::PageControl* pageControl_;
    int pages_ = 0;
    int currentPage_ = 0;
    std::vector<ui::View*> views_; // from the page before the one in the middle; may be null
    platform::Timer advance_;
};
