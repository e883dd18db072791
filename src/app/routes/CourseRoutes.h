/*
 * Tells which course screen to open and with what; selectSid may be left out and is then null.
 */
#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct StudyHome {};

struct Discover {};

struct CourseDetail {
    QString goodsID;
};

struct JointOffer {
    QString activityID;
};

struct MyQuestions {
    QString selectSid{};
};

struct QuestionComments {
    QString questionID;
};

} // namespace routes
