#include "practice/lists/LXExerciseListViewController.h"

#include <algorithm>

#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"
#include "practice/sheet/LXPracticeReportViewController.h"

namespace {

enum Progress { Finished = 1, Unfinished = 2 };
enum MockState { NotBegun = 0, Over = 2 };

} // namespace

void LXExerciseListViewController::viewDidLoad() {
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

void LXExerciseListViewController::select(const LXExerciseData& paper, int) {
    if (isMock() && paper.mkstate == NotBegun) return ui::toast("未开始");
    if (paper.state == Finished)
        return pushView(
            std::make_shared<LXPracticeReportViewController>(paper.exerciseId, paper.title));
    pushView(screens::make(routes::Practice{.examationID = paper.exerciseId,
                                            .isAnalysis = isMock() && paper.mkstate == Over,
                                            .popToViewController = this}));
}

/// Loads one row anew. The service knows it by its place, where another one may stand meanwhile.
void LXExerciseListViewController::reloadRow(const QString& sheetID) {
    const auto& rows = list_->rows;
    const auto place = std::ranges::find(rows, sheetID, &LXExerciseData::exerciseId) - rows.begin();
    if (place == rows.size()) return;
    const auto replace = [=, this](auto* output, bool failed) {
        const auto fresh = failed ? LXExerciseData() : output->list.list.value(0);
        const auto old = list_->rows.value(place);
        if (fresh.exerciseId != sheetID || old.exerciseId != sheetID) return loadAgain();
        list_->rows[place] = fresh;
        table_->reload();
    };
    command_.getExerciseListWithIndex(route_.sid, type(), int(place), weakly(this, replace));
}
