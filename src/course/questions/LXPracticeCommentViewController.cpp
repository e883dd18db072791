#include "course/questions/LXPracticeCommentViewController.h"

#include "comments/ItemComments.h"

void LXPracticeCommentViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("研友评论");
    auto* thread = view()->add<ItemComments>(view()->bounds(), view(), ItemComments::ExamQuestion);
    thread->setStretch(ui::FlexibleHeight);
    thread->setItem(questionID_);
    thread->beginRefreshing();
}

void LXPracticeCommentViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    setCanDragBack(false);
}

void LXPracticeCommentViewController::viewWillDisappear(bool animated) {
    LXViewController::viewWillDisappear(animated);
    if (navigation()) navigation()->setEdgeSwipe(true);
}
