#pragma once

#include <functional>

#include "platform/view/controls/Controls.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/Label.h"

/// The controls and tips over the big place of a class or a replay. It decides nothing: what the
/// student does becomes an event. Without a tip, touches beside its controls go on to the panel
/// below.
class LXOVSwitchView : public ui::View {
public:
    enum class Event {
        Back,
        Message,
        Switch,
        FullScreen,
        Play,
        Pause,
        Seek,     // to currentPostion()
        Replay,   // under the tip Ended, with the slider only
        Retry,    // under NetworkFailed and Refused
        Continue, // under Cellular
    };
    enum class Status { NotStarted, Paused, Ended, NetworkFailed, Refused, Cellular, Clear };

    explicit LXOVSwitchView(const QRectF& frame);

    std::function<void(Event)> switchViewUpdateWith;

    void setShowMessageBtn(bool shown) { messageButton_->setHidden(!shown); }
    void setIsShowPlayerSlider(bool shown) { isShowPlayerSlider_ = shown; }
    void showVideoStatusWith(Status status);
    bool showsTip() const { return !tipsImageView_->isHidden(); }
    /// Says whether there is nothing to watch. Either answer takes the placeholder picture away.
    void setEmpty(bool empty);
    void setBusy(bool busy); // not while there is a tip: it would cover that and its button
    bool isBusy() const;
    /// The back button, the full-screen button and the bar come or go. While there is nothing to
    /// watch, or something to wait for, the back button stays.
    void handleTap();

    // Of a replay, in milliseconds
    void setTotalDuration(double duration); // and it counts as playing
    void setPlaying(bool playing) { pauseButton_->setSelected(playing); }
    void setCurrentPostion(double position);
    double currentPostion() const { return currentPostion_; } // where the slider was let go

    /// Has the placeholder picture, the tips and the busy indicator.
    ui::ImageView* backImageView() const { return backImageView_; }
    ui::Button* switchButton() const { return switchButton_; }

    void layoutSubviews() override;
    View* hitTest(const QPointF& point) override;

private:
    void addTips();
    void addBottomBar();
    ui::Button* addRoundButton(const QString& title, const QString& picture, Event event);
    void showOrHideControls();
    void showTime(double position);
    void send(Event event);

    ui::ImageView* backImageView_;
    ui::ImageView* tipsImageView_ = nullptr;
    ui::Label* tipsLabel_ = nullptr;
    ui::Button* nextButton_ = nullptr;
    ui::Button* backButton_ = nullptr;
    ui::Button* messageButton_ = nullptr;
    ui::Button* switchButton_ = nullptr;
    ui::Button* fullScreenButton_ = nullptr;
    ui::View* bottomView_ = nullptr;
    ui::Button* pauseButton_ = nullptr;
    ui::Label* timeLabel_ = nullptr;
    ui::Slider* playerSlider_ = nullptr;
    std::optional<Event> tipEvent_; // what a tap on the tip's button means
    bool isShowPlayerSlider_ = false;
    bool showsControls_ = false;
    bool isEmpty_ = true;
    double totalDuration_ = 0;
    double currentPostion_ = 0;
};
