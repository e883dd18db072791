/*
 * Shows the buttons, tips and playback bar over a picture and turns what the student does into
 * events, which leave through send(). Statuses come in through showVideoStatusWith(), which takes
 * words, button and event from tipOf() and the background from coverOf(). What is visible follows
 * from shared state: showsControls_, isEmpty_, the tip and the busy indicator, from which
 * showOrHideControls() works out the back button, the full-screen button and the bar.
 * setIsShowPlayerSlider() only stores its flag, so it has to come before the status or other
 * change that is to heed it.
 */
#include "live/stage/LXOVSwitchView.h"

#include <utility>

#include "api/client/LXSettings.h"
#include "app/views/PlainLook.h"
#include "live/LiveLook.h"
#include "platform/core/Callback.h"
#include "platform/view/base/Gesture.h"

namespace {

using Event = LXOVSwitchView::Event;
using Status = LXOVSwitchView::Status;

constexpr double buttonSide = 30;
constexpr double margin = 20;
constexpr double barHeight = 40;

// An empty text means no tip, and an empty button title hides the button. A button without an
// event, as under NotStarted, can be tapped but sends nothing.
struct Tip {
    QString text{};
    QString button{};
    std::optional<Event> event{};
};

Tip tipOf(Status status, bool canReplay) {
    switch (status) {
        case Status::NotStarted:
            return {"课程未开始", "稍后重试"};
        case Status::Paused:
            return {"已暂停"};
        case Status::Ended:
            return canReplay ? Tip{"课程已结束", "点击重播", Event::Replay} : Tip{"课程已结束"};
        case Status::NetworkFailed:
            return {"网络连接失败", "点击重试", Event::Retry};
        case Status::Refused:
            return {"暂时无法进入直播间", "点击重试", Event::Retry};
        case Status::Cellular:
            return {"您现在处于2G/3G/4G网络，继续看流量会刷刷的哦～", "继续观看", Event::Continue};
        default:
            return {};
    }
}

// Clear lets the panel below show through, Paused dims it, and the other statuses hide it
// altogether.
QColor coverOf(Status status) {
    if (status == Status::Clear) return Qt::transparent;
    return status == Status::Paused ? ui::rgb(0, 0, 0, 0.7) : Qt::black; // slides stay readable
}

// The cast cuts the fraction off, so 61999 ms are shown as 61 seconds, not 62.
QString timeText(double milliseconds) { return formatSecondsToString(qint64(milliseconds / 1000)); }

} // namespace

LXOVSwitchView::LXOVSwitchView(const QRectF& frame)
    : View(frame),
      backImageView_(add<ui::ImageView>(bounds(), ui::Image::named("study_video_back"))) {
    // Touches beside the controls have to land on this view, because hitTest() recognises them by
    // it. It is added first, so the bar and the round buttons lie over it.
    backImageView_->setTouchable(true);
    addTips();
    addBottomBar();
    backButton_ = addRoundButton({}, "study_fanhui", Event::Back);
    messageButton_ = addRoundButton("咨询", {}, Event::Message);
    switchButton_ = addRoundButton("切换", {}, Event::Switch);
    fullScreenButton_ = addRoundButton({}, "study_fangda", Event::FullScreen);
    // At the start isEmpty_ is true and showsControls_ false: the back button shows, the
    // full-screen button and the bar don't.
    showOrHideControls();
    // Gets the taps while a tip is shown. Without one hitTest() lets them through, and they come
    // back by way of the panel's onFixedTap.
    addGesture<ui::TapGesture>([this] { handleTap(); });
}

