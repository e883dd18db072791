/*
 * Lays out a question's title with one line beneath it for subject, date and state. The row height
 * is worked out before a cell exists, so getRowHeightWith() and layoutSubviews() must share the
 * same title width, font size and fixed remainder.
 */
#include "course/questions/LXMyAskTableViewCell.h"

#include "api/client/LXSettings.h"
#include "course/CourseLook.h"

using namespace course;
using plain::addText;

namespace {

constexpr double side = 16;
// All of the row's height that isn't title: 16 above it, 8 below it, 15 for the line of details
// and 14 under that.
constexpr double besideTitle = 53;

double titleWidth() { return ui::screenWidth() - 2 * side; }

} // namespace

LXMyAskTableViewCell::LXMyAskTableViewCell()
    : line_(plain::addFill(content(), {0, 0, ui::screenWidth(), 0.5}, artwork::lineGray)),
      title_(addParagraph(content(), 16)),
      subject_(addText(content(), {}, {}, 12, artwork::gray)),
      date_(addText(content(), {}, {}, 12, artwork::gray)),
      state_(addText(content(), {}, {}, 10, artwork::gray, ui::Alignment::Right)) {
    setHighlightColor(Qt::transparent);
}

double LXMyAskTableViewCell::getRowHeightWith(const LXCourseAskData& question) {
    return ui::measure(question.title, ui::systemFont(16), titleWidth()).height() + besideTitle;
}

void LXMyAskTableViewCell::updateWith(const LXCourseAskData& question, int row) {
    const bool isSolved = question.state == "1";
    // Set either way, because a reused cell may have stood in another row. The first row has no
    // line above it.
    line_->setHidden(row == 0);
    title_->setText(question.title);
    subject_->setText(question.subname);
    date_->setText(LXIntToDate(qint64(question.ctime)));
    state_->setText(isSolved ? "已解决" : "未解决");
    state_->setTextColor(isSolved ? artwork::deepBlue : ui::rgb(170, 170, 170));
}

void LXMyAskTableViewCell::layoutSubviews() {
    TableCell::layoutSubviews();
    const double dateWidth = 128;
    title_->setFrame(side, side, titleWidth(), height() - besideTitle);
    const double top = title_->bottom() + 8;
    state_->setFrame(width() - side - 32, top, 32, 15);
    const double subject = ui::measure(subject_->text(), subject_->font()).width();
    // The subject gives way so that the date always fits. At a width of 375 the state starts at
    // 327, so the subject gets at most 327 - 128 - 32 = 167 and ends at 183; the date then runs
    // from 199 to 327. A shorter subject draws the date to the left.
    subject_->setFrame(side, top, std::min(subject, state_->left() - dateWidth - 2 * side), 15);
    date_->setFrame(subject_->right() + side, top, dateWidth, 15);
}
