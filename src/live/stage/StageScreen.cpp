/*
 * Arranges the video, the documents, the overlay and the chat on one stage view and carries out
 * the overlay's events. Swapping only exchanges big_ and small_; place() then works out each frame
 * from these and videoFullScreen_, so it has to run after either changes. setUpStage() must have
 * run before the screen appears or an event arrives.
 */
#include "live/stage/StageScreen.h"

#include "app/Links.h"
#include "platform/core/Text.h"
#include "platform/view/base/Animation.h"
#include "platform/view/text/InputPanel.h"

namespace {

QRectF bigPlace() { return {0, 0, ui::screenWidth(), 0.56 * ui::screenWidth()}; }

// A third of the big place, right below it at the right edge: on a screen 375 wide the big one is
// 375 by 210, the small one 125 by 70 at (250, 210).
QRectF smallPlace() {
    const QSizeF size = bigPlace().size() / 3;
    return {{ui::screenWidth() - size.width(), bigPlace().bottom()}, size};
}

} // namespace

QRectF StageScreen::chatFrame() {
    return {bigPlace().bottomLeft(), QPointF(ui::screenWidth(), ui::screenHeight())};
}

void StageScreen::setUpStage(ui::View* chat, StagePanel* video, StagePanel* documents) {
    stage_ = view()->add<ui::View>(QRectF({0, 0}, ui::screenSize()));
    stage_->setClips(true);
    big_ = video;
    small_ = documents;

    chat->setFrame(chatFrame());
    stage_->addSubview(chat);
    adopt(video, "视频");
    // Added between the two panels, so it covers the video and leaves the floating documents free.
    // The callbacks of adopt() look switchView_ up when they run, so the video can be adopted
    // before it exists.
    switchView_ = stage_->add<LXOVSwitchView>(bigPlace());
    switchView_->switchViewUpdateWith = [this](auto event) { switchViewUpdateWith(event); };
    adopt(documents, "PPT");
    place();
}

void StageScreen::adopt(StagePanel* panel, const QString& titleWhenClosed) {
    stage_->addSubview(panel);
    // The title names the closed panel, because the next tap on the button brings that one back
    // instead of swapping.
    panel->closeSelfBlock = [=, this] { switchView_->switchButton()->setTitle(titleWhenClosed); };
    panel->onFixedTap = [this] { switchView_->handleTap(); };
}

void StageScreen::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    returnToStage();
}

void StageScreen::viewWillDisappear(bool animated) {
    leaveFullScreen(false);
    // Clears the flag before placing, so the upright frames are in force when the screen comes
    // back.
    if (std::exchange(videoFullScreen_, false)) place();
    LXViewController::viewWillDisappear(animated);
}

bool StageScreen::isOnStage() const { return Stage::shared().belongsTo(this); }

void StageScreen::returnToStage() {
    // A screen that reappears while it still has the stage doesn't perform a second time.
    if (isOnStage()) return;
    Stage::shared().enter(this);
    perform();
}

void StageScreen::switchViewUpdateWith(LXOVSwitchView::Event event) {
    using enum LXOVSwitchView::Event;
    switch (event) {
        case Back:
            // In full screen the first Back only turns the stage upright; the next one leaves the
            // screen.
            return videoFullScreen_ ? toggleFullScreen() : popView();
        case Message:
            return openLink(entry_.messageUrl, this);
        case Switch:
            return switchVideoAndDoc();
        case FullScreen:
            toggleFullScreen();
            return ui::InputPanel::shared().dismiss();
        default:
            return;
    }
}

void StageScreen::switchVideoAndDoc() {
    if (small_->isHidden()) {
        small_->setHidden(false);
        return switchView_->switchButton()->setTitle("切换");
    }
    std::swap(big_, small_);
    // The order matters: the overlay goes over the new big panel, then the small one over the
    // overlay, where it can be dragged.
    stage_->bringSubviewToFront(switchView_);
    stage_->bringSubviewToFront(small_);
    place();
}

void StageScreen::toggleFullScreen() {
    videoFullScreen_ = !videoFullScreen_;
    if (videoFullScreen_) {
        showFullScreen(stage_, Turn::Right);
    } else {
        leaveFullScreen();
    }
    ui::animate(0.3, [this] { place(); }); // as long as the turn takes
}

void StageScreen::place() {
    QRectF big = bigPlace();
    QRectF small = smallPlace();
    if (videoFullScreen_) {
        // The stage lies on its side, so width and height change places: a screen of 375 by 667
        // gives 667 by 375, with the small panel at (542, 305).
        big.setSize(ui::screenSize().transposed());
        small.moveBottomRight(big.bottomRight());
    }
    big_->setCanDrag(false);
    big_->setFrame(big);
    small_->setCanDrag(true);
    small_->setFrame(small);
    switchView_->setFrame(big);
    switchView_->setShowMessageBtn(!videoFullScreen_ && !platform::isBlank(entry_.messageUrl));
    stage_->layoutIfNeeded();
}
