/*
 * Runs a list of comments or answers with a bar for writing and a panel with all replies to one
 * comment. Events of both tables arrive in selectExamCommentWith, which opens or closes the panel
 * or notes in reply_ whom the next text answers. addCommentWith makes a post of the text and sends
 * it. changeCommentDataWith puts a reply into the tables without a reload. Whether the panel is
 * hidden decides which table an event refers to, so that flag is state and not just looks.
 */
#include "comments/CommentThread.h"

#include "api/client/UserDataCenter.h"
#include "app/Failure.h"
#include "platform/core/Text.h"
#include "platform/view/base/Animation.h"

/// The section of a comment; -1 when it isn't in the table.
static int sectionOf(const QString& commentId, const LXStudyCommentTableView& table) {
    const auto& comments = table.sourceDataArray();
    const auto found =
        std::ranges::find(comments, commentId, &LXStudyCommentTableView::Comment::commentId);
    return found == comments.end() ? -1 : int(found - comments.begin());
}

CommentThread::CommentThread(const QRectF& frame, ui::View* screenView, Kind kind,
                             const QString& draft)
    : View(frame),
      kind_(kind),
      list_(add<LXStudyCommentTableView>()),
      panel_(screenView->add<LXStudyCommentTableView>()),
      bar_(add<LXStudyAskInputView>(
          kind == Kind::Answers ? LXStudyAskButtonCell::WithCamera : LXStudyAskButtonCell::TextOnly,
          screenView, draft)) {
    for (auto* table : {list_, panel_}) {
        table->showContenImage = kind == Kind::Answers;
        table->myDelegate = this;
    }
    panel_->showAllComment = true;
    panel_->setShowHeaderView(false);
    panel_->setBackgroundColor(Qt::white);
    panel_->setHidden(true);
    bar_->myDelegate = this;
    // Wraps the handler that the draft already has, which must still run. The panel's height
    // depends on whether the draft is being sent, so it is fitted afterwards.
    bar_->draft.onShow = [this, showDraft = bar_->draft.onShow] {
        showDraft();
        fitPanel();
    };
    CommentThread::layoutSubviews();
    platform::later(this, [this] { raiseLayers(); }); // once the screen has added all its views
}

void CommentThread::layoutSubviews() {
    // The bar goes first, since the list ends at its top.
    bar_->setBottom(height());
    list_->setFrame(0, 0, width(), bar_->top());
}

void CommentThread::raiseLayers() {
    // The panel is a child of the screen's view, not of this one, so views that the screen adds
    // later would cover it.
    panel_->superview()->bringSubviewToFront(panel_);
    bar_->addGrowingTextView();
}

void CommentThread::beginRefreshing() {
    auto* header = list_->refreshHeader();
    header->end(); // a load that is under way may not have the latest
    header->begin();
}

void CommentThread::selectExamCommentWith(int section, int row, CommentEvent type) {
    if (type == CommentEvent::CloseReplies) return closePanel();
    // The section counts in the table that is visible: in the panel it is 0, wherever the comment
    // stands in the list.
    const auto& comments = (panel_->isHidden() ? list_ : panel_)->sourceDataArray();
    // The table may have become shorter since the event's row was drawn; such an event is dropped.
    if (section >= comments.size()) return;
    // A copy, because openPanel replaces the panel's data.
    const auto comment = comments[section];
    if (type == CommentEvent::AllReplies) return openPanel(comment);
    // A spid of "0" marks a reply to the comment itself. For a reply to reply 7 of comment 3, pid
    // is 3 and spid is 7.
    if (type == CommentEvent::ReplyToComment) return replyTo(comment, comment, "0");
    if (row < comment.son.size()) replyTo(comment, comment.son[row], comment.son[row].commentId);
}

void CommentThread::replyTo(const Comment& comment, const CommentFields& target,
                            const QString& spid) {
    // Kept until the text is sent, as addCommentWith is told only whether the comment is new.
    reply_ = {.pid = comment.commentId, .spid = spid, .funame = target.uname};
    address(reply_, &comment);
    bar_->showTextViewWith(target.uname);
}

void CommentThread::addCommentWith(const QString& text, bool isNewComment) {
    Post post = isNewComment ? Post() : reply_;
    if (isNewComment) address(post, nullptr);
    post.content = text;
    post.pic = bar_->draft->onpic;

    // The post is held by value, so that a later reply_ can't change what this answer belongs to.
    // accepted() is skipped once the thread is gone.
    auto show = weakly(this, [this, post](const auto& output) { accepted(post, output); });
    const auto answered = [show, kind = kind_](LXBaseCommand_output* output, bool failed) mutable {
        // Failures are told for both kinds, success only for comments. This part doesn't use the
        // thread, so the message also comes after it has closed.
        if (failed || kind == Kind::Comments) toastAnswer(output, failed);
        if (!failed) show(*output);
    };
    sendAddCommentRequest(post, bar_->draft.sending(answered));
    bar_->draft.next();
}

void CommentThread::showComments(const QList<Comment>& comments) {
    list_->setSourceDataArray(comments);
    // The list must have its new data by now, as the panel copies its comment from there.
    updatePanel();
}

void CommentThread::changeCommentDataWith(const Post& reply, const QString& replyId) {
    LXCourseCommentSonData son;
    son.commentId = replyId;
    son.uname = UserDataCenter::defaultCenter().uname;
    son.funame = reply.funame;
    son.content = reply.content;

    // The panel may show a comment that a refresh has dropped from the list.
    for (auto* table : {list_, panel_}) {
        const int section = sectionOf(reply.pid, *table);
        // Each table is looked up on its own, since the comment may be in one, both or neither.
        if (section < 0) continue;
        auto comment = table->sourceDataArray()[section];
        const auto isIt = [&](const auto& other) { return other.commentId == replyId; };
        // Also keeps the count from being raised twice for one reply.
        if (std::ranges::any_of(comment.son, isIt)) continue; // a refresh has brought it already
        comment.son.prepend(son);
        // The count is kept as text: "4" becomes "5".
        comment.replays = QString::number(platform::intValue(comment.replays) + 1);
        table->replaceComment(section, comment);
    }
}

void CommentThread::openPanel(const Comment& comment) {
    const auto room = panel_->superview()->size();
    // Starts just below the visible area. fitPanel then gives it its final height, so the
    // animation has only to move it up.
    panel_->setFrame(0, room.height(), room.width(), 0);
    fitPanel();
    panel_->setSourceDataArray({comment});
    panel_->setOffset({});
    panel_->setHidden(false);
    ui::animate(0.2, [this] { panel_->setY(panelTop); }, {.curve = ui::Curve::EaseOut});
}

/// While something is being sent, the bar below the panel says so.
void CommentThread::fitPanel() {
    const double bar = bar_->draft.isSending() ? bar_->height() : 0;
    panel_->setHeight(panel_->superview()->height() - panelTop - bar);
}

void CommentThread::updatePanel() {
    if (panel_->isHidden()) return;
    // first() needs a comment to be there: openPanel sets one before it shows the panel.
    const int section = sectionOf(panel_->sourceDataArray().first().commentId, *list_);
    // If a refresh has dropped the comment from the list, the panel keeps the one it has.
    if (section >= 0) panel_->replaceComment(0, list_->sourceDataArray()[section]);
}

// The comment stays in the hidden panel until openPanel replaces it, but events refer to the list
// again from here on.
void CommentThread::closePanel() { panel_->setHidden(true); }
