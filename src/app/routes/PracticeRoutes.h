#pragma once

#include <QList>
#include <QString>

#include "api/course/LXAskListCommand.h"
#include "api/practice/LXCreatePracticeCommand.h"
#include "app/routes/Screens.h"
#include "platform/core/Weak.h"

namespace routes {

struct PracticeHome {};

struct PaperList {
    enum Type { Daily = 1, PastPapers, MockExams };
    int myExerciseListType; // a link may name any number
    QString sid;
};

struct QuestionTree {
    enum Type { Chapters, WrongQuestions, Favourites };
    Type myExerciseListType;
    QString sid;
};

struct SpecialTopics {
    QString sid;
};

struct PracticeRecords {
    QString sid;
};

struct Practice {
    QString examationID{};
    bool isAnalysis = false;
    bool isCreatePractice = false; // a new sheet from collectionDic, in place of examationID
    LXCreatePracticeCommand_input collectionDic{};
    QString title{};                                        // null: the sheet's
    platform::Weak<LXViewController> popToViewController{}; // after quitting or submitting
};

struct Correction {
    enum Type { ErrorReport, Question };
    Type correctType;
    bool isInVideo = false;                // where the error is; else in an exam question
    QString fid{};                         // what has the error
    QList<LXCourseSubjectData> sidArray{}; // what a question may be about
};

inline constexpr auto askSuccessNotify = "LXCorrectionViewControllerAskSuccessNotify";

} // namespace routes
