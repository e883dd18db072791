#pragma once

#include "api/course/LXCourseCommentData.h"
#include "platform/view/scroll/TableView.h"

/// A row below a comment: a gray band beside the avatar's column, with a line along its top.
class LXStudyReplyCell : public ui::TableCell {
public:
    LXStudyReplyCell();

    void setHighlighted(bool highlighted) override;
    void layoutSubviews() override;

private:
    ui::View* spUpLine_;
};

/// One reply, or the row that opens all of them.
class LXStudyCommentReplyCell : public LXStudyReplyCell {
public:
    using Comment = LXCourseCommentFatherData;

    LXStudyCommentReplyCell();

    // In a discussion two replies are shown, and then the row that opens all.
    static bool opensAllReplies(int row) { return row >= 2; }
    void updateJiaoliuReplyCellWith(const Comment& comment, int row);
    static double getJiaoliuReplyCellHeightWith(const Comment& comment, int row);

    void updateCommentReplyCellWith(const Comment& comment, int row);
    static double getCommentReplyCellHeightWith(const Comment& comment, int row);

    static ui::StyledText getContentAttriStringWith(const LXCourseCommentSonData& reply);

    void layoutSubviews() override;

private:
    ui::Label* text_;
    ui::Label* allReplies_;
};
