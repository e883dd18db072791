#include "account/target/LXSchoolSelectViewController.h"

#include "account/target/LXSearchProfileViewController.h"
#include "app/Failure.h"

void LXSchoolSelectViewController::viewDidLoad() {
    using Search = LXSearchProfileViewController;
    LXViewController::viewDidLoad();
    setTitle("选择学校");
    auto* list = view()->add<LXNodeTableView>(view()->bounds(), LXNodeTableView::TwoLevel,
                                              shcoolDic_, onEvent_);
    list->setHeaderView(Search::newSearchBar(
        this, isFromLocalSchool_ ? Search::UndergraduateSchools : Search::TargetSchools, onEvent_));
    LXSchoolCommand().getAllSchoolsWithType(
        isFromLocalSchool_, weakly(this, [list](auto* output, bool failed) {
            failed ? toastFailure(output) : list->showSchools(output->list);
        }));
}
