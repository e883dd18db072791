/*
 * Lays out the head of a goods page and refills it for each goods it is given. headerForCourse
 * sets the height first and hangs the footer and the strip from the bottom edge. It then fills in
 * the title and the prices, and ends with the validity for a buyer or the offer with its
 * countdown. Later steps place themselves by frames set earlier, so the order matters.
 */
#include "course/detail/LXDetaileHeaderView.h"

#include <cmath>

#include "api/client/LXSettings.h"
#include "app/views/ValueText.h"
#include "course/CourseLook.h"
#include "course/offers/LXUnionView.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"
#include "ui/text/LPLabel.h"

using namespace course;
using plain::addText;
using plain::margin;

namespace {

const QColor tagOrange(235, 97, 0);
constexpr double stripHeight = 49;
constexpr double footerHeight = 16;

// Measures the text the label holds now, so the text has to be set before the frame is worked out.
double widthOf(const ui::Label* label) { return ui::measure(label->text(), label->font()).width(); }

} // namespace

LXDetaileHeaderView::LXDetaileHeaderView()
    : View({0, 0, ui::screenWidth(), 125}),
      title_(add<ui::Label>(QRectF(margin, 10, width() - 40, 65), QString(), ui::boldSystemFont(22),
                            Qt::white)),
      price_(addText(this, {}, {}, 18, Qt::white)),
      formerPrice_(add<LPLabel>(QRectF(), QString(), ui::boldSystemFont(14), Qt::white)),
      timeLabel_(addText(this, {}, {}, 12, Qt::white)),
      strip_(add<ui::Control>(QRectF(0, 0, width(), stripHeight))),
      tag_(addText(strip_, {}, {}, 11, tagOrange, ui::Alignment::Center)),
      offerText_(addText(strip_, {}, {}, 14)),
      footer_(plain::addFill(this, {0, 0, width(), footerHeight}, artwork::pageGray)) {
    setBackgroundColor(artwork::deepBlue);
    title_->setLines(2);
    formerPrice_->setStrikeThroughColor(Qt::white);
    strip_->setBackgroundColor(Qt::white);
    tag_->setBorder(0.5, tagOrange);
    tag_->setCornerRadius(5);
}

void LXDetaileHeaderView::headerForCourse(const LXCourseDetailData& goods) {
    const auto& header = goods.courseIntro;
    const bool isJoint = header.isjoint.value_or(0) != 0;
    // A goods sold only jointly shows its joint offers here, another one its own activities.
    const auto& offers = isJoint ? goods.nohitlbactivity : goods.goodsactivity;
    jointOffers_ = goods.nohitlbactivity;
    // A countdown left from an earlier call would go on writing into timeLabel_, which may now
    // show a validity date.
    countdown_.stop();

    // At 213 the footer starts at 197 and the strip at 148, which leaves the time label 118 to
    // 133, below the prices that end at 107. The strip takes its place from the footer, so the
    // footer moves first.
    setHeight(offers.isEmpty() && goods.goodsactivity.isEmpty() ? 150 : 213);
    footer_->setBottom(height());
    strip_->setBottom(footer_->top());
    strip_->setHidden(header.isbuy || offers.isEmpty());
    strip_->onTap = [this, isJoint] {
        if (isJoint) showActivity();
    };
    title_->setText(header.name);
    showPrices(header, !offers.isEmpty());
    timeLabel_->setHidden(!header.isbuy && offers.isEmpty());

    if (header.isbuy) return showValidity(header);
    if (offers.isEmpty()) return;
    showOffer(offers.first(),
              isJoint ? QString("共%1种联报优惠组合").arg(offers.size()) : offers.first().title);
}

void LXDetaileHeaderView::showPrices(const LXCourseIntro& header, bool hasOffer) {
    const bool isJoint = header.isjoint.value_or(0) != 0;
    price_->setText(isJoint ? "仅限联报" : plain::priceText(header.price));
    // The former price starts 15 to the right of this one, so this frame must be set first, even
    // when the price is hidden.
    price_->setFrame(margin, title_->bottom() + 10, widthOf(price_), 22);
    price_->setHidden(header.isbuy);
    formerPrice_->setText("市场价：￥" + header.oprice);
    formerPrice_->setFrame(price_->right() + 15, price_->top(), widthOf(formerPrice_), 22);
    formerPrice_->setHidden(header.isbuy || isJoint || !hasOffer ||
                            platform::isBlank(header.oprice));
}

void LXDetaileHeaderView::showOffer(const LXActivityDetail& offer, const QString& text) {
    tag_->setText(offer.prefix);
    // The 8 extra leave 4 on either side of the centred text.
    tag_->setFrame(margin, (stripHeight - 21) / 2, widthOf(tag_) + 8, 21);
    tag_->setHidden(offer.prefix.isEmpty());
    const double left = tag_->isHidden() ? margin : tag_->right() + 10;
    offerText_->setText(text);
    offerText_->setFrame(left, 0, width() - margin - left, stripHeight);

    timeLabel_->setFont(ui::systemFont(12));
    timeLabel_->setFrame(margin, strip_->top() - 15 - 15, width() - 2 * margin, 15);
    // An offer without an end time starts no countdown, so the text of an earlier one has to be
    // cleared here.
    timeLabel_->setText({});
    if (offer.endtime != 0) startTimer(double(offer.endtime));
}

void LXDetaileHeaderView::showValidity(const LXCourseIntro& header) {
    timeLabel_->setFont(ui::systemFont(16));
    timeLabel_->setText(
        plain::captioned("有效期:", LXIntToDate(header.deadline, "yyyy年MM月dd日")));
    timeLabel_->setFrame(margin, height() - 52, width() - 2 * margin, 21);
}

void LXDetaileHeaderView::startTimer(double endTime) {
    // Truncation goes towards zero. With 90.7 left this gives 90 and the countdown starts from 91.
    // At -0.4 it gives zero, which still starts it. From -1 on the label is set once and nothing
    // runs.
    const double remaining = std::trunc(endTime - platform::Clock::unixTime());
    if (remaining < 0) return countdown_.show(timeLabel_, remaining);
    countdown_.start(timeLabel_, remaining + 1); // the first tick shows all that remains
}

void LXDetaileHeaderView::showActivity() {
    // Uses the joint offers kept by the last headerForCourse. A chosen offer slides the popup out
    // before its id goes to onEvent.
    auto* popup = new LXUnionView(jointOffers_);
    popup->onClose = [popup] { slideOut(popup); };
    popup->onActivity = [this, popup](const LXActivityDetail& offer) {
        slideOut(popup);
        call(onEvent, detail::Activity{offer.activityId});
    };
    slideIn(this, popup);
}
