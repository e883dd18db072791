/*
 * Fetches the comments on one item page by page and sends what the student writes about it. A
 * refresh runs through `pages_` to loadCommentDataWith(), and the rows that come back replace the
 * list or extend it. A post gets its item in address() and goes out in sendAddCommentRequest();
 * neither request leaves while the item is null.
 */
#include "comments/ItemComments.h"

#include "api/course/LXAddCommentCommand.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"

namespace {

// Calls `ended` although nothing was sent, so that the caller's wait is over as after a real
// request.
void refuseWithoutItem(const std::function<void()>& ended) {
    ui::toast("请等待数据返回");
    call(ended);
}

} // namespace

ItemComments::ItemComments(const QRectF& frame, ui::View* screenView, Type type,
                           const QString& draft)
    : CommentThread(frame, screenView, Kind::Comments, draft),
      ftype_(QString::number(type)),
      pages_(
          commentTableView(), command_.input.psize,
          [this](bool refresh, auto done) { loadCommentDataWith(refresh, std::move(done)); },
          [](auto& output) { return output.list.list; }) {
    commentTableView()->setBackgroundColor(Qt::white);
    pages_.endsWithShortPage = false;
    if (type == ExamQuestion) pages_.emptyTips.reset();
    // `firstNew` is the index of the first row not shown yet. With 20 rows on show and 20 more
    // loaded it is 20, and mid(20) hands over the later ones alone.
    pages_.onRows = [this](int firstNew) {
        if (firstNew == 0) return showComments(pages_.rows);
        commentTableView()->appendComments(pages_.rows.mid(firstNew));
    };
}

// The same id again changes nothing, so the list and an open panel stay as they are.
void ItemComments::setItem(const QString& fid) {
    if (fid == fid_) return;
    fid_ = fid;
    askInputView()->draft.about = fid;
    if (!wasAskedFor_) return;
    closePanel();
    pages_.restart();
}

void ItemComments::loadCommentDataWith(bool refresh, LXCommentListCommand::Completion done) {
    wasAskedFor_ = true;
    if (fid_.isNull()) return refuseWithoutItem(done.ended);
    command_.getCommentListWith(fid_, ftype_, refresh, std::move(done));
}

void ItemComments::address(Post& post, const Comment* repliedTo) const {
    const auto& about = askInputView()->draft->about; // another lesson may have begun since
    post.fid = about.isNull() ? fid_ : about;
    // What the comment itself names wins over the list's own values: a reply to a comment with
    // `ftype` "6" goes out as "6", even from a list of type Lesson, which would give "3".
    if (repliedTo && !platform::isBlank(repliedTo->fid)) post.fid = repliedTo->fid;
    post.ftype = repliedTo && !platform::isBlank(repliedTo->ftype) ? repliedTo->ftype : ftype_;
}

void ItemComments::sendAddCommentRequest(const Post& post, Completion<> done) {
    if (post.fid.isNull()) return refuseWithoutItem(done.ended);
    LXAddCommentCommand().startAddCommentWith(
        {post.fid, post.ftype, post.pid, post.spid, post.content}, std::move(done));
}

void ItemComments::accepted(const Post& post, const LXBaseCommand_output& output) {
    if (!post.isReply()) return beginRefreshing();
    // The `state` of the answer serves as the id of the new reply.
    changeCommentDataWith(post, QString::number(output.state));
    // A refresh that is under way may come without the reply.
    if (commentTableView()->refreshHeader()->isRefreshing()) pages_.refresh();
}
