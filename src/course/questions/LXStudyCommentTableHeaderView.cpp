/*
 * Stacks a question's title, text and optional picture in a white block, with a line for subject
 * and time at the bottom. Each helper returns the lower edge of what it added, and the next piece
 * is placed from there. The heights of the block and of the view start at zero and are set last,
 * once the texts have been measured.
 */
#include "course/questions/LXStudyCommentTableHeaderView.h"

#include "api/client/LXSettings.h"
#include "app/views/ValueText.h"
#include "comments/CommentLook.h"
#include "course/CourseLook.h"
#include "platform/core/Text.h"
#include "platform/view/base/Gesture.h"

using namespace course;
using plain::margin;

namespace {

/// Adds a text, and returns its lower edge, as addPictureAt() does.
double addTextAt(ui::View* block, double top, const QString& text, const QColor& color) {
    auto* label = addParagraph(block, 16, color);
    const double room = block->width() - 2 * margin;
    label->setText(text);
    // The height depends on the text, so the text has to be set first.
    label->setFrame(margin, top, room, label->heightForWidth(room));
    return label->bottom();
}

double addPictureAt(ui::View* block, double top, const QString& url) {
    auto* picture = block->add<ui::ImageView>(QRectF(margin, top, 100, 100));
    picture->setBackgroundColor(artwork::pageGray);
    picture->setContentMode(ui::ContentMode::Fill);
    picture->setClips(true);
    picture->setWebImage(url);
    picture->addGesture<ui::TapGesture>([picture, url] { comments::showLarge(*picture, url); });
    return picture->bottom();
}

} // namespace

LXStudyCommentTableHeaderView::LXStudyCommentTableHeaderView(const LXAskDetailInfoData& question)
    : View({0, 0, ui::screenWidth(), 0}) {
    auto* block = plain::addFill(this, {0, 14, width(), 0}, Qt::white);
    const double titleBottom = addTextAt(block, 19, question.title, artwork::ink);
    const double textBottom =
        addTextAt(block, titleBottom + 10, question.content, artwork::noteGray);
    const bool hasPicture = !platform::isBlank(question.onpic);
    // The line of details starts 13 below whatever comes last. Without a picture that is
    // textBottom + 13; with one it is textBottom + 10 + 100 + 13, or textBottom + 123.
    const double top =
        13 + (hasPicture ? addPictureAt(block, textBottom + 10, question.onpic) : textBottom);

    const auto time =
        plain::captioned("提问时间:", LXIntToDate(qint64(platform::doubleValue(question.ctime))));
    const double timeWidth = ui::measure(time, ui::systemFont(12)).width();
    // The time is measured so that it can end 19 from the right edge, and the subject gets the
    // rest. At a width of 375 and a time 150 wide, the time starts at 206 and the subject runs
    // from 16 to 198.
    const double timeLeft = width() - 19 - timeWidth;
    plain::addText(block, {timeLeft, top, timeWidth, 15}, time, 12, artwork::noteGray);
    plain::addText(block, {16, top, timeLeft - 24, 15}, "科目:" + question.subname, 12,
                   artwork::noteGray);

    // Must follow the offsets above. The details are 15 high and end at textBottom + 28, or at
    // textBottom + 138 with a picture, which leaves 18 or 16 beneath them.
    block->setHeight(textBottom + 46 + (hasPicture ? 108 : 0));
    setHeight(block->bottom() + 13);
}
