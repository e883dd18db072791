/*
 * Draws the rows below a comment: a reply with its names in blue, or the link that opens all
 * replies. Heights are computed statically from the same styled text and width that the cell later
 * draws with, so a change to one side must be made on the other. Both kinds of row share one cell
 * class, so an update sets the visibility of both labels.
 */
#include "comments/LXStudyCommentReplyCell.h"

#include <cmath>

#include "app/views/PlainLook.h"

namespace {

const QColor linkBlue(45, 135, 226);
const QColor bandGray(242, 242, 242);
constexpr double padding = 11;
constexpr double allRepliesHeight = 40;

double bandWidth() { return ui::screenWidth() - 60; }
// Leaves 8 on either side of the text: on a screen 375 wide the band is 315 and the text 299.
double textWidth() { return bandWidth() - 16; }

} // namespace

LXStudyReplyCell::LXStudyReplyCell()
    : spUpLine_(content()->add<ui::View>(QRectF(0, 0, bandWidth(), 0.5))) {
    spUpLine_->setBackgroundColor(artwork::ruleGray);
    content()->setBackgroundColor(bandGray);
    // The table's own highlight is made invisible, because setHighlighted() darkens the band
    // instead.
    setHighlightColor(Qt::transparent);
}

void LXStudyReplyCell::setHighlighted(bool highlighted) {
    TableCell::setHighlighted(highlighted);
    content()->setBackgroundColor(highlighted ? artwork::ruleGray : bandGray);
}

void LXStudyReplyCell::layoutSubviews() { content()->setFrame(50, 0, bandWidth(), height()); }

LXStudyCommentReplyCell::LXStudyCommentReplyCell()
    : text_(content()->add<ui::Label>()),
      allReplies_(plain::addText(content(), {0, 0, bandWidth(), allRepliesHeight}, "查看全部回复",
                                 12, linkBlue, ui::Alignment::Center)) {
    text_->setLines(0);
}

// The opening row stands in place of the third reply and reads nothing from `son`.
void LXStudyCommentReplyCell::updateJiaoliuReplyCellWith(const Comment& comment, int row) {
    if (!opensAllReplies(row)) return updateCommentReplyCellWith(comment, row);
    text_->setHidden(true);
    allReplies_->setHidden(false);
}

double LXStudyCommentReplyCell::getJiaoliuReplyCellHeightWith(const Comment& comment, int row) {
    return opensAllReplies(row) ? allRepliesHeight : getCommentReplyCellHeightWith(comment, row);
}

void LXStudyCommentReplyCell::updateCommentReplyCellWith(const Comment& comment, int row) {
    text_->setStyledText(getContentAttriStringWith(comment.son[row]));
    text_->setHidden(false);
    allReplies_->setHidden(true);
}

double LXStudyCommentReplyCell::getCommentReplyCellHeightWith(const Comment& comment, int row) {
    const ui::TextLayout text(getContentAttriStringWith(comment.son[row]), textWidth());
    // Rounded up so that a fraction does not cost the last line: a text 28.6 high gives 29 + 22 =
    // 51, and layoutSubviews() takes the 22 off again.
    return std::ceil(text.size().height()) + 2 * padding;
}

ui::StyledText LXStudyCommentReplyCell::getContentAttriStringWith(
    const LXCourseCommentSonData& reply) {
    ui::StyledText text({}, ui::systemFont(12), artwork::ink);
    text.append(reply.uname, {.color = linkBlue});
    // A reply to someone else reads "A回复B:text"; if both names are equal it is just "A:text".
    if (reply.uname != reply.funame) text.append("回复").append(reply.funame, {.color = linkBlue});
    return text.append(":" + reply.content);
}

void LXStudyCommentReplyCell::layoutSubviews() {
    LXStudyReplyCell::layoutSubviews();
    text_->setFrame(8, padding, textWidth(), height() - 2 * padding);
}
