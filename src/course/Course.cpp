/*
 * Makes the course part known to the app: addCourse registers the drawn pictures and then ties
 * each route to the controller that shows it. A new screen needs its include and its own line in
 * that list, and pictures drawn in code go into course::pictures().
 */
#include "course/Course.h"

#include "course/CourseLook.h"
#include "course/LXDiscoverViewController.h"
#include "course/detail/LXStudyDetailViewController.h"
#include "course/home/LXStudyMainViewController.h"
#include "course/offers/LXActivityDetailViewController.h"
#include "course/questions/LXMyAskListViewController.h"
#include "course/questions/LXPracticeCommentViewController.h"

void addCourse(AppDelegate&) {
    ui::addPictures(course::pictures());
    screens::add<routes::StudyHome, LXStudyMainViewController>();
    screens::add<routes::Discover, LXDiscoverViewController>();
    screens::add<routes::CourseDetail, LXStudyDetailViewController>();
    screens::add<routes::JointOffer, LXActivityDetailViewController>();
    screens::add<routes::MyQuestions, LXMyAskListViewController>();
    screens::add<routes::QuestionComments, LXPracticeCommentViewController>();
}
