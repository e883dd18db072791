/*
 * Joins a paged request for one question to a thread of comments: the question becomes the table's
 * header and its answers become the rows. Sending goes through the request for added answers, and
 * accepted() then decides how the thread catches up. A picture belongs to the Writing it was
 * chosen for, so that object is passed along with it.
 */
#include "course/questions/AnswerThread.h"

#include "api/course/LXAskAddAnswerCommand.h"
#include "course/questions/LXStudyCommentTableHeaderView.h"
#include "platform/core/Callback.h"
#include "ui/LXFullScreenImageView.h"

AnswerThread::AnswerThread(ui::View* screenView, QString aid)
    : CommentThread(screenView->bounds(), screenView, Kind::Answers, "answer " + aid),
      aid_(std::move(aid)),
      answers_(
          commentTableView(), 0,
          [this](bool, auto done) { LXAskDetailCommand().getAskDetailWithAid(aid_, done); },
          [this](auto& output) {
              // Built anew from each output, so the question above the answers is as fresh as they
              // are.
              commentTableView()->setHeaderView(new LXStudyCommentTableHeaderView(output.info));
              return output.list;
          }) {
    setStretch(ui::FlexibleHeight);
    answers_.emptyTips.reset();
    // The index of the first new row is ignored; the thread is handed all rows each time.
    answers_.onRows = [this](int) { showComments(answers_.rows); };
}

void AnswerThread::updateContent(const ui::Image& picture, const QString& address,
                                 const std::shared_ptr<Writing>& answer) {
    answer->picture = picture;
    answer->onpic = address;
    askInputView()->draft.onShow();
}

void AnswerThread::cameraMethodWith(ui::Button& button) {
    // A copy of the shared pointer, so that the callback below clears the picture of this very
    // answer even if the draft has turned to another by then.
    const auto answer = this->answer();
    askInputView()->draft.isInHand = true;
    if (answer->picture.isNull()) return call(onPickPicture);
    LXFullScreenImageView::showAttached(this, answer->picture, button,
                                        [=, this] { updateContent({}, "", answer); });
}

void AnswerThread::sendAddCommentRequest(const Post& post, Completion<> done) {
    LXAskAddAnswerCommand().startAddAskAnswerWith(
        {aid_, post.pid, post.spid, post.content, post.pic}, std::move(done));
}

void AnswerThread::accepted(const Post& post, const LXBaseCommand_output& output) {
    // Anything but a reply reloads the thread. A reply is first entered with the state that the
    // service returned, then the question is fetched again.
    if (!post.isReply()) return beginRefreshing();
    changeCommentDataWith(post, QString::number(output.state));
    getAskDetail();
}
