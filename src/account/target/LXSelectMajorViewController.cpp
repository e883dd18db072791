#include "account/target/LXSelectMajorViewController.h"

#include "account/AccountLook.h"
#include "account/target/LXSearchProfileViewController.h"
#include "app/Failure.h"

void LXSelectMajorViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("选择报考专业");
    setRightItems({account::newBlueBarItem("搜索", 35, [this] {
        LXSearchProfileViewController::open(this, LXSearchProfileViewController::Majors, onEvent_);
    })});
    auto* tree = view()->add<LXNodeTableView>(view()->bounds(), LXNodeTableView::TwoLevel,
                                              majorDic_, onEvent_);
    LXMajorCommand().getMajorWithPid(
        pid_, weakly(this, [tree](auto* output, bool failed) {
            failed ? toastFailure(output)
                   : tree->showMajors(output->majorArray.value_or(QList<LXMajorObject>()));
        }));
}
