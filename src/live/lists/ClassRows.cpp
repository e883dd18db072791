/*
 * Builds the header, chapter titles and rows of a course's class list. The header is made for one
 * class and doesn't change, while chapter titles and rows create their labels once and are filled
 * again for each chapter or class they show. What depends on a class's state comes from lookOf(),
 * so wording and colours stay together. The time line is drawn in pieces at the same x by chapter
 * titles and rows.
 */
#include "live/lists/ClassRows.h"

#include "api/client/LXSettings.h"
#include "app/views/PlainLook.h"
#include "app/views/ValueText.h"
#include "platform/core/Text.h"

namespace {

const QColor chapterBlue(58, 151, 229);
const QColor timeLineGray(221, 221, 221);
const QColor dateGray(119, 119, 119);
constexpr double timeLineX = 20;

// toLongLong() gives 0 for text that is no number, so what appears for a missing time is up to
// LXIntToDate().
QString startText(const LXLiveDetailSubSonData& data) {
    return LXIntToDate(data.starttime.toLongLong(), "MM月dd日 HH:mm");
}

struct StateLook {
    QString title;
    QColor background;
    QColor border;
    QColor text;
    // The row's third line; the other fields describe the badge.
    QString replay;
};

StateLook lookOf(const LXLiveDetailSubSonData& data) {
    const auto date = LXIntToDate(data.endtime.toLongLong(), "MM月dd日");
    // Without a date there is no sentence around the gap. With one, it reads like
    // "[回放]预计03月05日更新".
    const auto expected = date.isEmpty() ? date : "[回放]预计" + date + "更新";
    switch (data.state) {
        case ClassNotBegun:
            return {"未开始", Qt::white, timeLineGray, artwork::gray, expected};
        case ClassOnAir:
            return {"看直播", chapterBlue, chapterBlue, Qt::white, expected};
        case ClassOver:
            return {"已结束",
                    artwork::pageGray,
                    artwork::pageGray,
                    {187, 187, 187},
                    "[回放]直播无回放"};
        case ClassReplayable:
            return {"看回放", Qt::white, chapterBlue, chapterBlue,
                    data.timers.isEmpty() ? QString() : "[回放]时长" + data.timers + "分钟"};
        // An unknown state gives an invisible badge and no replay line, while the row still shows
        // its name and start.
        default:
            return {{}, Qt::transparent, Qt::transparent, Qt::transparent, {}};
    }
}

} // namespace

LXTableHeader::LXTableHeader(const LXLiveDetailSubSonData& subject, int subjectCount,
                             std::function<void()> onTap)
    : View({0, 0, ui::screenWidth(), 156}) {
    setBackgroundColor(artwork::pageGray);
    auto* upper = add<ui::Control>(QRectF(0, 22, width(), 72));
    upper->setBackgroundColor(Qt::white);
    upper->onTap = std::move(onTap);

    // Any state but on air gets the badge of a coming class, so the caller must choose a class
    // that suits one of the two.
    const bool isOnAir = subject.state == ClassOnAir;
    auto* badge =
        plain::addText(upper, {0, 0, 69, upper->height()}, isOnAir ? "正在\n直播" : "直播\n预告",
                       16, Qt::white, ui::Alignment::Center);
    badge->setLines(0);
    badge->setBackgroundColor(isOnAir ? QColor(255, 179, 89) : QColor(52, 195, 161));
    const double left = badge->right() + 17;
    auto* title = plain::addText(upper, {left, 15, width() - left, 22}, subject.name, 18);
    plain::addText(upper, {left, title->bottom() + 7, title->width(), 14}, startText(subject), 12,
                   artwork::gray);

    // The upper part ends at 94, so this one fills 106 to 156 and leaves a gray gap of 12.
    auto* lower = plain::addFill(this, bounds().adjusted(0, upper->bottom() + 12, 0, 0), Qt::white);
    plain::addText(lower, lower->bounds().adjusted(13, 0, 0, 0),
                   QString("共%1课时").arg(subjectCount), 16);
    plain::addFill(this, {14, height() - 0.5, width() - 15, 0.5}, artwork::pageGray);
}

LXVideoLiveHeader::LXVideoLiveHeader()
    : View({0, 0, ui::screenWidth(), rowHeight}),
      numberLabel_(plain::addText(this, {10, 8, 0, 25}, {}, 21, chapterBlue)),
      titleLabel_(plain::addText(this, {}, {}, 16, chapterBlue)) {
    setBackgroundColor(Qt::white);
    // The number ends at 33, so the line starts at 36 and runs the last 5 points down to meet the
    // rows.
    const double top = numberLabel_->bottom() + 3;
    plain::addFill(this, {timeLineX, top, 0.5, rowHeight - top}, timeLineGray);
}

void LXVideoLiveHeader::secionheaderForData(const LXLiveDetailSublistData& chapter, int section) {
    numberLabel_->setText(platform::format("%02d", section + 1));
    // Numbers differ in width and the view is used again, so both labels are placed anew each
    // time. Section 0 shows as "01", and the name starts 10 points after it.
    numberLabel_->setWidth(ui::measure(numberLabel_->text(), numberLabel_->font()).width());
    const double left = numberLabel_->right() + 10;
    titleLabel_->setFrame(left, 0, width() - left - 10, rowHeight);
    titleLabel_->setText(chapter.name);
}

LXVideoLiveDetailTableViewCell::LXVideoLiveDetailTableViewCell() {
    const double right = ui::screenWidth();
    setBackgroundColor(Qt::white);
    plain::addFill(content(), {timeLineX, 0, 0.5, rowHeight}, timeLineGray);
    plain::addFill(content(), {38, rowHeight - 1.5, right - 52, 0.5}, artwork::pageGray);
    // Added after the line and filled white, so it interrupts the line. From 14 to 26 it is
    // centred on x 20, where the line runs.
    auto* circle = plain::addFill(content(), {14, 20, 12, 12}, Qt::white);
    circle->setCornerRadius(6);
    circle->setBorder(1, chapterBlue);

    eventButton_ =
        plain::addText(content(), {right - 63, 16, 53, 21}, {}, 10, {}, ui::Alignment::Center);
    eventButton_->setCornerRadius(10);
    titleLabel_ = plain::addText(content(), {40, 18, eventButton_->left() - 40, 17}, {}, 14);
    liveLabel_ = plain::addText(content(), {40, titleLabel_->bottom() + 10, right - 100, 14}, {},
                                12, dateGray);
    // The lines are 14 high and 6 apart, so this one starts 20 below the live line: 65 after 45,
    // in a row of 93.
    playbackLabel_ =
        plain::addText(content(), liveLabel_->frame().translated(0, 14 + 6), {}, 12, dateGray);
}

// Sets each text and colour that depends on the class, even to nothing, as a reused cell still
// holds those of the class before.
void LXVideoLiveDetailTableViewCell::cellForData(const LXLiveDetailSubSonData& data) {
    const StateLook look = lookOf(data);
    titleLabel_->setText(data.name);
    liveLabel_->setText(plain::captioned("[直播]", startText(data)));
    playbackLabel_->setText(look.replay);
    eventButton_->setText(look.title);
    eventButton_->setTextColor(look.text);
    eventButton_->setBackgroundColor(look.background);
    eventButton_->setBorder(1, look.border);
}
