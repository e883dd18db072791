/*
 * Collects a new student's exam target, starting from what the user record already holds. The
 * members are the single source for the table: each picker writes to one of them, and
 * constructData then rebuilds the rows. The finish button checks with missing(), sends the data,
 * fetches the user record again in saved() and only then dismisses the screen.
 */
#include "account/target/LXCompleteInfoViewController.h"

#include "account/target/LXSchoolSelectViewController.h"
#include "account/target/LXSelectCourseViewController.h"
#include "api/account/LXChangeUserDataCommand.h"
#include "api/account/LXUserDataCommand.h"
#include "api/client/HostApplication.h"
#include "app/Failure.h"
#include "app/Waiting.h"
#include "app/routes/AccountRoutes.h"
#include "platform/core/Text.h"

using platform::isBlank;

LXCompleteInfoViewController::LXCompleteInfoViewController() {
    setTitle("完善资料");
    const auto& user = UserDataCenter::defaultCenter();
    localSchoolData_ = {user.preschid, user.preschname};
    selectMajorData_ = {user.speid, user.spename};
    selecetSchoolsArray_ = choicesOf(user.schids, user.schnames);
    // A year below 1, such as 0, counts as not chosen, so the row stays empty and missing() asks
    // for it.
    if (platform::intValue(user.year) >= 1) examYear_ = user.year;
    selectSubjectNameStr_ = user.subnames;
}

void LXCompleteInfoViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    myCompleteInfoTableView_ = plain::addFilling<LXCompleteInfoTableView>(view());
    myCompleteInfoTableView_->addSchools = [this] { pickTargetSchool({}); };
    auto* footer = new ui::View({0, 0, ui::screenWidth(), 100});
    account::addMainButton(footer, 20, "开始学习", [this] { studyButtonMethod(); });
    myCompleteInfoTableView_->setFooterView(footer);
    constructData();
}

// Rebuilds the rows from the members and has to run after each change to them. The actions of the
// school rows hold an index or a name from this run, which a later change would make stale.
void LXCompleteInfoViewController::constructData() {
    const auto pickSchool = [this] {
        pushView(std::make_shared<LXSchoolSelectViewController>(
            true, QStringList(localSchoolData_.id),
            storing([this](auto& school) { localSchoolData_ = school; })));
    };
    const auto pickMajor = [this] {
        pushView(std::make_shared<LXSelectCourseViewController>(
            QStringList(selectMajorData_.id),
            storing([this](auto& major) { selectMajorData_ = major; })));
    };
    QList<LXCompleteInfoTableViewCell::Row> schools;
    for (const auto& school : selecetSchoolsArray_) {
        // The size before the append is this school's own index: the first gets 0 and the title
        // number 1.
        const auto remove = [this, index = schools.size()] {
            selecetSchoolsArray_.removeAt(index);
            constructData();
        };
        schools.append({QString("报考学校%1").arg(schools.size() + 1), school.name,
                        [this, school] { pickTargetSchool(school.name); }, remove});
    }
    myCompleteInfoTableView_->setRows({
        {{"本科院校", localSchoolData_.name, pickSchool}},
        {{"报考专业", selectMajorData_.name, pickMajor}},
        schools,
        {{"考研年份", isBlank(examYear_) ? "" : examYear_ + "年",
          [this] { showYearPicker(view(), this, examYear_); }}},
        {{"考试科目", selectSubjectNameStr_, [this] { pickSubjects(); }}},
    });
}

// Wraps a picker's callback so that the choice is stored first, then the picker closes and the
// rows are rebuilt. The rebuild has to come after the store to show the new value.
OnChoice LXCompleteInfoViewController::storing(OnChoice store) {
    return weakly(this, [this, store = std::move(store)](const Choice& choice) {
        store(choice);
        popToSelf();
        constructData();
    });
}

// Adds a school, or replaces the one with the given name. With schools A and B, "B" gives place 1
// and is overwritten, while a name that isn't found gives -1 and appends.
void LXCompleteInfoViewController::pickTargetSchool(const QString& replacedName) {
    const auto ids = listOf(selecetSchoolsArray_, &Choice::id);
    const auto place = listOf(selecetSchoolsArray_, &Choice::name).indexOf(replacedName);
    const auto store = [=, this](const Choice& school) {
        // A school already in the list changes nothing, which keeps the ids unique; storing still
        // closes the picker.
        if (ids.contains(school.id)) return;
        (place < 0 ? selecetSchoolsArray_.emplace_back() : selecetSchoolsArray_[place]) = school;
    };
    pushView(std::make_shared<LXSchoolSelectViewController>(false, ids, storing(store)));
}

void LXCompleteInfoViewController::pickSubjects() {
    pushView(screens::make(
        routes::ChangeSubject{weakly(this, [this](const QString& ids, const QString& names) {
            // The subject screen reports blank ids when it is left without saving; the names shown
            // before then stay.
            if (isBlank(ids)) return;
            selectSubjectNameStr_ = names;
            constructData();
        })}));
}

void LXCompleteInfoViewController::selectPickerWith(const LXPickerRow*, const LXPickerRow*,
                                                    const QString& year) {
    if (!isBlank(year)) examYear_ = year;
    constructData();
}

// Checks in the order of the rows and names the first gap. The caller tests for null, so the
// complete case has to return a null text and not merely an empty one.
QString LXCompleteInfoViewController::missing() const {
    if (isBlank(localSchoolData_.name)) return "请选择本科学校";
    if (isBlank(selectMajorData_.name)) return "请选择报考专业";
    if (selecetSchoolsArray_.isEmpty()) return "请选择报考学校";
    if (isBlank(examYear_)) return "请选择考研年份";
    return isBlank(selectSubjectNameStr_) ? "请选择考试科目" : QString();
}

void LXCompleteInfoViewController::studyButtonMethod() {
    if (const auto text = missing(); !text.isNull()) return ui::toast(text);
    // The subjects aren't part of this request, because the subject screen saves them itself.
    LXChangeUserDataCommand().requestWithUserInfo(
        {.schids = listOf(selecetSchoolsArray_, &Choice::id).join(','),
         .speid = selectMajorData_.id,
         .preschid = localSchoolData_.id,
         .year = examYear_},
        waiting(this, [this](auto* output, bool failed) {
            if (failed) toastFailure(output);
            else saved();
        }));
}

void LXCompleteInfoViewController::saved() {
    // If this fetch fails, the screen stays open and the button can be pressed again, though the
    // target has already been sent.
    LXUserDataCommand().getMyInfo(waiting(this, [this](auto* output, bool failed) {
        if (failed) return toastFailure(output);
        ui::toast("资料完善成功!");
        // The login state is looked at once the dismissal has finished, not while this screen is
        // still closing.
        dismiss(true, [] { HostApplication::current().addUserLoginStateObserver(); });
    }));
}
