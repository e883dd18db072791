#pragma once

#include <QList>
#include <QString>
#include <QVariantMap>

#include "api/course/LXAskListCommand.h"
#include "app/routes/Screens.h"
#include "platform/core/Weak.h"

namespace routes {

struct PracticeHome {
    static constexpr auto screen = "LXExerciseViewController";
};

struct PaperList {
    static constexpr auto screen = "LXExerciseListViewController";
    enum Type { Daily = 1, PastPapers, MockExams };
    int myExerciseListType; // a link may name any number
    QString sid;
};

struct QuestionTree {
    static constexpr auto screen = "LXSheetExamListViewController";
    enum Type { Chapters, WrongQuestions, Favourites };
    Type myExerciseListType;
    QString sid;
};

struct SpecialTopics {
    static constexpr auto screen = "LXEnglishExamListViewController";
    QString sid;
};

struct PracticeRecords {
    static constexpr auto screen = "LXExerciseRecordListViewController";
    QString sid;
};

struct Practice {
    static constexpr auto screen = "LXPracticeViewController";
    QString examationID{};
    bool isAnalysis = false;
    bool isCreatePractice = false; // a new sheet from collectionDic, in place of examationID
    QVariantMap collectionDic{};
    platform::Weak<LXViewController> popToViewController{}; // after quitting or submitting
};

struct Correction {
    static constexpr auto screen = "LXCorrectionViewController";
    enum Type { ErrorReport, Question };
    Type correctType;
    bool isTest = false;                   // the error is in a video, not in an exam question
    QString fid{};                         // what has the error
    QList<LXCourseSubjectData> sidArray{}; // what a question may be about
};

inline constexpr auto askSuccessNotify = "LXCorrectionViewControllerAskSuccessNotify";

} // namespace routes
