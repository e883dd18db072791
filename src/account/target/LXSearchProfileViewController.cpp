/*
 * Runs a keyword search for majors or schools and shows the matches in a table. The type given at
 * construction decides the request, the table's layout and which ids of the user's record are
 * ticked. A picker gets here through open, either directly or by way of the bar from newSearchBar,
 * and the table passes the pick straight to the picker's callback. viewDidLoad has to come before
 * load and viewWillAppear, since both use the search field it creates.
 */
#include "account/target/LXSearchProfileViewController.h"

#include "account/AccountLook.h"
#include "api/client/UserDataCenter.h"

void LXSearchProfileViewController::open(LXViewController* from, Type type,
                                         const OnChoice& onEvent) {
    // A controller outside a navigation stack opens no search.
    if (from->navigation())
        from->navigation()->push(std::make_shared<LXSearchProfileViewController>(type, onEvent),
                                 false);
}

ui::View* LXSearchProfileViewController::newSearchBar(LXViewController* from, Type type,
                                                      const OnChoice& onEvent) {
    auto* bar = new ui::View({0, 5, ui::screenWidth(), 34});
    bar->setBackgroundColor(ui::rgb(224, 224, 224));
    auto* field =
        bar->add<ui::SearchField>(QRectF(8, 2.5, bar->width() - 16, 29), "在该版块内搜索");
    field->setBackgroundColor(Qt::white);
    field->setBorder(0.5, artwork::ruleGray);
    field->setCornerRadius(6);
    // The capture copies the callback but keeps only a pointer to the controller, so the bar must
    // not outlive it. The pickers put the bar into their own view.
    field->onTapInstead = [=] { open(from, type, onEvent); };
    return bar;
}

void LXSearchProfileViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    nodeTableView_ = view()->add<LXNodeTableView>(
        view()->bounds(), type_ == Majors ? LXNodeTableView::TwoLevel : LXNodeTableView::Flat,
        tickedIds(), onEvent_);
    nodeTableView_->setBackgroundColor(Qt::white);

    setHidesBack(true);
    const double width = ui::screenWidth();
    searchBar_ = new ui::SearchField({5, 5, width - 55, 35}, "请输入关键词");
    searchBar_->onSearch = [this](const QString& keyword) { sendSearchRequest(keyword); };
    addToBar(searchBar_);
    auto* cancel =
        new ui::Button({width - 50, 5, 45, 35}, "取消", ui::systemFont(16), artwork::darkGray);
    cancel->onTap = [this] { popView(); };
    addToBar(cancel);
}

void LXSearchProfileViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    searchBar_->field()->focus();
}

// On first opening the field is still empty, so this only puts the cursor there and sends no
// request.
void LXSearchProfileViewController::load() { sendSearchRequest(searchBar_->field()->text()); }

QStringList LXSearchProfileViewController::tickedIds() const {
    const auto& user = UserDataCenter::defaultCenter();
    const auto& ids = type_ == Majors          ? user.speid
                      : type_ == TargetSchools ? user.schids
                                               : user.preschid;
    // Skipping empty parts turns an empty record into an empty list, and "12,,15" into two ids.
    return ids.split(',', Qt::SkipEmptyParts);
}

void LXSearchProfileViewController::sendSearchRequest(const QString& keyword) {
    if (keyword.isEmpty()) return searchBar_->field()->focus();
    searchBar_->field()->unfocus();
    // Old matches go before the request starts, so they aren't shown under a new keyword. An empty
    // list of schools clears the table for majors as well.
    nodeTableView_->showSchools({});
    content().clear();
    // The table's method is passed in, so both kinds of search share the tip for an empty result.
    const auto show = [this](auto method, const auto& found) {
        (nodeTableView_->*method)(found);
        if (found.isEmpty()) showTipsViewWithType(Tips::Empty, view());
    };
    using Table = LXNodeTableView;
    if (type_ == Majors) {
        return LXMajorCommand().getMajorWithWd(
            keyword, loading([=](auto& output) {
                show(&Table::showMajors, output.majorArray.value_or(QList<LXMajorObject>()));
            }));
    }
    LXSchoolCommand().getSchoolsWithType(
        type_ == UndergraduateSchools, keyword,
        loading([=](auto& output) { show(&Table::showSchools, output.list); }));
}
