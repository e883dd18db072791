#pragma once

#include "api/course/LXCourseCommentData.h"
#include "platform/core/Weak.h"
#include "platform/view/controls/Button.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/Label.h"

/// What a tap in a list of comments asks for.
enum class CommentEvent { ReplyToComment = 1, ReplyToReply = 2, CloseReplies = 3, AllReplies = 6 };

class LXStudyCommentCellDelegate {
public:
    virtual void answerQuestionWith(int section, CommentEvent type) = 0;

protected:
    ~LXStudyCommentCellDelegate() = default;
};

/// A comment, or an answer to a question, as the header above its replies.
class LXStudyCommentCell : public ui::View {
public:
    using Comment = LXCourseCommentFatherData;
    using Delegate = platform::Weak<LXStudyCommentCellDelegate>;

    LXStudyCommentCell();

    // `isAllComment`: above all of its replies, a comment has a control that closes them.
    void updateCommentCellWith(const Comment& comment, int section, const Delegate& delegate,
                               bool isAllComment);
    void updateAskCellWith(const Comment& answer, int section, const Delegate& delegate,
                           bool isAllComment);

    static double getDiscussCellHeightWith(const Comment& comment);
    static double getAskCellHeightWith(const Comment& answer);
    static int getDiscussCellNumOfRowsWith(const Comment& comment);
    static int getCommentCellNumOfRowsWith(const Comment& comment);

    void layoutSubviews() override;

private:
    void show(const Comment& comment, int section, const Delegate& delegate, bool isAllComment);
    void tell(int section, CommentEvent type) const;

    ui::ImageView* avatar_;
    ui::Label* name_;
    ui::Label* content_;
    ui::ImageView* picture_;
    ui::Label* time_;
    ui::Button* close_;
    Delegate delegate_;
    int section_ = 0;
    QString pic_;
    double besideText_ = 0; // the height without the text, which is measured only once
    double timeGap_ = 0;
};