void LXOVSwitchView::addTips() {
    tipsImageView_ = backImageView_->add<ui::ImageView>(ui::Image::named("study_gs_tishi"));
    tipsImageView_->setHidden(true);
    tipsLabel_ = plain::addText(backImageView_, {}, {}, 16, Qt::white, ui::Alignment::Center);
    tipsLabel_->setLines(0);
    nextButton_ = backImageView_->add<ui::Button>(QRectF(0, 0, 80, 20), QString(),
                                                  ui::systemFont(16), artwork::deepBlue);
    nextButton_->setHitMargin(10);
    nextButton_->setHidden(true);
    nextButton_->onTap = [this] {
        // Taking the event out makes it work once: a second quick tap on Retry sends nothing until
        // showVideoStatusWith() sets an event again.
        if (const auto event = std::exchange(tipEvent_, {})) send(*event);
    };
}

void LXOVSwitchView::addBottomBar() {
    bottomView_ = add<ui::View>(QRectF(0, 0, width(), barHeight));
    bottomView_->setBackgroundColor(ui::rgb(0, 0, 0, 0.7)); // slides are white

    pauseButton_ = bottomView_->add<ui::Button>(QRectF(0, 0, barHeight, barHeight));
    pauseButton_->setImage(ui::Image::named("video_PlayButton"));
    pauseButton_->setImage(ui::Image::named("video_PauseButton"), ui::Button::Selected);
    pauseButton_->setImageInsets({0, 10, 5, 10});
    pauseButton_->onTap = [this] {
        // Selected means playing. The button changes first and the event names the new state, so a
        // tap during playback deselects it and sends Pause.
        pauseButton_->setSelected(!pauseButton_->isSelected());
        send(pauseButton_->isSelected() ? Event::Play : Event::Pause);
    };

    timeLabel_ = plain::addText(bottomView_, {pauseButton_->right(), (barHeight - 12) / 2, 100, 12},
                                {}, 10, ui::rgb(170, 170, 170), ui::Alignment::Center);
    showTime(0);

    playerSlider_ = bottomView_->add<ui::Slider>();
    // There is no range to drag in until setTotalDuration() has given the end.
    playerSlider_->setEnabled(false);
    playerSlider_->setThumb(ui::Image::named("videoplay_slider"),
                            ui::Image::named("videoplay_sliderdrag"));
    // Dragging changes only the time shown; the seek waits until the slider is let go.
    playerSlider_->onChange = [this](double position) { showTime(position); };
    playerSlider_->onRelease = [this](double position) {
        // Stored before the event goes out, because whoever handles Seek reads the target from
        // currentPostion().
        currentPostion_ = position;
        send(Event::Seek);
    };
}

ui::Button* LXOVSwitchView::addRoundButton(const QString& title, const QString& picture,
                                           Event event) {
    auto* button = add<ui::Button>(QRectF(0, 0, buttonSide, buttonSide), title, ui::systemFont(12));
    button->setCornerRadius(buttonSide / 2);
    button->setHitMargin(5);
    button->setBackgroundColor(live::smoke);
    if (!picture.isNull()) button->setImage(ui::Image::named(picture));
    button->onTap = [this, event] { send(event); };
    return button;
}

// The text comes first: its height depends on its width, the picture stands on its top and the
// button hangs below its bottom. At 375 by 210 the text is 275 wide and starts at 105. If it is 60
// high, the button's top is at 185; if 80, the button would start at 205 and is held at 190, so
// that it stays inside.
void LXOVSwitchView::layoutSubviews() {
    backImageView_->setFrame(bounds());
    const double textWidth = width() - 2 * (margin + buttonSide); // between the round buttons
    tipsLabel_->setFrame(margin + buttonSide, height() / 2, textWidth,
                         tipsLabel_->heightForWidth(textWidth));
    tipsImageView_->setCenterX(width() / 2);
    tipsImageView_->setBottom(tipsLabel_->top() - margin);
    nextButton_->setCenterX(width() / 2);
    nextButton_->setTop(std::min(tipsLabel_->bottom() + margin, height() - nextButton_->height()));

    const double column = width() - margin - buttonSide;
    backButton_->setOrigin({margin, 27});
    messageButton_->setOrigin({column, backButton_->top()});
    switchButton_->setOrigin({column, backButton_->bottom() + 10});
    fullScreenButton_->setOrigin({column, 0.75 * height() - buttonSide / 2});

    bottomView_->setFrame(0, height() - barHeight, width(), barHeight);
    // The slider takes what the button and the time leave: at a width of 375 it starts at 145 and
    // is 210 wide.
    const double sliderLeft = timeLabel_->right() + 5;
    playerSlider_->setFrame(sliderLeft, 5, width() - margin - sliderLeft, barHeight - 10);
}

