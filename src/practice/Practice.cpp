#include "practice/Practice.h"

#include "api/practice/LXSubmitPracticeCommand.h"
#include "app/AppDelegate.h"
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

void addPractice(AppDelegate& delegate) {
    Outbox::heard.connect(&delegate, heard);
    ui::addPictures(practice::pictures());
    screens::add<routes::PracticeHome, LXExerciseViewController>();
    screens::add<routes::PaperList, LXExerciseListViewController>();
    screens::add<routes::QuestionTree, LXSheetExamListViewController>();
    screens::add<routes::SpecialTopics, LXEnglishExamListViewController>();
    screens::add<routes::PracticeRecords, LXExerciseRecordListViewController>();
    screens::add<routes::Practice, LXPracticeViewController>();
    screens::add<routes::Correction, LXCorrectionViewController>();
}
