/*
 * Loads one joint offer by its number and shows it as a table above a tool bar. load() passes an
 * answer with details to show(), which stores the offer, uncovers the bar and fills the table.
 * Taps on the bar use the stored offer, to open its link or to build an order of all its goods,
 * while a tap on a goods opens that course.
 */
#include "course/offers/LXActivityDetailViewController.h"

#include "api/client/UserDataCenter.h"
#include "app/Links.h"
#include "app/Usage.h"
#include "app/routes/ShopRoutes.h"
#include "course/CourseLook.h"
#include "course/offers/LXActivityTableView.h"
#include "platform/core/Notifications.h"

using namespace course;

void LXActivityDetailViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("联报详情");
    toolBarView_ = view()->add<LXStudyToolBarView>(view()->bounds());
    toolBarView_->hiddenShoppingList();
    toolBarView_->setHidden(true); // without an offer there is nothing to ask for or to enrol in
    toolBarView_->callback = [this](auto tag) { barTapped(tag); };
    // The bar has to exist by now, because its height is what the table leaves free at the bottom.
    table_ = plain::addFilling<LXActivityTableView>(view(), 0, toolBarView_->height());
    table_->onSelect = [this](const LXGoodsDetail& goods) {
        pushView(screens::make(routes::CourseDetail{goods.gid}));
    };
    platform::observe(this, coursesChangedNotify, [this] { loadAgain(); });
    countEvent("gw_join");
}

void LXActivityDetailViewController::load() {
    const auto arrived = [this](auto& output) {
        // An answer may arrive without details. Then the error tip is shown and an offer from an
        // earlier answer stays as it was.
        if (output.detailData) show(*output.detailData);
        else showTipsViewWithType(Tips::Error, view());
    };
    LXActivityDetailCommand().getActivityDetail(activityID_, loading(arrived));
}

void LXActivityDetailViewController::show(const LXActivityDetailData& offer) {
    // Stored before the bar appears, since its taps read the offer without asking whether there is
    // one.
    activityData_ = offer;
    toolBarView_->setHidden(false);
    toolBarView_->showState(offer.info.state);
    table_->setActivityData(offer);
}

void LXActivityDetailViewController::barTapped(LXStudyToolBarView::Tag tag) {
    // Every tag other than Enrol takes the path below, to the offer's link.
    if (tag == LXStudyToolBarView::Enrol) return enrol();
    openLink(activityData_->h5url.url, this);
    countEvent("good_join", "action", "客服咨询");
}

// The goods go into the form with their own prices, but isjoint and aids mark them as one offer.
// isbuy is left at its default. This relies on activityData_ being filled, which the hidden bar
// ensures until then.
void LXActivityDetailViewController::enrol() {
    routes::OrderForm order{.goodsArray = {},
                            .isjoint = true,
                            .aids = activityData_->info.activityId,
                            .h5url = activityData_->h5url.url,
                            .parentVC = this};
    for (const auto& goods : activityData_->list) {
        order.goodsArray.append({.good_id = goods.gid,
                                 .name = goods.name,
                                 .isbuy = {},
                                 .good_template = goods.good_template,
                                 .price = goods.price,
                                 .oprice = goods.oprice});
    }
    pushView(screens::make(order));
    countEvent("good_join", "action", "立即报名");
}
