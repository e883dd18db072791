/*
 * Shows comments as sections of a table, with the comment as header and its replies as rows.
 * Whenever comments are set, added or replaced, their heights are measured first and kept in
 * `heights_`, and the table then asks for counts and heights from there, while the cells take
 * their texts from `sourceDataArray_`. The two lists must stay equally long and in the same order.
 * Taps on rows and headers end in one call to `myDelegate`.
 */
#include "comments/LXStudyCommentTableView.h"

#include "app/views/PlainLook.h"
#include "comments/LXStudyCommentReplyCell.h"

namespace {

constexpr double footerHeight = 10;

struct Footer : ui::View {
    Footer() {
        setBackgroundColor(Qt::white);
        plain::addHairline(this, 10, footerHeight, artwork::ruleGray);
    }
};

} // namespace

LXStudyCommentTableView::LXStudyCommentTableView(const QRectF& frame, Style style)
    : LXRefreshTableView(frame, style) {
    setSeparators(false);
    setSectionHeights(0, footerHeight);
    setDataSource(this);
    setDelegate(this);
}

// Drops the texts and their heights together and lets appendComments() rebuild both.
void LXStudyCommentTableView::setSourceDataArray(const QList<Comment>& comments) {
    const auto given = comments; // `comments` may be sourceDataArray_ itself
    sourceDataArray_.clear();
    heights_.clear();
    appendComments(given);
}

// The heights must be there before reload(), since the number of sections is the size of
// `heights_`.
void LXStudyCommentTableView::appendComments(const QList<Comment>& comments) {
    for (const auto& comment : comments) heights_ << measure(comment);
    sourceDataArray_ += comments;
    reload();
}

// `section` must be that of a comment already in the list; the other comments keep their measured
// heights.
void LXStudyCommentTableView::replaceComment(int section, const Comment& comment) {
    heights_[section] = measure(comment);
    sourceDataArray_[section] = comment;
    reload();
}

// Both flags decide what is measured, so changing them later would leave the stored heights out of
// step with the cells. A comment with 5 replies gives 3 rows, the last 40 high, or 5 rows if
// `showAllComment` is set.
LXStudyCommentTableView::Heights LXStudyCommentTableView::measure(const Comment& comment) const {
    using Header = LXStudyCommentCell;
    using Row = LXStudyCommentReplyCell;
    Heights heights{showContenImage ? Header::getAskCellHeightWith(comment)
                                    : Header::getDiscussCellHeightWith(comment),
                    {}};
    const int rows = showAllComment ? Header::getCommentCellNumOfRowsWith(comment)
                                    : Header::getDiscussCellNumOfRowsWith(comment);
    for (int row = 0; row < rows; ++row) {
        heights.rows.push_back(showAllComment ? Row::getCommentReplyCellHeightWith(comment, row)
                                              : Row::getJiaoliuReplyCellHeightWith(comment, row));
    }
    return heights;
}

int LXStudyCommentTableView::numberOfRows(TableView&, int section) {
    return int(heights_.at(section).rows.size());
}

double LXStudyCommentTableView::heightForRow(TableView&, ui::IndexPath path) {
    return heights_.at(path.section).rows[size_t(path.row)];
}

double LXStudyCommentTableView::heightForHeader(TableView&, int section) {
    return heights_.at(section).header;
}

ui::TableCell* LXStudyCommentTableView::cellForRow(TableView&, ui::IndexPath path) {
    auto* cell = dequeue<LXStudyCommentReplyCell>("reply");
    const auto& comment = sourceDataArray_.at(path.section);
    // Has to make the same choice as measure(), or a row is drawn into a height meant for another
    // text.
    if (showAllComment) cell->updateCommentReplyCellWith(comment, path.row);
    else cell->updateJiaoliuReplyCellWith(comment, path.row);
    return cell;
}

ui::View* LXStudyCommentTableView::viewForHeader(TableView&, int section) {
    auto* header = dequeueHeader<LXStudyCommentCell>("comment");
    const auto& comment = sourceDataArray_.at(section);
    // The list makes itself the header's delegate, so header taps arrive in answerQuestionWith().
    if (showContenImage) header->updateAskCellWith(comment, section, this, showAllComment);
    else header->updateCommentCellWith(comment, section, this, showAllComment);
    return header;
}

ui::View* LXStudyCommentTableView::viewForFooter(TableView&, int) {
    return dequeueHeader<Footer>("line");
}

void LXStudyCommentTableView::didSelectRow(TableView&, ui::IndexPath path) {
    // With two replies and the opening row on show, row 1 asks for a reply to that reply and row 2
    // for all replies. With `showAllComment`, row 2 is a reply like the others.
    const bool opensAll = !showAllComment && LXStudyCommentReplyCell::opensAllReplies(path.row);
    if (!myDelegate) return;
    myDelegate->selectExamCommentWith(
        path.section, path.row, opensAll ? CommentEvent::AllReplies : CommentEvent::ReplyToReply);
}

// A header has no row, so 0 is passed to fill the place.
void LXStudyCommentTableView::answerQuestionWith(int section, CommentEvent type) {
    if (myDelegate) myDelegate->selectExamCommentWith(section, 0, type);
}
