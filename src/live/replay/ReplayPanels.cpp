/*
 * Creates the views that the replay screen hands to the player, one for video and two for document
 * pages, with pictures and video fitted whole into their panels.
 */
#include "live/replay/ReplayPanels.h"

#include "kit/replay-facade/documents/OVVodDocSwfView.h"
#include "kit/replay-facade/player/VodGLView.h"

LXOVVideoReplayView::LXOVVideoReplayView() : mVideoView_(addContent<VodGLView>()) {
    mVideoView_->movieASImageView()->setContentMode(ui::ContentMode::Fit);
}

LXOVDocReplayView::LXOVDocReplayView()
    : docPictureView_(addContent<ui::ImageView>()), docSwfView_(addContent<OVVodDocSwfView>()) {
    docPictureView_->setContentMode(ui::ContentMode::Fit);
    docSwfView_->setBackgroundColor(Qt::black);
}

void LXOVDocReplayView::layoutSubviews() {
    StagePanel::layoutSubviews();
    // Follows the base layout, so the picture fills the panel whatever that has set.
    docPictureView_->setFrame(bounds());
}
