#pragma once

#include "platform/view/base/Gesture.h"
#include "platform/view/controls/Controls.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/Label.h"

/// The controls over a lesson. A tap shows or hides the bars, a vertical pan changes the volume, a
/// horizontal one jumps ten seconds. It plays nothing itself.
class LXPlayerControlView : public ui::View {
public:
    enum class Event {
        PlayOrPause = 2,
        FullScreen = 3,
        Speed = 5,        // value: the new speed
        SliderMoving = 6, // value: the fraction, as for SliderDone
        SliderDone = 7,
        Clock = 8, // value 0: the position stands still until SliderDone
        Back = 10,
        Correct = 11,
    };
    enum class ButtonStatus { Playing = 1, Paused = 2, Busy = 3 };

    explicit LXPlayerControlView(const QRectF& frame = {});

    std::function<void(Event event, double value)> playerEvent;

    void setTitle(const QString& title) { titleLabel_->setText(title); }
    void setHasVideo(bool hasVideo) { tipsImageView_->setHidden(hasVideo); }
    void setIsFullScreen(bool isFullScreen);
    bool isFullScreen() const { return isFullScreen_; }
    void hideFullScreenButton();
    void showHUD(bool shown) {
        activityShade_->setHidden(!shown);
        if (shown) activityView_->start();
        else activityView_->stop();
    }
    void updatePlayButtonStatus(ButtonStatus status);
    void playerStartPlay() { playerSlider_->setEnabled(true); }
    void updateSchedule(double position, double totalTime); // seconds

    void layoutSubviews() override;

private:
    enum class Pan { Undecided, Volume, Seek };

    void addTitleBar();
    void addBottomBar();
    ui::Button* addButton(ui::View* parent, const QSizeF& size, const QString& picture,
                          Event event);
    void placeBars();
    void report(Event event, double value = 0);

    void hiddenTitleInfo();
    void fastButtonPressed();
    void panGesture(ui::PanGesture& pan);
    void panMoved(const QPointF& location);
    void jump(bool isForward);
    void volumeAdd(double step);
    void showProgressView(const QString& picture, const QString& text);
    void hideProgressView();
    QString scheduleText(double position) const;

    ui::ImageView* tipsImageView_;
    ui::View* titleView_ = nullptr;
    ui::Label* titleLabel_ = nullptr;
    ui::Button* correctButton_ = nullptr;
    ui::Button* playButton_ = nullptr;
    ui::View* activityShade_ = nullptr; // behind the white wheel: slides are often white
    ui::ActivityIndicator* activityView_ = nullptr;
    ui::View* bottomView_ = nullptr;
    ui::Button* pauseButton_ = nullptr;
    ui::Label* timeLabel_ = nullptr;
    ui::Slider* playerSlider_ = nullptr;
    ui::Button* speedButton_ = nullptr;
    ui::Button* fullScreenButton_ = nullptr;
    ui::View* progressView_ = nullptr; // shown during a pan, with what it changes

    double fastSpeed_ = 1;
    double totalVideoTime_ = 0;
    bool isFullScreen_ = false;
    bool isTitleHidden_ = false;
    bool isAnimation_ = false; // of the bars
    platform::Timer autoHide_;
    platform::Timer volumeFades_;
    Pan gestureType_ = Pan::Undecided;
    std::optional<QPointF> originalLocation_;
};
