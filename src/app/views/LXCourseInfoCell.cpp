/*
 * Shows one course item in a table cell. cellForList turns the item into texts, decides whether
 * the progress bar is shown and asks for a new layout. layoutSubviews then reads the bar's hidden
 * flag to choose between a state text over the whole row and a short one beside the bar. The
 * number in item.state has to be read together with the type, since live classes count their
 * states differently.
 */
#include "app/views/LXCourseInfoCell.h"

#include "api/client/LXSettings.h"
#include "app/views/PlainLook.h"
#include "platform/core/Text.h"
#include "ui/KSimpleProgressView.h"

using plain::addText;
using plain::margin;

namespace {

// A start time of 0 means that no date is set, so it is never formatted as one.
QString startText(const LXCourseService_list& item) {
    return item.starttime == 0 ? "即将开始"
                               : "开始时间:" + LXIntToDate(item.starttime, "yyyy年MM月dd日");
}

// Without a date text the whole clause about the expected date is dropped. A state other than
// NotBegun and Open reads as over, unknown numbers included. The rate is in percent: 45.6 shows as
// 46%.
QString recordedState(const LXCourseService_list& item, bool isBuy) {
    if (item.state == LXCourseInfoCell::NotBegun) {
        const auto date = LXIntToDate(item.starttime, "MM月dd日");
        return "该课程暂未上线" + (date.isEmpty() ? date : ",预计" + date + "陆续上线");
    }
    if (item.state != LXCourseInfoCell::Open) return "已结束";
    return isBuy ? platform::format("已学:%.0f%%", item.rate) : "购买后记录学习进度";
}

// These numbers aren't those of State: 2 is over without a replay here, but Open there. An unknown
// state leaves the text empty.
QString liveState(const LXCourseService_list& item) {
    switch (item.state) {
        case 0:
            return startText(item);
        case 1:
            return "正在直播:" + item.cname;
        case 2:
            return "已结束,暂无回放";
        case 3:
            return "已结束,可查看回放";
        default:
            return {};
    }
}

QString stateText(const LXCourseService_list& item, int type, bool isBuy) {
    switch (type) {
        case LXCourseInfoCell::Recorded:
            return recordedState(item, isBuy);
        case LXCourseInfoCell::Live:
            return liveState(item);
        case LXCourseInfoCell::Paper:
            return item.state == LXCourseInfoCell::Over ? "已结束" : startText(item);
        default:
            return {};
    }
}

QString hoursText(const LXCourseService_list& item, int type) {
    if (type == LXCourseInfoCell::Paper) return "题目数: " + item.nums;
    if (type != LXCourseInfoCell::Live) return "课时: " + item.nums;
    // With 3 of 10 lessons held this gives 3/10; an empty count is shown as 0.
    return "课时: " + (item.endnums.isEmpty() ? "0" : item.endnums) + "/" + item.nums;
}

} // namespace

LXCourseInfoCell::LXCourseInfoCell()
    : title_(addText(content(), {}, {}, 14)),
      teacher_(addText(content(), {}, {}, 12, artwork::noteGray)),
      hours_(addText(content(), {}, {}, 12, artwork::noteGray)),
      state_(addText(content(), {}, {}, 12, artwork::noteGray)),
      progress_(plain::addProgressBar(content(), 0, 0, 0)),
      line_(plain::addFill(content(), {}, artwork::pageGray)) {}

void LXCourseInfoCell::cellForList(const LXCourseService_list& item, int type, bool isBuy) {
    title_->setText(item.name);
    teacher_->setText((type == Paper ? "命题人: " : "主讲人: ") + item.teachername);
    hours_->setText(hoursText(item, type));
    state_->setText(stateText(item, type, isBuy));
    // The same case in which recordedState gives a percentage; the two conditions must change
    // together.
    progress_->setHidden(type != Recorded || item.state != Open || !isBuy);
    // The bar takes a share of 1, the item holds percent: 45 becomes 0.45.
    progress_->setValue(item.rate / 100);
    // A reused cell may have had the bar before, and the frame of the state text depends on that.
    setNeedsLayout();
}

void LXCourseInfoCell::layoutSubviews() {
    TableCell::layoutSubviews();
    const double whole = content()->width();
    title_->setFrame(margin, 16, whole - 2 * margin, 18);
    teacher_->setFrame(margin, title_->bottom() + 8, whole / 2 - margin, 14);
    hours_->setFrame({{whole / 2, teacher_->top()}, teacher_->size()});
    state_->setFrame(margin, teacher_->bottom() + 8, whole - 2 * margin, 13);
    line_->setFrame(6, height() - 0.5, whole - 6, 0.5);
    if (progress_->isHidden()) return;

    // Measured with the longest percentage, so that the bar is equally long in rows with different
    // rates.
    state_->setWidth(ui::measure("已学:100%", state_->font()).width());
    state_->setRight(whole - margin);
    // With a width of 320 and a text 60 wide, the text starts at 245 and the bar runs from 15 to
    // 235, which leaves 10 between them.
    progress_->setFrame(margin, teacher_->bottom() + 14, state_->left() - 10 - margin, 4);
}
