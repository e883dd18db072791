/*
 * Lays the controls over the movie and turns taps and drags into events for playerEvent. It
 * doesn't steer playback itself: the owner acts on an event and answers through updateSchedule()
 * and updatePlayButtonStatus(). Volume is the exception and is set here directly. updateSchedule()
 * also stores the total time, from which the time text and the size of a jump are worked out. The
 * bars' places follow from isTitleHidden_ alone, in layout as in animation.
 */
#include "player/LXPlayerControlView.h"

#include "api/client/LXSettings.h"
#include "app/views/PlainLook.h"
#include "platform/core/Callback.h"
#include "platform/core/Text.h"
#include "platform/media/MoviePlayer.h"
#include "platform/view/base/Animation.h"

using namespace std::chrono_literals;
using ui::Image;

namespace {

constexpr double barHeight = 40;
constexpr double jumpSeconds = 10;
constexpr double volumeStep = 0.02;
constexpr double speedReach = 11; // around the small button, whose touches the slider leaves to it
const QColor timeColor(170, 170, 170);

/// A clear bar with a shade behind its controls: slides are often white.
ui::View* addBar(ui::View* parent, const QString& shade) {
    auto* bar = parent->add<ui::View>(QRectF(0, 0, parent->width(), barHeight));
    plain::addFilling<ui::ImageView>(bar)->setImage(Image::named(shade));
    return bar;
}

} // namespace

LXPlayerControlView::LXPlayerControlView(const QRectF& frame)
    : View(frame), tipsImageView_(plain::addFilling<ui::ImageView>(this)) {
    // Hidden bars are moved just outside the frame, where they would still be seen without
    // clipping.
    setClips(true);
    tipsImageView_->setImage(Image::named("study_notonline.jpg"));
    tipsImageView_->setContentMode(ui::ContentMode::Fill);
    tipsImageView_->setHidden(true);
    addTitleBar();
    playButton_ = addButton(this, {30, 30}, "video_bigPlayButton", Event::PlayOrPause);
    playButton_->setHitMargin(10);
    activityShade_ = add<ui::View>(QRectF(0, 0, 40, 40));
    // It lies over the middle of the view, and touches there are meant for what is below it.
    activityShade_->setTouchable(false);
    activityShade_->setCornerRadius(20);
    activityShade_->setBackgroundColor(ui::rgb(0, 0, 0, 0.4));
    activityView_ = activityShade_->add<ui::ActivityIndicator>(20, Qt::white);
    activityView_->setCenter(activityShade_->bounds().center());
    showHUD(false);
    addBottomBar();
    addGesture<ui::TapGesture>([this] { hiddenTitleInfo(); });
    addGesture<ui::PanGesture>([this](ui::PanGesture& pan) { panGesture(pan); });
}

void LXPlayerControlView::addTitleBar() {
    titleView_ = addBar(this, "video_topShade");
    titleLabel_ = plain::addText(titleView_, {40, 0, 100, barHeight}, {}, 14, Qt::white);
    // The insets leave the picture 40 by 40 of the button's 60 by 60, so it can be hit beyond what
    // is seen.
    addButton(titleView_, {60, 60}, "video_back", Event::Back)->setImageInsets({0, 0, 20, 20});
    correctButton_ = addButton(titleView_, {40, 40}, {}, Event::Correct);
    correctButton_->setFont(ui::systemFont(14));
    correctButton_->setTitle("纠错");
}

void LXPlayerControlView::addBottomBar() {
    bottomView_ = addBar(this, "video_bottomShade");
    // Stays hidden until the first updatePlayButtonStatus().
    bottomView_->setHidden(true);
    pauseButton_ = addButton(bottomView_, {40, 40}, "video_PlayButton", Event::PlayOrPause);
    pauseButton_->setImageInsets({0, 10, 5, 10});
    timeLabel_ = plain::addText(bottomView_, {pauseButton_->right(), 14, 100, 12}, scheduleText(0),
                                10, timeColor, ui::Alignment::Center);

    playerSlider_ = bottomView_->add<ui::Slider>();
    playerSlider_->setThumb(Image::named("videoplay_slider"), Image::named("videoplay_sliderdrag"));
    playerSlider_->setEnabled(false);
    playerSlider_->onChange = [this](double value) { report(Event::SliderMoving, value); };
    playerSlider_->onRelease = [this](double value) { report(Event::SliderDone, value); };

    speedButton_ = bottomView_->add<ui::Button>(QRectF(0, 11, 25, 18), "x1.0", ui::systemFont(8));
    speedButton_->setCornerRadius(4);
    speedButton_->setBorder(0.5, Qt::white);
    speedButton_->setHitMargin(speedReach);
    speedButton_->onTap = [this] { fastButtonPressed(); };

    fullScreenButton_ = addButton(bottomView_, {40, 40}, "video_fullScreen", Event::FullScreen);
    fullScreenButton_->setImageInsets({0, 10, 5, 10});
}

