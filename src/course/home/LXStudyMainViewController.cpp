/*
 * Keeps two tables one above the other and slides between them. currentPage_ says which one is in
 * view, placePages() turns it into frames, and scrollViewSetPage() animates the change and loads
 * the recommendations when they come into view. The answer about purchases drives the rest:
 * reloadHomeData() fills the upper table, chooses the page and stores the address and the title
 * for the course centre button. Each table reports through callbacks that addTableEvent() connects
 * once both exist.
 */
#include "course/home/LXStudyMainViewController.h"

#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "app/Links.h"
#include "app/Usage.h"
#include "app/Waiting.h"
#include "app/routes/CourseRoutes.h"
#include "course/CourseLook.h"
#include "course/home/LXStudyHomeTableView.h"
#include "course/home/LXStudyRecommandTableViewV2.h"
#include "platform/core/Notifications.h"
#include "platform/view/base/Animation.h"

using namespace course;

// Decides about both ways to the course centre: the button in the bar, asked again at each
// appearance, and the footer, asked once when it is made.
static bool hidesCourseCentre() { return LXStartupCommand::defaultCommand().output->iospay; }

void LXStudyMainViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("课程");
    // The page out of view lies a full height above or below, and would be drawn outside this view
    // without clipping.
    view()->setClips(true);
    homeTableView_ = view()->add<LXStudyHomeTableView>();
    // Added second, so it covers the other table while both have the same frame, before a page is
    // chosen.
    recommandTableView_ = view()->add<LXStudyRecommandTableViewV2>();
    addRightNavButton();
    addTableEvent();
    for (const auto name : {userUpdatedNotify, coursesChangedNotify})
        platform::observe(this, name, [this] { loadAgain(); });
    platform::observe(this, subjectsChangedNotify,
                      [this] { scrollViewSetPage(Page::Recommended); });
}

void LXStudyMainViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    rightButton_->setHidden(hidesCourseCentre());
}

void LXStudyMainViewController::viewDidLayout() { placePages(); }

void LXStudyMainViewController::addRightNavButton() {
    rightButton_ = plain::newBarItem(
        "选课中心", [this] { skipUrl("首页顶部"); }, plain::blueBarItem());
    setRightItems({rightButton_});
}

void LXStudyMainViewController::creatMoreButton() {
    if (hidesCourseCentre()) return;
    auto* footer = new ui::View({0, 0, ui::screenWidth(), 80});
    auto* button = footer->add<ui::Button>(QRectF(12, 14, footer->width() - 24, 50),
                                           "更多课程，查看选课中心", ui::systemFont(16));
    button->setBackgroundColor(ui::rgb(58, 149, 232));
    button->setCornerRadius(4);
    button->onTap = [this] { skipUrl("首页底部"); };
    recommandTableView_->setFooterView(footer);
}

void LXStudyMainViewController::addTableEvent() {
    homeTableView_->onRefresh = [this] { loadHomeData(); };
    homeTableView_->onPastEnd = [this] { scrollViewSetPage(Page::Recommended); };
    homeTableView_->onCellSelect = [this](const auto& entry) { openLink(entry.url, this); };
    homeTableView_->onHeaderSelect = [this](const auto& goods) {
        enterDetailPageWithGoodsID(goods.goodsID);
    };
    homeTableView_->onAdsSelect = [this](const QString& url) {
        countEvent("ad", "home", "1");
        openLink(url, this);
    };

    // With purchases at hand the page changes at once and is refreshed quietly. Without them the
    // user waits for the answer, and reloadHomeData() chooses the page.
    recommandTableView_->onPastEnd = [this] {
        const bool hasBought = homeTableView_->count() > 0;
        if (hasBought) scrollViewSetPage(Page::Purchased);
        loadHomeData(!hasBought); // otherwise the answer says whether there is a page to go to
    };
    recommandTableView_->onCellSelect = [this](const QString& url) { openLink(url, this); };
    recommandTableView_->onAdsSelect = [this](const QString& url) {
        openLink(url, this);
        countEvent("ad", "wake", "1");
    };
}

// The page is stored first, as placePages() reads it inside the animation. Going to the
// recommendations asks for them again each time, even if they are already in front.
void LXStudyMainViewController::scrollViewSetPage(Page page) {
    currentPage_ = page;
    ui::animate(0.5, [this] { placePages(); });
    if (page == Page::Recommended) loadRecommandData();
}

// With a height of 600, Purchased puts the tables at 0 and 600, Recommended at -600 and 0. With no
// page chosen both lie at 0.
void LXStudyMainViewController::placePages() {
    const auto page = view()->bounds();
    homeTableView_->setFrame(
        page.translated(0, currentPage_ == Page::Recommended ? -page.height() : 0));
    recommandTableView_->setFrame(
        page.translated(0, currentPage_ == Page::Purchased ? page.height() : 0));
}

void LXStudyMainViewController::loadHomeData(bool isWaitedFor) {
    const auto show = [this](LXBaseCommand_output& output) {
        reloadHomeData(static_cast<LXStudyHomeCommand_output&>(output).purchasedData);
    };
    const auto ended = [this] { homeTableView_->refreshHeader()->end(); };
    auto completion = content().completion(show, ended);
    // The wrapper takes over the earlier ended callback, which stops the refresh header, so it has
    // to be applied before the completion is handed on.
    if (isWaitedFor) completion.ended = busy(this, std::move(completion.ended));
    LXStudyHomeCommand().getPurchasedByPosition("1", std::move(completion));
}

// The old count is compared before setHomeTableData() replaces the list. With 2 goods held, an
// answer of 3 turns to the purchases, while another answer of 2 leaves the page as it is. An empty
// answer leads to the recommendations, whatever page was in view.
void LXStudyMainViewController::reloadHomeData(const LXPurchasedData& data) {
    courseCentre_ = data.h5url.url;
    rightButton_->setTitle(data.h5url.name);
    const bool hadNone = homeTableView_->count() == 0;
    if (data.list.size() > homeTableView_->count()) currentPage_ = Page::Purchased; // new purchase
    if (hadNone) placePages(); // her first courses are there at once, later ones slide in
    homeTableView_->setHomeTableData(data);
    // Once set by an answer without purchases, the flag stays set. It is set before the page
    // changes, since the recommendations loaded by that change read it when they arrive.
    isShowADs_ |= data.list.isEmpty();
    scrollViewSetPage(data.list.isEmpty() ? Page::Recommended
                                          : currentPage_.value_or(Page::Purchased));
}

void LXStudyMainViewController::loadRecommandData() {
    content().filled(); // the recommendations say themselves what failed
    // Done on the first visit only: the content that shows loading and failure over the lower
    // table, with its way to try again, and the footer button.
    if (!recommended_) {
        recommended_.emplace(recommandTableView_, [this] { loadRecommandData(); });
        creatMoreButton();
    }
    const auto show = [this](auto& output) {
        const auto& answer = output.recommandList;
        recommandTableView_->show(answer.list, isShowADs_ ? answer.ads : QList<LXAdvObject>());
    };
    goodsRecommand_.getRecommandWith(true, Loading(*recommended_, show));
}

void LXStudyMainViewController::skipUrl(const QString& place) {
    countEvent("shop", "action", place);
    openLink(courseCentre_, this);
}

void LXStudyMainViewController::enterDetailPageWithGoodsID(const QString& goodsID) {
    pushWithoutTabBar(screens::make(routes::CourseDetail{goodsID}));
}
