#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct StudyHome {
    static constexpr auto screen = "LXStudyMainViewController";
};

struct Discover {
    static constexpr auto screen = "LXDiscoverViewController";
};

struct CourseDetail {
    static constexpr auto screen = "LXStudyDetailViewController";
    QString goodsID;
};

struct JointOffer {
    static constexpr auto screen = "LXActivityDetailViewController";
    QString activityID;
};

struct MyQuestions {
    static constexpr auto screen = "LXMyAskListViewController";
    QString selectSid{};
};

struct QuestionComments {
    static constexpr auto screen = "LXPracticeCommentViewController";
    QString questionID;
};

} // namespace routes
