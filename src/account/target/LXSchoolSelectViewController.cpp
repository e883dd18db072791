/*
 * Builds a grouped list of schools and fills it from a request. One flag picks both the set of
 * schools requested and the kind of search opened from the header bar, and the list and the search
 * report a pick through the same callback.
 */
#include "account/target/LXSchoolSelectViewController.h"

#include "account/target/LXSearchProfileViewController.h"

void LXSchoolSelectViewController::viewDidLoad() {
    using Search = LXSearchProfileViewController;
    LXViewController::viewDidLoad();
    setTitle("选择学校");
    list_ = view()->add<LXNodeTableView>(view()->bounds(), LXNodeTableView::TwoLevel, shcoolDic_,
                                         onEvent_);
    list_->setHeaderView(Search::newSearchBar(
        this, isFromLocalSchool_ ? Search::UndergraduateSchools : Search::TargetSchools, onEvent_));
}

void LXSchoolSelectViewController::load() {
    LXSchoolCommand().getAllSchoolsWithType(
        isFromLocalSchool_, loading([this](auto& output) { list_->showSchools(output.list); }));
}
