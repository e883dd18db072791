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
    void updateContent(const ui::Image& picture, const QString& address); // attaches it

    void cameraMethodWith(ui::Button& button) override;

private:
    void address(Post& post, const Comment*) const override { post.pic = pic_; }
    void sendAddCommentRequest(const Post& post, Completion<> done) override;
    void accepted(const Post& post, const LXBaseCommand_output&) override;
    void removePicture() { updateContent({}, ""); }

    QString aid_;
    PagedList<Comment, LXAskDetailCommand_output> answers_;
    ui::Image picture_;
    QString pic_; // its address at the service
};
