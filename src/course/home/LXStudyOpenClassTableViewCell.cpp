/*
 * Lays out one recommended goods: title on top, up to three teachers below it on the left, price
 * and countdown at the lower right. heightFor() and layoutSubviews() share the same constants and
 * have to agree, since the first sets the row height and the second takes the title's height back
 * out of it. cellForData() fills a new or reused cell and starts or stops its countdown; leaving
 * the screen stops it as well.
 */
#include "course/home/LXStudyOpenClassTableViewCell.h"

#include "api/client/LXSettings.h"
#include "app/views/ValueText.h"
#include "course/CourseLook.h"

using namespace course;
using plain::addText;

namespace {

constexpr int jointOffer = 2;
constexpr double side = 16;
constexpr double titleTop = 15;
// Made up of 21 points of gap, 50 for the teachers and 12 below them. A change to any of these in
// layoutSubviews() has to be made here too.
constexpr double belowTitle = 83;
constexpr double teacherSide = 50;

double titleWidth() { return ui::screenWidth() - side - 40; }

} // namespace

// A round picture of 30 points, centred in a square of 50, with the name along the bottom edge.
class LXTeacherView : public ui::View {
public:
    LXTeacherView() : View({0, 0, teacherSide, teacherSide}) {
        avatar_->setContentMode(ui::ContentMode::Fit);
        avatar_->setCornerRadius(15);
        avatar_->setBorder(0.5, artwork::paleGray);
    }

    void viewForTeacher(const LXTeachersData& teacher) {
        avatar_->setWebImage(teacher.img);
        name_->setText(teacher.name);
    }

private:
    ui::ImageView* avatar_ = add<ui::ImageView>(QRectF(10, 0, 30, 30));
    ui::Label* name_ = addText(this, {0, teacherSide - 12, teacherSide, 12}, {}, 10,
                               artwork::noteGray, ui::Alignment::Center);
};

LXStudyOpenClassTableViewCell::LXStudyOpenClassTableViewCell()
    : titleLabel_(addParagraph(content(), 16)),
      badge_(content()->add<ui::ImageView>(QRectF(ui::screenWidth() - 33, 0, 33, 33))),
      price_(addText(content(), {}, {}, 12, artwork::noteGray, ui::Alignment::Right)),
      timeLabel_(addText(content(), {}, {}, 10, artwork::noteGray, ui::Alignment::Right)),
      line_(plain::addFill(content(), {}, artwork::pageGray)) {
    // The reference matters: it stores the new view in the array rather than in a copy of the
    // pointer.
    for (auto*& teacher : teachers_) teacher = content()->add<LXTeacherView>();
}

// Font size and width must match those of titleLabel_, or the title is cut. A title 20 points high
// gives 15 + 20 + 83 = 118.
double LXStudyOpenClassTableViewCell::heightFor(const LXRecommandData& goods) {
    return titleTop + ui::measure(goods.name, ui::systemFont(16), titleWidth()).height() +
           belowTitle;
}

void LXStudyOpenClassTableViewCell::cellForData(const LXRecommandData& goods) {
    titleLabel_->setText(goods.name);
    // Places without a teacher are hidden and filled with empty data, which clears what a reused
    // cell showed; a fourth teacher is left out.
    for (int index = 0; auto* teacher : teachers_) {
        teacher->setHidden(index >= goods.teachers.size());
        teacher->viewForTeacher(goods.teachers.value(index++));
    }

    // A joint offer counts as an activity even without isxs, and its badge wins when both apply.
    const bool isActivity = goods.type == jointOffer || goods.isxs;
    badge_->setImage(
        ui::Image::named(goods.type == jointOffer ? "study_lianBao" : "study_xianShi"));
    badge_->setHidden(!isActivity);
    timeLabel_->setHidden(!isActivity || goods.atime == 0);
    // A reused cell may still be counting for its former goods, so the countdown is stopped when
    // this one has none.
    if (!timeLabel_->isHidden()) startCountdown(goods.atime);
    else closeTimer();

    ui::StyledText price(isActivity ? "活动价 " : "现价 ", ui::systemFont(12), artwork::noteGray);
    price.append(plain::priceText(goods.price),
                 {.font = ui::systemFont(20), .color = artwork::priceOrange});
    price.alignment = ui::Alignment::Right;
    price_->setStyledText(price);
    // The price sits higher when a countdown is shown, so the frames have to be worked out again.
    setNeedsLayout();
}

void LXStudyOpenClassTableViewCell::startCountdown(double endTime) {
    const double remaining = endTime - platform::Clock::unixTime();
    timeLabel_->setText("活动倒计时:" + formatSecondsToFullString(qint64(remaining)));
    countdown_.start(timeLabel_, remaining);
}

void LXStudyOpenClassTableViewCell::layoutSubviews() {
    TableCell::layoutSubviews();
    titleLabel_->setFrame(side, titleTop, titleWidth(), height() - titleTop - belowTitle);
    for (int index = 0; auto* teacher : teachers_)
        teacher->setOrigin({8 + teacherSide * index++, titleLabel_->bottom() + 21});
    const double left = width() - side - 200;
    // In a row of 118 points the price starts at 71 above a countdown, and at 86 without one.
    price_->setFrame(left, height() - (timeLabel_->isHidden() ? 10 : 25) - 22, 200, 22);
    timeLabel_->setFrame(left, height() - 10 - 12, 200, 12);
    line_->setFrame(0, height() - 1, width(), 1); // half of that comes and goes as the list rolls
}
