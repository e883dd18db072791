/*
 * Loads the subject groups with the student's present choice, lets the table change that choice
 * and saves it. The opener hears the outcome through route_.onBack: ids and names after a save, or
 * two empty texts when the student goes back without one. A successful save also posts
 * subjectsChangedNotify.
 */
#include "account/target/LXChangeSubjectViewController.h"

#include "api/account/LXChangeSubjectCommand.h"
#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "platform/core/Callback.h"
#include "platform/core/Notifications.h"
#include "platform/core/Text.h"

using namespace std::chrono_literals;

void LXChangeSubjectViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("改科目");
    setRightItems({plain::newBarItem(
        "保存", [this] { saveSubjectMethod(); }, plain::blueBarItem(35))});
    subjectTableView_ = plain::addFilling<LXChangeSubjectTableView>(view());
}

void LXChangeSubjectViewController::load() {
    if (!subjectTableView_->myDataArray.isEmpty()) return; // what she has chosen stays
    LXSubjectListCommand().getSubjectListWith(loading([this](auto& output) {
        subjectTableView_->myDataArray = output.list;
        subjectTableView_->selectSubjectIdArray = output.info;
        subjectTableView_->tagNameArray = output.tagname;
        subjectTableView_->reload();
    }));
}

bool LXChangeSubjectViewController::goesBack() {
    if (!isSaved_) call(route_.onBack, "", "");
    return true;
}

void LXChangeSubjectViewController::saveSubjectMethod() {
    // The screen stays for 200 ms after a save, and a tap in that time must not send again.
    if (isSaved_) return;
    if (subjectTableView_->myDataArray.isEmpty()) return ui::toast("请等待数据返回");
    QStringList chosen;
    for (const int id : subjectTableView_->selectSubjectIdArray) chosen << QString::number(id);
    if (chosen.isEmpty()) return ui::toast("最少选择一门课");

    const auto ids = chosen.join(',');
    auto leave = weakly(this, [this] {
        // Set before the delayed pop, so that goesBack doesn't follow the saved choice with an
        // empty one.
        isSaved_ = true;
        platform::after(this, 200ms, [this] { popView(); });
    });
    // The other screens hear of new subjects also when the student has left this one meanwhile.
    const auto saved = [leave, ids, names = getSelectSubjectNameStr(), onBack = route_.onBack](
                           auto* output, bool failed) mutable {
        if (failed) return toastFailure(output);
        leave();
        call(onBack, ids, names);
        ui::toast("修改成功");
        platform::notify(subjectsChangedNotify);
    };
    LXChangeSubjectCommand().startChangeSubjectWith(ids, {forStudent(saved), busy(this)});
}

// Walks the ids in the outer loop, so the names come in the order of choice, like the ids that are
// sent. An id found in no group adds no name.
QString LXChangeSubjectViewController::getSelectSubjectNameStr() const {
    QStringList names;
    for (const int id : subjectTableView_->selectSubjectIdArray) {
        for (const auto& group : subjectTableView_->myDataArray) {
            for (const auto& subject : group.sub) {
                if (platform::intValue(subject.subjectID) == id) names << subject.name;
            }
        }
    }
    return names.join(',');
}
