/*
 * Shows the papers of one kind in a paged list and opens the tapped one, as a report if it is
 * finished and as a sheet of questions otherwise. A single row is fetched again by its place when
 * its sheet changes, or when a mock exam that had not begun is tapped. Both paths go through
 * replaceRow, which compares ids before it writes, and the whole list is loaded again where they
 * differ.
 */
#include "practice/lists/LXExerciseListViewController.h"

#include <algorithm>

#include "app/Failure.h"
#include "app/Waiting.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"
#include "practice/sheet/LXPracticeReportViewController.h"

namespace {

enum Progress { Finished = 1, Unfinished = 2 };
enum MockState { NotBegun = 0, Over = 2 };

} // namespace

void LXExerciseListViewController::viewDidLoad() {
    // Types count from 1, so type 1 takes the title at index 0; a type outside 1 to 3 gets 练习.
    showList(
        QStringList{"每日一练", "历年真题", "模考"}.value(route_.myExerciseListType - 1, "练习"),
        command_.input.psize,
        [this](bool refresh, auto done) {
            command_.getExerciseListWith(route_.sid, type(), refresh, done);
        },
        [](auto& output) { return output.list.list; });
    platform::observe(this, practice::changedNotify, [this](auto& sheet) { reloadRow(sheet); });
}

PracticeCell::Content LXExerciseListViewController::contentOf(const LXExerciseData& paper) {
    PracticeCell::Content row{
        paper.title, QString("做题人数%1人 平均正答率%2").arg(paper.utotal, paper.arpercent)};
    row.mark = route_.myExerciseListType == routes::PaperList::Daily
                   ? platform::formatDate(paper.starttime.toLongLong(), "M月\nd日")
                   : QString::number(platform::intValue(paper.year));
    // The order matters: a mock exam that has not begun shows 未开始 whatever its state, and a
    // finished paper shows its rate even when the exam is over.
    if (isMock() && paper.mkstate == NotBegun) {
        row.state = "未开始";
    } else if (paper.state == Finished) {
        row.state = paper.rpercent + "正确率";
        row.stateColor = practice::rightGreen;
    } else if (isMock() && paper.mkstate == Over) {
        row.state = "模考已结束";
    } else if (paper.state == Unfinished) {
        row.state = "未完成";
        row.stateColor = artwork::orange;
    }
    return row;
}

void LXExerciseListViewController::select(const LXExerciseData& paper, int index) {
    if (!isMock() || paper.mkstate != NotBegun) return open(paper);
    const auto openAsItStands = [this, index](auto* output, bool failed) {
        if (failed) return toastFailure(output);
        if (!replaceRow(index, *output)) return loadAgain();
        // Read again after replaceRow, because paper still holds the old mkstate.
        const auto now = list_->rows[index];
        if (now.mkstate == NotBegun) ui::toast("未开始");
        else if (isOnTop()) open(now);
    };
    command_.getExerciseListWithIndex(route_.sid, type(), index, waiting(this, openAsItStands));
}

void LXExerciseListViewController::open(const LXExerciseData& paper) {
    if (paper.state == Finished)
        return pushView(
            std::make_shared<LXPracticeReportViewController>(paper.exerciseId, paper.title));
    pushView(screens::make(routes::Practice{.examationID = paper.exerciseId,
                                            .isAnalysis = isMock() && paper.mkstate == Over,
                                            .popToViewController = this}));
}

void LXExerciseListViewController::reloadRow(const QString& sheetID) {
    const auto& rows = list_->rows;
    // Without a match find returns the end, so place equals the number of rows and nothing is
    // fetched.
    const int place =
        int(std::ranges::find(rows, sheetID, &LXExerciseData::exerciseId) - rows.begin());
    if (place == rows.size()) return;
    const auto replace = [this, place](auto* output, bool failed) {
        if (failed || !replaceRow(place, *output)) loadAgain();
    };
    command_.getExerciseListWithIndex(route_.sid, type(), place, weakly(this, replace));
}

/// False where the service, which knows a row by its place, has another one there meanwhile.
bool LXExerciseListViewController::replaceRow(int place,
                                              const LXExerciseListCommand_output& output) {
    const auto fresh = output.list.list.value(0);
    const auto old = list_->rows.value(place);
    // value gives a default row for an empty answer or a place past the end. Without the null test
    // two such rows would count as equal, and the write below would go out of range.
    if (fresh.exerciseId.isNull() || fresh.exerciseId != old.exerciseId) return false;
    list_->rows[place] = fresh;
    table_->reload();
    return true;
}