ui::Button* LXPlayerControlView::addButton(ui::View* parent, const QSizeF& size,
                                           const QString& picture, Event event) {
    // Only the size matters here; layoutSubviews() places the buttons that don't belong in the
    // corner.
    auto* button = parent->add<ui::Button>(QRectF({0, 0}, size));
    button->setImage(Image::named(picture));
    button->onTap = [this, event] { report(event); };
    return button;
}

void LXPlayerControlView::layoutSubviews() {
    placeBars();
    playButton_->setCenter(bounds().center());
    activityShade_->setCenter(bounds().center());
    if (progressView_) progressView_->setCenter(bounds().center());

    correctButton_->setRight(width() - 10);
    // The title may use the room of the correction button in full screen, where that is hidden.
    titleLabel_->setWidth((isFullScreen_ ? width() - 20 : correctButton_->left()) -
                          titleLabel_->left());
    fullScreenButton_->setRight(width());
    speedButton_->setRight(fullScreenButton_->isHidden() ? width() - 15
                                                         : fullScreenButton_->left());
    // The slider takes what the others leave, so it comes last. At a width of 375 with the full
    // screen button, the time ends at 140 and the speed button starts at 310: the slider runs from
    // 145 to 299.
    const double sliderLeft = timeLabel_->right() + 5;
    playerSlider_->setFrame(sliderLeft, 0, speedButton_->left() - speedReach - sliderLeft,
                            barHeight);
}

void LXPlayerControlView::placeBars() {
    // Hidden, the title bar ends at the upper edge and the bottom bar begins at the lower one.
    titleView_->setFrame(0, isTitleHidden_ ? -barHeight : 0, width(), barHeight);
    bottomView_->setFrame(0, isTitleHidden_ ? height() : height() - barHeight, width(), barHeight);
}

void LXPlayerControlView::setIsFullScreen(bool isFullScreen) {
    isFullScreen_ = isFullScreen;
    correctButton_->setHidden(isFullScreen);
    isTitleHidden_ = false;
    setNeedsLayout();
}

void LXPlayerControlView::hideFullScreenButton() {
    fullScreenButton_->setHidden(true);
    setNeedsLayout();
}

void LXPlayerControlView::updatePlayButtonStatus(ButtonStatus status) {
    bottomView_->setHidden(false);
    playButton_->setHidden(status != ButtonStatus::Paused);
    // A wait leaves the small button's picture as it was, whether the lesson was playing or
    // paused.
    if (status == ButtonStatus::Busy) return;
    pauseButton_->setImage(
        Image::named(status == ButtonStatus::Playing ? "video_PauseButton" : "video_PlayButton"));
}

void LXPlayerControlView::updateSchedule(double position, double totalTime) {
    // Set before scheduleText() is called, which reads it.
    totalVideoTime_ = totalTime;
    // A total of 0, as after closing a movie, must not be divided by.
    playerSlider_->setValue(totalTime > 0 ? position / totalTime : 0);
    // Calls come every 100 ms during play, but the text changes only with the whole seconds.
    if (const auto text = scheduleText(position); text != timeLabel_->text())
        timeLabel_->setText(text);
}

QString LXPlayerControlView::scheduleText(double position) const {
    return formatSecondsToString(qint64(position)) + "/" +
           formatSecondsToString(qint64(totalVideoTime_));
}

void LXPlayerControlView::report(Event event, double value) { call(playerEvent, event, value); }

void LXPlayerControlView::hiddenTitleInfo() {
    // Shows the bars as well as hiding them. A tap during the movement is dropped, or the state
    // would flip under an animation still on its way.
    if (std::exchange(isAnimation_, true)) return;
    // After a tap has hidden the bars, a timer left running would bring them back.
    autoHide_.stop();
    isTitleHidden_ = !isTitleHidden_;
    const auto arrived = [this] {
        isAnimation_ = false;
        if (!isTitleHidden_) autoHide_.once(5s, [this] { hiddenTitleInfo(); });
    };
    ui::animate(
        this, 0.3, [this] { placeBars(); }, arrived);
}

