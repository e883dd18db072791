/*
 * Draws one comment or answer above its replies, and works out beforehand how high that takes. The
 * static height methods measure the text and add a fixed amount for all that surrounds it; the
 * update methods store the same amount, and layoutSubviews() subtracts it from the height to get
 * the text's height back. The two sides must agree, or the text is cut or the time is misplaced.
 * Taps on the text and the closing button go to the delegate through tell().
 */
#include "comments/LXStudyCommentCell.h"

#include "api/client/LXSettings.h"
#include "app/views/PlainLook.h"
#include "comments/CommentLook.h"
#include "platform/core/Text.h"
#include "platform/view/base/Gesture.h"

using platform::isBlank;

namespace {

constexpr double textLeft = 50;
constexpr double textTop = 37;
constexpr double textSize = 14;
constexpr double pictureSide = 100;
constexpr double gap = 10;
// Made up of 37 above the text, a gap of 8, 13 for the time and 2 left below it.
constexpr double besideCommentText = 60;

double textWidth() { return ui::screenWidth() - 60; }

double heightOfText(const LXCourseCommentFatherData& comment) {
    return ui::measure(comment.content, ui::systemFont(textSize), textWidth()).height();
}

// An answer without picture or replies takes 37 + 10 + 13 = 60 beside its text. A picture adds 100
// + 10, which makes 170, and replies add another 10 below the time, which makes 180.
double besideAnswerText(const LXCourseCommentFatherData& answer) {
    return besideCommentText + (isBlank(answer.pic) ? 0 : pictureSide + gap) +
           (answer.son.isEmpty() ? 0 : gap);
}

} // namespace

LXStudyCommentCell::LXStudyCommentCell()
    : avatar_(plain::addPortrait(this, {10, 10, 30, 30})),
      name_(plain::addText(this, {textLeft, 14, textWidth() - 30, 18}, {}, 14, artwork::gray)),
      content_(plain::addText(this, {}, {}, textSize)),
      picture_(add<ui::ImageView>()),
      time_(plain::addText(this, {}, {}, 12, artwork::gray)),
      close_(add<ui::Button>(QRectF(ui::screenWidth() - 40, 0, 40, 30))) {
    setBackgroundColor(Qt::white);
    avatar_->setBackgroundColor(artwork::mist);
    content_->setLines(0);
    // `section_` is read when the tap comes, so a reused header reports the section that it shows
    // now.
    content_->addGesture<ui::TapGesture>([this] { tell(section_, CommentEvent::ReplyToComment); });
    picture_->setContentMode(ui::ContentMode::Fill);
    picture_->setClips(true);
    picture_->addGesture<ui::TapGesture>([this] { comments::showLarge(*picture_, pic_); });
    close_->setImage(ui::Image::named("study_comment_close"));
    close_->onTap = [this] { tell(0, CommentEvent::CloseReplies); };
}

void LXStudyCommentCell::updateCommentCellWith(const Comment& comment, int section,
                                               const Delegate& delegate, bool isAllComment) {
    show(comment, section, delegate, isAllComment);
    // Set both ways by the two update methods, because a reused header may have shown the other
    // kind before.
    content_->setTouchable(true);
    picture_->setHidden(true);
    besideText_ = besideCommentText;
    timeGap_ = 8;
}

void LXStudyCommentCell::updateAskCellWith(const Comment& answer, int section,
                                           const Delegate& delegate, bool isAllComment) {
    show(answer, section, delegate, isAllComment);
    content_->setTouchable(false);
    pic_ = answer.pic;
    picture_->setHidden(isBlank(pic_));
    if (!isBlank(pic_)) picture_->setWebImage(pic_, ui::Image::named("study_dayi_default"));
    besideText_ = besideAnswerText(answer);
    timeGap_ = gap;
}

void LXStudyCommentCell::show(const Comment& comment, int section, const Delegate& delegate,
                              bool isAllComment) {
    delegate_ = delegate;
    section_ = section;
    avatar_->setWebImage(comment.head);
    name_->setText(comment.uname);
    content_->setText(comment.content);
    time_->setText(LXGetToolTime(comment.ctime));
    close_->setHidden(!isAllComment);
    // Asks for a layout even if the height stays the same. It has to run later, since the callers
    // set `besideText_` and `timeGap_` after this returns.
    setNeedsLayout();
}

double LXStudyCommentCell::getDiscussCellHeightWith(const Comment& comment) {
    return heightOfText(comment) + besideCommentText;
}

double LXStudyCommentCell::getAskCellHeightWith(const Comment& answer) {
    return heightOfText(answer) + besideAnswerText(answer);
}

// Two replies and the row that opens all make three at most: 2 replies give 2 rows, while 3 or 7
// give 3, the last of which is the opening row.
int LXStudyCommentCell::getDiscussCellNumOfRowsWith(const Comment& comment) {
    return std::min(getCommentCellNumOfRowsWith(comment), 3);
}

int LXStudyCommentCell::getCommentCellNumOfRowsWith(const Comment& comment) {
    return int(comment.son.size());
}

// For a comment whose text is 34 high the view is 94 high. The text gets 94 - 60 = 34 and ends at
// 71, and the time runs from 79 to 92. A hidden picture still gets a frame, but the time then
// follows the text.
void LXStudyCommentCell::layoutSubviews() {
    content_->setFrame(textLeft, textTop, textWidth(), height() - besideText_);
    picture_->setFrame(textLeft, content_->bottom() + gap, pictureSide, pictureSide);
    const double above = picture_->isHidden() ? content_->bottom() : picture_->bottom();
    time_->setFrame(textLeft, above + timeGap_, textWidth(), 13);
}

void LXStudyCommentCell::tell(int section, CommentEvent type) const {
    if (delegate_) delegate_->answerQuestionWith(section, type);
}
