/*
 * Declares the screen for one question's comments, which takes the question's id from its route.
 */
#pragma once

#include "app/routes/CourseRoutes.h"

class ItemComments;

/// All that students say about one exam question.
class LXPracticeCommentViewController : public LXViewController {
public:
    explicit LXPracticeCommentViewController(const routes::QuestionComments& route)
        : questionID_(route.questionID) {}

    void viewDidLoad() override;
    void load() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    QString questionID_;
    // Null until viewDidLoad().
    ItemComments* thread_ = nullptr;
};
