/*
 * Whether dragView_ is hidden is the panel's whole mode. While it shows, it lies over the content,
 * drags move the panel and taps show or hide the close button; otherwise taps go to onFixedTap.
 */
#include "live/stage/StagePanel.h"

#include "live/LiveLook.h"
#include "platform/core/Callback.h"
#include "platform/view/base/Gesture.h"

StagePanel::StagePanel()
    : dragView_(add<ui::View>()),
      closeBtn_(add<ui::Button>(QRectF(0, 0, 30, 30), "X", ui::systemFont(14))) {
    setBackgroundColor(Qt::black);
    dragView_->setHidden(true);
    dragView_->setBorder(0.5, artwork::gray); // a white slide floats over the white chat
    dragView_->addGesture<ui::PanGesture>([this](ui::PanGesture& pan) {
        setCenter(center() + pan.translation());
        // Starts the count afresh; otherwise each step would add the whole way since the touch
        // began.
        pan.setTranslation({});
    });
    closeBtn_->setBackgroundColor(live::smoke);
    closeBtn_->setHidden(true);
    closeBtn_->onTap = [this] { closeButton(); };
    addGesture<ui::TapGesture>([this] { handleTap(); });
}

void StagePanel::setCanDrag(bool canDrag) {
    dragView_->setHidden(!canDrag);
    // A close button left open mustn't come along to the big place.
    if (!canDrag) closeBtn_->setHidden(true);
}

void StagePanel::layoutSubviews() {
    if (content_) content_->setFrame(bounds());
    dragView_->setFrame(bounds());
}

void StagePanel::handleTap() {
    if (!canDrag()) return call(onFixedTap);
    closeBtn_->setHidden(!closeBtn_->isHidden());
}

void StagePanel::closeButton() {
    setHidden(true);
    closeBtn_->setHidden(true);
    call(closeSelfBlock);
}
