/*
 * Hosts the comment thread of one exam question and keeps dragging back switched off while the
 * screen is showing. The thread is made and given its question in viewDidLoad(), which load()
 * relies on.
 */
#include "course/questions/LXPracticeCommentViewController.h"

#include "comments/ItemComments.h"

void LXPracticeCommentViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("研友评论");
    thread_ = view()->add<ItemComments>(view()->bounds(), view(), ItemComments::ExamQuestion,
                                        "question " + questionID_);
    thread_->setStretch(ui::FlexibleHeight);
    thread_->setItem(questionID_);
}

void LXPracticeCommentViewController::load() { thread_->beginRefreshing(); }

void LXPracticeCommentViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    setCanDragBack(false);
}

void LXPracticeCommentViewController::viewWillDisappear(bool animated) {
    LXViewController::viewWillDisappear(animated);
    // Turns the edge swipe on for whatever screen comes next. The controller may no longer be in a
    // navigation by now.
    if (navigation()) navigation()->setEdgeSwipe(true);
}
