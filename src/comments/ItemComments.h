#pragma once

#include "api/course/LXCommentListCommand.h"
#include "app/PagedList.h"
#include "comments/CommentThread.h"

/// What students say about a video lesson or an exam question, page by page:
///
///     comments_ = pages->add<ItemComments>(frame, view(), ItemComments::Lesson, "…");
///     comments_->setItem(lesson.vid);
///     comments_->beginRefreshing();
class ItemComments : public CommentThread {
public:
    enum Type { Lesson = 3, ExamQuestion = 6 }; // the service's `ftype`

    ItemComments(const QRectF& frame, ui::View* screenView, Type type, const QString& draft);

    /// Loads nothing by itself, unless the comments on another item had been asked for: those give
    /// way to the new ones.
    void setItem(const QString& fid);

private:
    void address(Post& post, const Comment* repliedTo) const override;
    void sendAddCommentRequest(const Post& post, Completion<> done) override;
    void accepted(const Post& post, const LXBaseCommand_output& output) override;
    void loadCommentDataWith(bool refresh, LXCommentListCommand::Completion done);

    QString fid_; // null until the screen knows its item
    QString ftype_;
    bool wasAskedFor_ = false;
    LXCommentListCommand command_;
    PagedList<Comment, LXCommentListCommand_output> pages_;
};
