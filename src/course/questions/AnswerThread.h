#pragma once

#include "api/course/LXAskDetailCommand.h"
#include "app/PagedList.h"
#include "comments/CommentThread.h"

/// A question with its answers. What the student adds may carry one picture.
class AnswerThread : public CommentThread {
public:
    AnswerThread(ui::View* screenView, QString aid);

    void getAskDetail() { answers_.refresh(); }

    std::function<void()> onPickPicture; // the camera was tapped, and none is attached
    const std::shared_ptr<Writing>& answer() const { return askInputView()->draft.writing(); }
    /// Attaches a picture to the answer.
    void updateContent(const ui::Image& picture, const QString& address,
                       const std::shared_ptr<Writing>& answer);

    void cameraMethodWith(ui::Button& button) override;

private:
    void sendAddCommentRequest(const Post& post, Completion<> done) override;
    void accepted(const Post& post, const LXBaseCommand_output&) override;

    QString aid_;
    PagedList<Comment, LXAskDetailCommand_output> answers_;
};
