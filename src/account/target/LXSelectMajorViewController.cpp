/*
 * Lists the majors below one parent id in groups, with a search in the navigation bar. The list
 * and the search hand the pick to the same callback, but the search ticks the ids of the user's
 * record instead of majorDic_.
 */
#include "account/target/LXSelectMajorViewController.h"

#include "account/target/LXSearchProfileViewController.h"
#include "app/views/PlainLook.h"

void LXSelectMajorViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("选择报考专业");
    const auto search = [this] {
        LXSearchProfileViewController::open(this, LXSearchProfileViewController::Majors, onEvent_);
    };
    setRightItems({plain::newBarItem("搜索", search, plain::blueBarItem(35))});
    tree_ = view()->add<LXNodeTableView>(view()->bounds(), LXNodeTableView::TwoLevel, majorDic_,
                                         onEvent_);
}

void LXSelectMajorViewController::load() {
    LXMajorCommand().getMajorWithPid(
        pid_, loading([this](auto& output) {
            // A reply without an array gives an empty list.
            tree_->showMajors(output.majorArray.value_or(QList<LXMajorObject>()));
        }));
}
