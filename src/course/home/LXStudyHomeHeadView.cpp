/*
 * Shows the adverts as pages of a carousel that fills the view and asks this object, its data
 * source and delegate, for the pages and for what a tap does. Both read dataArray, so a new list
 * has to be followed by reloadData().
 */
#include "course/home/LXStudyHomeHeadView.h"

#include "api/misc/LXPushHitsCommand.h"
#include "platform/core/Callback.h"
#include "platform/view/pictures/ImageView.h"

using platform::isBlank;

LXStudyHomeHeadView::LXStudyHomeHeadView()
    // Whole points, or thin lines in the rows below it would fall between two pixels.
    : View({0, 0, ui::screenWidth(), std::round(ui::screenWidth() * 160 / 375)}),
      carousel_(add<LXCarouselView>(bounds())) {
    carousel_->datasource = this;
    carousel_->delegate = this;
}

ui::View* LXStudyHomeHeadView::pageAtIndex(int index) {
    auto* page = new View(bounds());
    page->setBackgroundColor(Qt::white);
    page->add<ui::ImageView>(bounds())->setWebImage(dataArray.value(index).pic,
                                                    ui::Image::named("ads_default"));
    return page;
}

// The advert is copied, as the callback may replace dataArray. A blank link skips the callback but
// the hit is still sent, with "0" for a blank uid.
void LXStudyHomeHeadView::didClickPage(LXCarouselView&, int index) {
    if (index >= dataArray.size()) return;
    const auto advert = dataArray[index];
    if (!isBlank(advert.url)) call(onAdsSelect, advert.url);
    const auto uid = UserDataCenter::defaultCenter().signedInUid();
    LXPushHitsCommand().startStartStopWithDic({.ct = "ad",
                                               .taskid = advert.adsid.isNull() ? "" : advert.adsid,
                                               .uid = isBlank(uid) ? "0" : uid});
}
