#pragma once

#include "comments/LXStudyAskInputView.h"
#include "comments/LXStudyCommentTableView.h"

/// A thread that the student reads and writes into: the list with the input bar below it, and the
/// panel that slides up with all replies of one comment. Subclasses bring the requests.
class CommentThread : public ui::View,
                      public LXStudyCommentTableViewDelegate,
                      public LXStudyAskInputViewDelegate {
public:
    using Comment = LXCourseCommentFatherData;

    LXStudyCommentTableView* commentTableView() const { return list_; }
    void beginRefreshing(); // as if the list had been pulled down
    double panelTop = 0;    // in the screen's view; the open panel covers what is below

    void selectExamCommentWith(int section, int row, CommentEvent type) override;
    void addCommentWith(const QString& text, bool isNewComment) override;
    void layoutSubviews() override;

protected:
    enum class Kind { Comments, Answers }; // answers have pictures, and a camera in the bar

    /// What is sent. It travels with its request, so the answer is not misled by later taps.
    struct Post {
        QString pid = "0";  // the comment that is replied to, or whose reply is
        QString spid = "0"; // the reply that is replied to
        QString funame{};   // who wrote what is replied to
        QString fid{};      // the item that is talked about
        QString ftype{};
        QString pic{};
        QString content{};

        bool isReply() const { return pid != "0"; }
    };

    /// The panel and the text entry lie in `screenView`, over all else that it has.
    CommentThread(const QRectF& frame, ui::View* screenView, Kind kind, const QString& draft);

    /// Adds to a post where it belongs, when its target is chosen. Null: a new comment.
    virtual void address(Post& /*post*/, const Comment* /*repliedTo*/) const {}
    virtual void sendAddCommentRequest(const Post& post, Completion<> done) = 0;
    /// Shows what the service has taken, while the page is open.
    virtual void accepted(const Post& post, const LXBaseCommand_output& output) = 0;

    LXStudyAskInputView* askInputView() const { return bar_; }
    void showComments(const QList<Comment>& comments);                     // an open panel follows
    void changeCommentDataWith(const Post& reply, const QString& replyId); // shows it at once
    void closePanel();

private:
    void replyTo(const Comment& comment, const CommentFields& target, const QString& spid);
    void openPanel(const Comment& comment);
    void fitPanel();
    void updatePanel();
    void raiseLayers();

    const Kind kind_;
    LXStudyCommentTableView* list_;
    LXStudyCommentTableView* panel_;
    LXStudyAskInputView* bar_;
    Post reply_; // to the target that was chosen last
};
