#include "practice/Practice.h"

#include <algorithm>

#include "api/practice/LXExerciseRecordListCommand.h"
#include "api/practice/LXSubmitPracticeCommand.h"
#include "app/AppDelegate.h"
#include "platform/net/Reachability.h"
#include "practice/LXCorrectionViewController.h"
#include "practice/PracticeLook.h"
#include "practice/lists/LXEnglishExamListViewController.h"
#include "practice/lists/LXExerciseListViewController.h"
#include "practice/lists/LXExerciseRecordListViewController.h"
#include "practice/lists/LXExerciseViewController.h"
#include "practice/lists/LXSheetExamListViewController.h"
#include "practice/sheet/LXPracticeViewController.h"

/// A sheet that the service has accepted is done, also when the student has left it or the program.
static void heard(const Outbox::Post& post) {
    const auto sheetID = post.fields["id"].toString();
    if (post.path == LXSubmitPracticeCommand().path) {
        SavedSheet(post.uid, sheetID)
            .saveSubmitted(post.fields["answers"].toString(), post.fields["ptime"].toString());
        platform::notify(practice::submittedNotify, sheetID);
    }
    if (!sheetID.isNull()) platform::notify(practice::changedNotify, sheetID);
}

/// A paper that waits may have been handed in on another device since, or have arrived though its
/// answer was lost. Sent again, it would take the place of that result.
static void sendUnlessNewer(const Outbox::Post& post, const std::function<void()>& send,
                            const Outbox::Outcome& outcome) {
    const auto isNewer = [post](const LXExerciseRecordData& record) {
        return record.sheetid == post.fields["id"] && record.state != 0 &&
               record.subtime >= post.time;
    };
    const auto answered = [=](auto* output, bool failed) {
        if (!failed && std::ranges::none_of(output->list.list, isNewer)) send();
        else outcome(output, failed);
    };
    LXExerciseRecordListCommand records;
    records.input.psize = 100; // in place of several pages
    records.getExerciseRecordListWith(post.fields["sid"].toString(), true, answered);
}

void addPractice(AppDelegate& delegate) {
    Outbox::heard.connect(&delegate, heard);
    Outbox::beforeAgain[LXSubmitPracticeCommand().path] = sendUnlessNewer;
    // A paper that waits for the network goes out once it is there, though nobody taps.
    platform::Reachability::shared().changed.connect(&delegate,
                                                     [](auto) { Outbox::ofStudent().send(); });
    ui::addPictures(practice::pictures());
    screens::add<routes::PracticeHome, LXExerciseViewController>();
    screens::add<routes::PaperList, LXExerciseListViewController>();
    screens::add<routes::QuestionTree, LXSheetExamListViewController>();
    screens::add<routes::SpecialTopics, LXEnglishExamListViewController>();
    screens::add<routes::PracticeRecords, LXExerciseRecordListViewController>();
    screens::add<routes::Practice, LXPracticeViewController>();
    screens::add<routes::Correction, LXCorrectionViewController>();
}