void LXPlayerControlView::fastButtonPressed() {
    // From 1 the taps lead to 1.25, 1.5 and back to 1. Steps of 0.25 are exact in binary, so the
    // comparison with 1.5 is too.
    fastSpeed_ = fastSpeed_ < 1.5 ? fastSpeed_ + 0.25 : 1;
    speedButton_->setTitle(platform::format("%0.1fx", fastSpeed_));
    report(Event::Speed, fastSpeed_);
}

void LXPlayerControlView::panGesture(ui::PanGesture& pan) {
    if (pan.state() == ui::Gesture::State::Changed) return panMoved(pan.location(this));
    originalLocation_.reset();
    // Resets the kind for the next pan, however this one ended. Only a seek has something left to
    // do: the volume has been set along the way.
    if (std::exchange(gestureType_, Pan::Undecided) != Pan::Seek) return;
    hideProgressView();
    report(Event::SliderDone, playerSlider_->value());
}

void LXPlayerControlView::panMoved(const QPointF& location) {
    if (!originalLocation_) {
        // The first move only marks the start from which the direction is judged.
        originalLocation_ = location;
        return;
    }
    const auto way = location - *originalLocation_;
    if (gestureType_ == Pan::Undecided) {
        const bool isHorizontal = std::abs(way.x()) > std::abs(way.y());
        // Below these distances the direction stays open: (12, 3) decides nothing yet, (16, 3) is
        // a seek and (2, -6) a change of volume.
        if (isHorizontal ? std::abs(way.x()) < 15 : std::abs(way.y()) < 5) return;
        gestureType_ = isHorizontal ? Pan::Seek : Pan::Volume;
        originalLocation_ = location;
        // One pan makes one jump, however long it is, as later moves of a seek end at the check
        // below.
        if (isHorizontal) return jump(way.x() > 0);
    }
    if (gestureType_ != Pan::Volume) return;
    // y grows downwards, so a move up is louder. Each move counts as one step, whatever its
    // length.
    volumeAdd(way.y() > 0 ? -volumeStep : volumeStep);
}

void LXPlayerControlView::jump(bool isForward) {
    // The slider runs in fractions: 10 s of a 600 s lesson are about 0.017. Without a known length
    // it doesn't move.
    const double step = totalVideoTime_ > 0 ? jumpSeconds / totalVideoTime_ : 0;
    playerSlider_->setValue(playerSlider_->value() + (isForward ? step : -step));
    showProgressView(isForward ? "video_forward" : "video_backward",
                     scheduleText(playerSlider_->value() * totalVideoTime_));
    // Stops the owner's timer, whose ticks would set the slider back before the pan ends.
    // SliderDone then makes the movie follow.
    report(Event::Clock, 0);
}

void LXPlayerControlView::volumeAdd(double step) {
    ui::MoviePlayer::setVolume(ui::MoviePlayer::volume() + step);
    // Read back from the player, to show the volume that it has really taken.
    const int percent = qRound(100 * ui::MoviePlayer::volume());
    showProgressView("video_volume", QString("音量 %1%").arg(percent));
    // Started after showProgressView(), which stops this timer. Each step thus gives the display
    // another full second.
    volumeFades_.once(1s, [this] { hideProgressView(); });
}

void LXPlayerControlView::showProgressView(const QString& picture, const QString& text) {
    hideProgressView();
    progressView_ = add<ui::View>(QRectF(0, 0, 135, 38));
    progressView_->setCenter(bounds().center());
    progressView_->setTouchable(false);
    progressView_->setCornerRadius(4);
    progressView_->setBackgroundColor(ui::rgb(0, 0, 0, 0.6));
    auto* image = progressView_->add<ui::ImageView>(Image::named(picture));
    const double width = ui::measure(text, ui::systemFont(10)).width();
    // Centres picture, gap and text as one: with a picture of 20 and a text of 60, (135 - 20 - 5 -
    // 60) / 2 puts the picture at 25.
    image->setLeft(std::round((progressView_->width() - image->width() - 5 - width) / 2));
    image->setCenterY(19);
    plain::addText(progressView_, {image->right() + 5, 13, width, 12}, text, 10, Qt::white);
}

void LXPlayerControlView::hideProgressView() {
    // A timer left from a change of volume would otherwise take away the display of a jump that
    // follows it.
    volumeFades_.stop();
    // The pointer is cleared before the view goes, so layoutSubviews() can't come upon a removed
    // one.
    if (progressView_) std::exchange(progressView_, nullptr)->removeFromSuperview();
}
