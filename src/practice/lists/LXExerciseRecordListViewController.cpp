/*
 * Lists practice records page by page and opens the sheet behind a tapped one. Any changed sheet
 * loads the list again as a whole, because the notice is not matched to a row.
 */
#include "practice/lists/LXExerciseRecordListViewController.h"

#include "platform/core/Notifications.h"
#include "platform/core/Text.h"
#include "practice/sheet/LXPracticeViewController.h"

void LXExerciseRecordListViewController::viewDidLoad() {
    showList(
        "练习记录", command_.input.psize,
        [this](bool refresh, auto done) {
            command_.getExerciseRecordListWith(sid_, refresh, done);
        },
        [](auto& output) { return output.list.list; });
    platform::observe(this, practice::changedNotify, [this](auto&) { loadAgain(); });
}

PracticeCell::Content LXExerciseRecordListViewController::contentOf(
    const LXExerciseRecordData& record) {
    // State 0 is the unfinished one and offers 继续做题; any other shows the counts and offers 查看解析.
    const bool isFinished = record.state != 0;
    const auto progress =
        isFinished ? QString("\t 共%1题,答对%2题").arg(record.qnums, record.rnums) : "\t 未做完";
    return {.title = record.title,
            .detail = platform::formatDate(record.subtime, "yyyy年MM月dd日") + progress,
            .state = isFinished ? "查看解析" : "继续做题",
            .stateColor = isFinished ? artwork::blue : artwork::orange};
}

void LXExerciseRecordListViewController::select(const LXExerciseRecordData& record, int) {
    // The sheet is found by sheetid. State 1 opens it as an analysis, and a recordTypeID other
    // than 0 makes it timed.
    pushView(std::make_shared<LXPracticeViewController>(
        routes::Practice{.examationID = record.sheetid,
                         .isAnalysis = record.state == 1,
                         .popToViewController = this},
        LXPracticeViewController::Options{.isTimed =
                                              platform::intValue(record.recordTypeID) != 0}));
}