// Null sends the touch on to the panel below. With a tip the background keeps its touches, so the
// tip's button works and the panel underneath gets none.
ui::View* LXOVSwitchView::hitTest(const QPointF& point) {
    auto* hit = View::hitTest(point);
    const bool isBehindControls = hit && hit->isInside(backImageView_);
    return isBehindControls && !showsTip() ? nullptr : hit;
}

void LXOVSwitchView::setEmpty(bool empty) {
    isEmpty_ = empty;
    backImageView_->setImage({});
    showOrHideControls();
}

void LXOVSwitchView::setBusy(bool busy) {
    // Only the start is refused under a tip. An indicator that was running before the tip came can
    // still be ended.
    if (busy == isBusy() || (busy && showsTip())) return;
    if (busy) ui::showBusy(backImageView_);
    else ui::hideBusy(backImageView_);
    showOrHideControls();
}

bool LXOVSwitchView::isBusy() const { return ui::isBusy(backImageView_); }

// Also called from outside, for taps that went through to the panel in the big place.
void LXOVSwitchView::handleTap() {
    showsControls_ = !showsControls_;
    showOrHideControls();
}

void LXOVSwitchView::showOrHideControls() {
    // In these cases there may be no picture to tap for, so the way back must not depend on the
    // controls being shown.
    const bool coversPicture = isBusy() || showsTip() || isEmpty_;
    backButton_->setHidden(!showsControls_ && !coversPicture);
    fullScreenButton_->setHidden(!showsControls_);
    // The bar would cover the button of a tip.
    bottomView_->setHidden(!showsControls_ || !isShowPlayerSlider_ || !nextButton_->isHidden());
}

void LXOVSwitchView::showVideoStatusWith(Status status) {
    // With the slider, Ended offers a replay; without it, the same status is words only.
    const Tip tip = tipOf(status, isShowPlayerSlider_);
    tipEvent_ = tip.event;
    backImageView_->setBackgroundColor(coverOf(status));
    tipsLabel_->setText(tip.text);
    tipsImageView_->setHidden(tip.text.isEmpty());
    nextButton_->setTitle(tip.button);
    nextButton_->setHidden(tip.button.isEmpty());
    // Has to follow the lines above, since it reads from the tip's picture and button whether they
    // are hidden.
    showOrHideControls();
    // The new text may have another height, and the picture and the button are placed by it.
    setNeedsLayout();
}

void LXOVSwitchView::setTotalDuration(double duration) {
    // Set before showTime(), which prints it after the slash. The slider gets the same
    // milliseconds as its end, so its positions need no conversion.
    totalDuration_ = duration;
    showTime(0);
    playerSlider_->setEnd(duration);
    playerSlider_->setEnabled(true);
    pauseButton_->setSelected(true);
}

// Follows the playback and leaves currentPostion_ alone, which holds only where the student let
// go. During a drag the time label isn't touched either, as it shows the position under the
// finger.
void LXOVSwitchView::setCurrentPostion(double position) {
    if (playerSlider_->isDragging()) return; // the thumb stays under the finger
    showTime(position);
    playerSlider_->setValue(position);
}

void LXOVSwitchView::showTime(double position) {
    const QString text = timeText(position) + "/" + timeText(totalDuration_);
    // Positions may come several times a second: 5200 and 5700 give the same text, and the label
    // is left as it is.
    if (text != timeLabel_->text()) timeLabel_->setText(text);
}

void LXOVSwitchView::send(Event event) { call(switchViewUpdateWith, event); }
