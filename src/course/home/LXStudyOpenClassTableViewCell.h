#pragma once

#include <array>

#include "api/course/LXRecoCommand.h"
#include "course/Countdown.h"
#include "platform/view/scroll/TableView.h"

class LXTeacherView;

/// A recommended goods with its teachers and its price; an offer also has a badge and a countdown.
class LXStudyOpenClassTableViewCell : public ui::TableCell {
public:
    LXStudyOpenClassTableViewCell();

    static double heightFor(const LXRecommandData& goods);
    void cellForData(const LXRecommandData& goods);
    void closeTimer() { countdown_.stop(); }

    void didLeaveScreen() override { closeTimer(); }
    void layoutSubviews() override;

private:
    void startCountdown(double endTime);

    ui::Label* titleLabel_;
    ui::ImageView* badge_;
    ui::Label* price_;
    ui::Label* timeLabel_;
    ui::View* line_;
    std::array<LXTeacherView*, 3> teachers_{};
    Countdown countdown_{"活动倒计时:", "活动倒计时:0天0时0分"};
};
