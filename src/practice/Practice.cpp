#include "practice/Practice.h"

#include "practice/LXCorrectionViewController.h"
#include "practice/PracticeLook.h"
#include "practice/lists/LXEnglishExamListViewController.h"
#include "practice/lists/LXExerciseListViewController.h"
#include "practice/lists/LXExerciseRecordListViewController.h"
#include "practice/lists/LXExerciseViewController.h"
#include "practice/lists/LXSheetExamListViewController.h"
#include "practice/sheet/LXPracticeViewController.h"

void addPractice(AppDelegate&) {
    ui::addPictures(practice::pictures());
    screens::add<routes::PracticeHome, LXExerciseViewController>();
    screens::add<routes::PaperList, LXExerciseListViewController>();
    screens::add<routes::QuestionTree, LXSheetExamListViewController>();
    screens::add<routes::SpecialTopics, LXEnglishExamListViewController>();
    screens::add<routes::PracticeRecords, LXExerciseRecordListViewController>();
    screens::add<routes::Practice, LXPracticeViewController>();
    screens::add<routes::Correction, LXCorrectionViewController>();
}
