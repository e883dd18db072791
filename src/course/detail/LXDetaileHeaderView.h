#pragma once

#include "course/Countdown.h"
#include "course/detail/DetailEvent.h"
#include "platform/view/controls/Button.h"
#include "platform/view/text/Label.h"

class LPLabel;

/// The name of a goods with its price and its offer, or how long a buyer may use it.
class LXDetaileHeaderView : public ui::View {
public:
    LXDetaileHeaderView();

    void headerForCourse(const LXCourseDetailData& goods); // also sets its height
    void showActivity();                                   // the popup with the joint offers
    std::function<void(const detail::Event&)> onEvent;

private:
    void showPrices(const LXCourseIntro& header, bool hasOffer);
    void showOffer(const LXActivityDetail& offer, const QString& text);
    void showValidity(const LXCourseIntro& header);
    void startTimer(double endTime);

    ui::Label* title_;
    ui::Label* price_;
    LPLabel* formerPrice_;
    ui::Label* timeLabel_;
    ui::Control* strip_;
    ui::Label* tag_;
    ui::Label* offerText_;
    ui::View* footer_;
    QList<LXActivityDetail> jointOffers_;
    Countdown countdown_{"活动倒计时:", "报名已结束"};
};
