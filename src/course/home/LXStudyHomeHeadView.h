#pragma once

#include "api/misc/LXAdvObject.h"
#include "ui/LXCarouselView.h"

/// The adverts above both pages of the study home. It counts each tap on the statistics host.
class LXStudyHomeHeadView : public ui::View,
                            public LXCarouselViewDataSource,
                            public LXCarouselViewDelegate {
public:
    LXStudyHomeHeadView();

    QList<LXAdvObject> dataArray;
    void reloadData() { carousel_->reloadData(); }
    std::function<void(const QString& url)> onAdsSelect; // not for an advert without a link

    int numberOfPages() override { return int(dataArray.size()); }
    View* pageAtIndex(int index) override;
    void didClickPage(LXCarouselView& carousel, int index) override;

private:
    LXCarouselView* carousel_;
};
